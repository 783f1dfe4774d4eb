import type { MobiHead } from '../../../engine/src/mobi/appReading'
import { titleFromFileName, UNKNOWN_AUTHOR } from '../../db/books/bookFiles'
import type { BookImportMetadata, StoredBytes } from '../../db/database'
import { loadMobiEngine } from '../../utils/mobiEngine'
import { fetchCoverBlob, makeStoredCover } from './covers'
import { MobiDrmError } from './importErrors'

/** What a title turns into when a converter wrote an object in its place. */
const UNREADABLE_TITLE = /^\[object .*\]$/

/** A file whose head cannot be read is still a book, titled after its name. */
export async function resolveMobiMetadata(
  bytes: StoredBytes,
  fileName: string,
): Promise<BookImportMetadata> {
  const head = await readHead(bytes).catch(() => undefined)
  if (head?.encrypted) throw new MobiDrmError()
  const title = head?.title.trim().replace(UNREADABLE_TITLE, '')
  const picture = head?.coverUrl
    ? await fetchCoverBlob(head.coverUrl).catch(() => undefined)
    : undefined
  return {
    title: title || titleFromFileName(fileName),
    author: head?.author.trim() || UNKNOWN_AUTHOR,
    ...(await makeStoredCover(picture)),
    format: 'mobi',
  }
}

async function readHead(bytes: StoredBytes): Promise<MobiHead> {
  const { readMobiHead } = await loadMobiEngine()
  if (!readMobiHead) throw new Error('mobi engine missing readMobiHead')
  return readMobiHead(bytes)
}
