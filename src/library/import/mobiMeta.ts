import { titleFromFileName, UNKNOWN_AUTHOR } from '../../db/books/bookFiles'
import type { BookImportMetadata, StoredBytes } from '../../db/database'
import { loadMobiEngine, type MobiEngine } from '../../utils/mobiEngine'
import { fetchCoverBlob, makeStoredCover } from './covers'
import { BookImportError, MobiDrmError } from './importErrors'

/** What a title turns into when a converter wrote an object in its place. */
const UNREADABLE_TITLE = /^\[object .*\]$/

/** Without the engine, which comes from the server, the book gets its file's name for a title. */
export async function resolveMobiMetadata(
  bytes: StoredBytes,
  fileName: string,
): Promise<BookImportMetadata> {
  const engine: MobiEngine = await loadMobiEngine().catch(() => ({}))
  const head = await engine.readMobiHead?.(bytes).catch(() => undefined)
  if (head?.encrypted) throw new MobiDrmError()
  await checkOpening(engine, new Blob([bytes]))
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

/** Opens the book as the reader does, so a file that passes here can be read there. */
async function checkOpening({ isMOBI, MOBI }: MobiEngine, file: Blob): Promise<void> {
  if (!isMOBI || !MOBI) return
  try {
    if (!(await isMOBI(file))) throw new Error('Not a MOBI file')
    const book = await new MOBI().open(file)
    book.destroy()
  } catch (error) {
    throw new BookImportError('mobi-unreadable', error)
  }
}
