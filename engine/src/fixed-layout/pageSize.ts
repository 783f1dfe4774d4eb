import type { BookRendition } from '../shared/book'

export interface PageSize {
  width: number
  height: number
}

/** For pages that name no usable size. */
export const DEFAULT_SIZE: PageSize = { width: 1000, height: 2000 }

/** The size in CSS pixels for which a page was made: its own word first, then the book's. */
export function pageSizeOf(doc: Document, bookSize: BookRendition['viewport']): PageSize {
  const { width, height } = statedSize(doc, bookSize)
  const size = { width: Number.parseFloat(`${width}`), height: Number.parseFloat(`${height}`) }
  return size.width > 0 && size.height > 0 ? size : DEFAULT_SIZE
}

interface StatedSize {
  width?: number | string
  height?: number | string
}

function statedSize(doc: Document, bookSize: BookRendition['viewport']): StatedSize {
  const root = doc.documentElement
  if (root.localName === 'svg') {
    const [, , width, height] = (root.getAttribute('viewBox') ?? '').trim().split(/[\s,]+/)
    return { width, height }
  }
  const viewport = doc.querySelector('meta[name="viewport"][content]')
  if (viewport) return parseSize(viewport.getAttribute('content')!)
  if (bookSize) return typeof bookSize === 'string' ? parseSize(bookSize) : bookSize
  const picture = doc.querySelector('img')
  if (picture) return { width: picture.naturalWidth, height: picture.naturalHeight }
  console.warn('Missing viewport properties')
  return DEFAULT_SIZE
}

/** Reads "width=600, height=800". */
function parseSize(text: string): StatedSize {
  const pairs = text.matchAll(/(?:^|[\s,;])(width|height)\s*=\s*([^\s,;]+)/g)
  return Object.fromEntries(Array.from(pairs, ([, name, value]) => [name, value]))
}
