import type { BookRendition } from '../shared/book'

export interface PageSize {
  width: number
  height: number
}

/** For pages that name no usable size. */
export const DEFAULT_SIZE: PageSize = { width: 1000, height: 2000 }

interface StatedSize {
  width?: number | string
  height?: number | string
}

/** The size in CSS pixels for which a page was made: the first usable one of all that are stated. */
export function pageSizeOf(doc: Document, bookSize: BookRendition['viewport']): PageSize {
  for (const { width, height } of statedSizes(doc, bookSize)) {
    const size = { width: Number.parseFloat(`${width}`), height: Number.parseFloat(`${height}`) }
    if (size.width > 0 && size.height > 0) return size
  }
  console.warn('Missing viewport properties')
  return DEFAULT_SIZE
}

/** The page's own word first, then the book's, then its picture's. */
function* statedSizes(doc: Document, bookSize: BookRendition['viewport']): Generator<StatedSize> {
  const root = doc.documentElement
  if (root.localName === 'svg') {
    const [, , width, height] = (root.getAttribute('viewBox') ?? '').trim().split(/[\s,]+/)
    yield { width, height }
  }
  // Around a bare picture the browser writes a tag of its own, which names no size.
  const viewport = doc.querySelector('meta[name="viewport"][content]')
  if (viewport) yield parseSize(viewport.getAttribute('content')!)
  if (bookSize) yield typeof bookSize === 'string' ? parseSize(bookSize) : bookSize
  const picture = doc.querySelector('img')
  if (picture) yield { width: picture.naturalWidth, height: picture.naturalHeight }
}

/** Reads "width=600, height=800". */
function parseSize(text: string): StatedSize {
  const pairs = text.matchAll(/(?:^|[\s,;])(width|height)\s*=\s*([^\s,;]+)/g)
  return Object.fromEntries(Array.from(pairs, ([, name, value]) => [name, value]))
}
