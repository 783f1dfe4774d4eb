import { formatByteSize } from '../../utils/byteSize'
import type { BookFormat } from '../database'

/** The formats of files that can be imported; a PDF becomes a text book. */
export type BookFileFormat = BookFormat | 'pdf'

const FORMAT_BY_EXTENSION = new Map<string, BookFileFormat>([
  ['.epub', 'epub'],
  ['.txt', 'txt'],
  ['.mobi', 'mobi'],
  ['.azw3', 'mobi'],
  ['.azw', 'mobi'],
  ['.pdf', 'pdf'],
])

export const BOOK_FILE_EXTENSIONS = [...FORMAT_BY_EXTENSION.keys()]

export const BOOK_MIME_TYPES: Record<BookFileFormat, string> = {
  epub: 'application/epub+zip',
  txt: 'text/plain',
  mobi: 'application/x-mobipocket-ebook',
  pdf: 'application/pdf',
}

/** Stored for a book whose file names none. */
export const UNKNOWN_TITLE = 'Unknown Title'
export const UNKNOWN_AUTHOR = 'Unknown Author'

export function bookFormatFromFileName(name: string): BookFileFormat | undefined {
  return FORMAT_BY_EXTENSION.get(name.slice(name.lastIndexOf('.')).toLowerCase())
}

export function titleFromFileName(name: string): string {
  return name.replace(/\.[^.]*$/, '').trim() || name
}

/** "1.3 MB" or "12 KB". */
export function formatBookSize(bytes: number): string {
  return formatByteSize(bytes, { smallest: 'KB', largest: 'MB', wholeKilobytes: true })
}
