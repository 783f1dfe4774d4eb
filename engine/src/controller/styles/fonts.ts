import { wait } from '../../paginator/animation'
import type { ReaderStyle } from '../../protocol'
import { cssString } from '../../shared/markup/cssString'
import { shownChapters } from '../page'
import { type FontFile, facesOf } from './readingStyles'

/** How long a page waits for its font before it is shown in another one. */
export const FONT_WAIT_MS = 2500

/** Loads the reading font into a document. A file that fails leaves the text in another font. */
export async function loadFontInDoc(style: Partial<ReaderStyle>, doc: Document): Promise<void> {
  const load = (file: FontFile) =>
    loadFace(file, style.fontWeight, doc).catch((error) => console.warn('[FontLoad]', error))
  await Promise.all(facesOf(style).map(load))
}

export async function loadFontInAllDocs(style: Partial<ReaderStyle>): Promise<void> {
  for (const { doc } of shownChapters()) await loadFontInDoc(style, doc)
}

/** Chapters that had to be laid out in another font. */
const laidOutWithout = new WeakSet<Document>()

/** Resolves when the fonts of a chapter have loaded, or when that has taken too long. */
export async function fontsReady(style: Partial<ReaderStyle>, doc: Document): Promise<void> {
  if (!facesOf(style).length) return
  const load = async () => {
    await loadFontInDoc(style, doc)
    // Those of the book. Without any, the question alone would make the browser lay the text out.
    if ([...doc.fonts].some(({ status }) => status === 'loading')) await doc.fonts.ready
    return true
  }
  const isReady = await Promise.race([load(), wait(FONT_WAIT_MS)])
  if (!isReady) laidOutWithout.add(doc)
}

export function isFontLate(doc: Document): boolean {
  return laidOutWithout.has(doc)
}

async function loadFace(file: FontFile, weight: number | undefined, doc: Document): Promise<void> {
  const present = [...doc.fonts].find(
    ({ family, style }) =>
      family.replace(/^(["'])(.*)\1$/, '$2') === file.name && style === file.style,
  )
  if (present) {
    await present.load()
    return
  }
  // A face belongs to the window that made it.
  const { FontFace } = doc.defaultView as Window & typeof globalThis
  const face = new FontFace(file.name, `url(${cssString(file.url)})`, {
    style: file.style,
    ...(weight !== undefined && { weight: String(weight) }),
  })
  doc.fonts.add(await face.load())
}
