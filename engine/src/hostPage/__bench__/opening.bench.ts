/*
 * Benchmarks opening a book in the reader page against a plainer frame that shows the same first
 * chapter. One generated set of chapters feeds the text, EPUB and MOBI books, and each kind is
 * paired with both yardsticks. Setup makes blob URLs that the two measured runs and teardown
 * share, so it has to come first. Both runs go through `show`, which waits for the reader's
 * `onLoadEnd` message or for the frame's load event.
 */
import type { Bench } from '../../../../scripts/bench/bench'
import { buildEpub } from '../../../../tests/fixtures/epub'
import { buildMobi } from '../../../../tests/fixtures/mobi'
import { READER_STYLE, readerUrl } from '../../../../tests/fixtures/readerStyle'
import type { IframeMessage } from '../../protocol'

/**
 * The words are computed, so each run gets the same book: chapter 1, paragraph 2, word 3 gives
 * 7919 + 122 + 21 = 8062, and modulo 3000 that is `w2062`.
 */
const paragraph = (chapter: number, at: number) =>
  Array.from({ length: 60 }, (_, word) => `w${(chapter * 7919 + at * 61 + word * 7) % 3000}`)
const chapters = Array.from({ length: 60 }, (_, chapter) => ({
  title: `Chapter ${chapter}`,
  paragraphs: Array.from({ length: 50 }, (_, at) => paragraph(chapter, at).join(' ')),
}))
const pages = chapters.map(({ title, paragraphs }) => ({
  title,
  body: `<h1>${title}</h1><p>${paragraphs.join('</p><p>')}</p>`,
}))

/** What a book's opening is held against. */
type Yardstick = 'bare frame' | 'floor'

/**
 * From the frame's URL to the book at its place: beside a bare frame with the first chapter, and
 * beside the floor, which is that chapter in a frame in a frame, in columns and in the reading font.
 */
export const benches = (['bare frame', 'floor'] as const).flatMap((yardstick) => [
  opening('text', yardstick, () => JSON.stringify({ chapters }), 'application/x-nuvik-txt'),
  opening('EPUB', yardstick, () => buildEpub({ chapters: pages })),
  opening('MOBI', yardstick, () => buildMobi({ chapters: pages.map(({ body }) => body) })),
])

const { fontName, fontPath, fontPathItalic } = READER_STYLE
/**
 * The font URLs carry the origin because a page opened from a blob URL cannot resolve a bare path.
 */
const FLOOR_STYLE = `
  @font-face { font-family: ${fontName}; src: url(${location.origin}${fontPath}) }
  @font-face { font-family: ${fontName}; src: url(${location.origin}${fontPathItalic}); font-style: italic }
  html { font: 18px / 1.8 ${fontName}; text-align: justify; height: 796px; columns: 358px; column-fill: auto }`

/**
 * Called by `benches` before `FLOOR_STYLE` has its value; that works only because the constant is
 * first read in `setup`.
 */
function opening(kind: string, yardstick: Yardstick, build: () => BlobPart, type = ''): Bench {
  const isFloor = yardstick === 'floor'
  let book = ''
  let chapter = ''
  let outerPage = ''
  return {
    name: `open a book in the reader page: ${kind}, against the ${yardstick}`,
    async setup() {
      book = URL.createObjectURL(new Blob([build()], { type }))
      chapter = urlOf(`${isFloor ? `<style>${FLOOR_STYLE}</style>` : ''}${pages[0]!.body}`)
      outerPage = urlOf(`<iframe src="${chapter}" width="390" height="844"></iframe>`)
    },
    ours() {
      const url = readerUrl({ bookUrl: book, style: READER_STYLE })
      return show(url.replace('/tessary-js/', '/built-engine/'), (frame, done) => {
        const listen = ({ source, data }: MessageEvent<IframeMessage>) => {
          if (source !== frame.contentWindow || data.type !== 'onLoadEnd') return
          window.removeEventListener('message', listen)
          done()
        }
        // Other frames may post here too, so `listen` compares the source and removes itself only
        // after the right message.
        window.addEventListener('message', listen)
      })
    },
    bare: () =>
      show(isFloor ? outerPage : chapter, (frame, done) =>
        frame.addEventListener('load', isFloor ? () => layOutInner(frame).then(done) : done),
      ),
    async teardown() {
      for (const url of [book, chapter, outerPage]) URL.revokeObjectURL(url)
    },
  }
}

function urlOf(markup: string): string {
  const page = `<!doctype html><title>One</title>${markup}`
  return URL.createObjectURL(new Blob([page], { type: 'text/html' }))
}

/**
 * The outer load event waits for the inner frame but not for fonts, so they are loaded here;
 * reading the rectangle then forces the layout.
 */
async function layOutInner(frame: HTMLIFrameElement): Promise<void> {
  const doc = frame.contentDocument!.querySelector('iframe')!.contentDocument!
  await Promise.all([...doc.fonts].map((face) => face.load()))
  doc.body.getBoundingClientRect()
}

async function show(
  url: string,
  waitFor: (frame: HTMLIFrameElement, done: () => void) => void,
): Promise<void> {
  const frame = document.createElement('iframe')
  Object.assign(frame.style, { width: '390px', height: '844px', border: 'none' })
  // `waitFor` runs at once, so its listeners are in place before the frame gets its URL and no
  // early event is missed.
  const shown = new Promise<void>((resolve) => waitFor(frame, resolve))
  frame.src = url
  document.body.append(frame)
  await shown
  await new Promise(requestAnimationFrame)
  frame.remove()
}
