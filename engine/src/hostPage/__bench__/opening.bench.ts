import type { Bench } from '../../../../scripts/bench/bench'
import { buildEpub } from '../../../../tests/fixtures/epub'
import { buildMobi } from '../../../../tests/fixtures/mobi'
import { READER_STYLE, readerAddress } from '../../../../tests/fixtures/readerStyle'
import type { IframeMessage } from '../../protocol'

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

/** From the frame's address to the book at its place, beside a bare frame with the first chapter. */
export const benches = [
  opening('text', () => JSON.stringify({ chapters }), 'application/x-nuvik-txt'),
  opening('EPUB', () => buildEpub({ chapters: pages })),
  opening('MOBI', () => buildMobi({ chapters: pages.map(({ body }) => body) })),
]

function opening(kind: string, build: () => BlobPart, type = ''): Bench {
  let book = ''
  let chapter = ''
  return {
    name: `open a book in the reader page: ${kind}`,
    async setup() {
      const bare = `<!doctype html><title>One</title>${pages[0]!.body}`
      book = URL.createObjectURL(new Blob([build()], { type }))
      chapter = URL.createObjectURL(new Blob([bare], { type: 'text/html' }))
    },
    ours() {
      const address = readerAddress({ bookUrl: book, style: READER_STYLE })
      return show(address.replace('/tessary-js/', '/built-engine/'), (frame, done) => {
        const listen = ({ source, data }: MessageEvent<IframeMessage>) => {
          if (source !== frame.contentWindow || data.type !== 'onLoadEnd') return
          window.removeEventListener('message', listen)
          done()
        }
        window.addEventListener('message', listen)
      })
    },
    bare: () => show(chapter, (frame, done) => frame.addEventListener('load', done)),
    async teardown() {
      URL.revokeObjectURL(book)
      URL.revokeObjectURL(chapter)
    },
  }
}

async function show(
  address: string,
  waitFor: (frame: HTMLIFrameElement, done: () => void) => void,
): Promise<void> {
  const frame = document.createElement('iframe')
  Object.assign(frame.style, { width: '390px', height: '844px', border: 'none' })
  const shown = new Promise<void>((resolve) => waitFor(frame, resolve))
  frame.src = address
  document.body.append(frame)
  await shown
  await new Promise(requestAnimationFrame)
  frame.remove()
}
