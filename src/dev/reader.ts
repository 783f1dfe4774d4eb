/*
 * Drives the reader page inside an iframe from two forms and lists the messages that come back.
 * The book form either restyles the open book with a message or loads a new address into the
 * frame; the command form sends a chosen message with hand-written JSON. The listeners are in
 * place before the first book is opened.
 */
import { type Commands, type IframeMessage, MSG, type ReaderStyle } from '../../engine/src/protocol'
import { READER_STYLE, readerAddress } from '../../tests/fixtures/readerStyle'

/** Hosts the reader page without the app, to try books and commands by hand. Development only. */
const frame = document.querySelector('iframe')!
const bookForm = document.querySelector<HTMLFormElement>('#book')!
const commandForm = document.querySelector<HTMLFormElement>('#command')!
const messages = document.querySelector('#messages')!

/**
 * The keys are values of the theme field. A theme without an entry adds nothing and leaves the
 * colours of READER_STYLE.
 */
const PAPERS: Record<string, Partial<ReaderStyle>> = {
  light: { backgroundColor: '#ffffff', fontColor: '#000000' },
  dark: { backgroundColor: '#1a1a1a', fontColor: '#d4d4d4' },
  sepia: { backgroundColor: '#f4ecd8', fontColor: '#5b4636' },
}

/**
 * Names that begin like this are taken for messages from the page and are kept out of the list of
 * commands.
 */
const isEvent = (name: string) =>
  /^on[A-Z]|^(readerReady|articleEndJudge|tierUnknown|glossReq)/.test(name)
for (const name of Object.values(MSG)) {
  if (!isEvent(name)) commandForm.type.add(new Option(name))
}

// The width is only a class on the frame, and the page turn and theme go to the open book as a
// message. Any other field loads the frame anew, from disk only if the file field itself changed.
bookForm.addEventListener('change', async ({ target }) => {
  const { name } = target as HTMLInputElement
  frame.classList.toggle('wide', bookForm.wide.checked)
  if (name === 'pageTurnStyle' || name === 'theme') send('changeStyle', style())
  else if (name !== 'wide') await open(name === 'file')
})

commandForm.addEventListener('submit', (event) => {
  event.preventDefault()
  const data = commandForm.data.value
  // An empty field sends undefined, since JSON.parse would throw on an empty string.
  send(commandForm.type.value, data ? JSON.parse(data) : undefined)
})

window.addEventListener('message', ({ source, data }: MessageEvent<IframeMessage>) => {
  // Other windows and scripts can post messages here too; only those of the frame are listed.
  if (source !== frame.contentWindow) return
  const item = document.createElement('li')
  // JSON.stringify gives undefined for a message without data, which would otherwise be printed as
  // a word.
  item.textContent = `${data.type} ${JSON.stringify(data.data) ?? ''}`
  messages.prepend(item)
})

// This runs while the module loads, so PAPERS, which style() reads, must be defined above it.
await open(false)

async function open(fromDisk: boolean): Promise<void> {
  const file: File | undefined = fromDisk ? bookForm.file.files[0] : undefined
  const bookUrl = file ? URL.createObjectURL(await bookOf(file)) : bookForm.address.value
  messages.replaceChildren()
  frame.src = readerAddress({ bookUrl, style: style() })
}

function style(): ReaderStyle {
  const { pageTurnStyle, theme } = bookForm
  // Later spreads win: the paper replaces the colours of the base style, and the form decides the
  // page turn.
  return { ...READER_STYLE, ...PAPERS[theme.value], pageTurnStyle: pageTurnStyle.value }
}

function send(type: keyof Commands, data: unknown): void {
  frame.contentWindow?.postMessage({ type, data }, '*')
}

/** The page takes text only in the form in which the app prepares it. */
async function bookOf(file: File): Promise<Blob> {
  if (!file.name.endsWith('.txt')) return file
  // A line with nothing but spaces also separates paragraphs: "a\n \nb" becomes "a" and "b". The
  // whole file makes one chapter.
  const paragraphs = (await file.text()).split(/\n\s*\n/)
  const payload = { title: file.name, chapters: [{ title: file.name, paragraphs }] }
  return new Blob([JSON.stringify(payload)], { type: 'application/x-nuvik-txt' })
}
