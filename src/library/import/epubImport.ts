/*
 * Turns a book file into the title, author, cover and format that the library stores. EPUBs are
 * opened with the reader's own engine, MOBI files go to a module loaded on demand, and the rest
 * take their title from the file name. An EPUB that won't open ends in a `BookImportError` whose
 * code tells copy protection from damage.
 */
import type { EPUB } from '../../../engine/src/epub'
import {
  type BookFileFormat,
  titleFromFileName,
  UNKNOWN_AUTHOR,
  UNKNOWN_TITLE,
} from '../../db/books/bookFiles'
import { type BookImportMetadata, bookDataToArrayBuffer, type StoredBytes } from '../../db/database'
import { decodeBookText } from '../../utils/txt/decode'
import { makeStoredCover } from './covers'
import { BookImportError } from './importErrors'

/** What the shelf shows of a book file, and by which it finds duplicates. */
export async function readBookImportMetadata(
  format: BookFileFormat,
  fileName: string,
  bytes: StoredBytes,
): Promise<BookImportMetadata> {
  if (format === 'epub') return { ...(await readEpubMetadata(bytes)), format }
  if (format === 'mobi') return (await import('./mobiMeta')).resolveMobiMetadata(bytes, fileName)
  // Whatever is neither EPUB nor MOBI is stored as "txt", but the encoding is detected only for a
  // real TXT.
  return {
    title: titleFromFileName(fileName),
    author: UNKNOWN_AUTHOR,
    coverUrl: '',
    format: 'txt',
    ...(format === 'txt' && {
      encoding: decodeBookText(await bookDataToArrayBuffer(bytes)).encoding,
    }),
  }
}

/** Opens the book as the reader does, so a file that passes here can be read there. */
async function readEpubMetadata(bytes: StoredBytes): Promise<BookImportMetadata> {
  const book = await openEpub(new Blob([bytes]))
  try {
    const { title, creator } = book.parsedMetadata
    return {
      title: title[0]?.value || UNKNOWN_TITLE,
      author: creator[0]?.value || UNKNOWN_AUTHOR,
      ...(await makeStoredCover(await book.getCover())),
    }
  } finally {
    // Runs only after the cover has been turned into data URLs, which no longer need the open
    // book.
    book.destroy()
  }
}

async function openEpub(archive: Blob): Promise<EPUB> {
  // Loaded outside the `try`, so a failure to load the engine isn't reported as an unreadable
  // book.
  const [{ EPUB }, { makeZipLoader }] = await Promise.all([
    import('../../../engine/src/epub'),
    import('../../../engine/src/shared/files/zipLoader'),
  ])
  try {
    return await new EPUB(await makeZipLoader(archive)).init()
  } catch (error) {
    // Depends on the wording of the engine's message; if that changes, protected books would count
    // as unreadable.
    const isProtected = error instanceof Error && error.message.includes('copy-protected')
    throw new BookImportError(isProtected ? 'epub-drm-protected' : 'epub-unreadable', error)
  }
}
