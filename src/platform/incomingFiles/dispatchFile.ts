/*
 * Decides whether a file is a card pack, a backup or a book, and delivers it to the matching
 * channel of the file bus. Name and type are tried first because they cost nothing; only a file
 * with a generic archive type is opened to look at its entries. An archive that stays unknown
 * raises an alert, while other unknown files leave just a console warning.
 */
import { BOOK_MIME_TYPES, bookFormatFromFileName } from '../../db/books/bookFiles'
import { errorMessage } from '../../utils/errorMessage'
import { deliverBackup, deliverBook, deliverCardPack } from './fileBus'

type FileKind = 'cardPack' | 'backup' | 'book'

/** Types under which file managers hand over any archive. */
const ARCHIVE_TYPES = [
  'application/zip',
  'application/x-zip-compressed',
  'application/octet-stream',
]

/**
 * Shared by all callers: a file that arrives while another is being handled is dropped, not
 * queued.
 */
let busy = false

/** Finds out what a file from outside is and brings it to its screen; one file at a time. */
export async function dispatchIncomingFile(
  file: File,
  fileName?: string,
  mimeType?: string,
): Promise<void> {
  if (busy) return
  busy = true
  try {
    const named = kindByName(fileName, mimeType)
    // A missing type counts as no archive, so an unnamed file without a type stops here.
    if (!named && !ARCHIVE_TYPES.includes(mimeType ?? '')) {
      console.warn('[FileIntent] Unknown file type:', fileName, mimeType)
      return
    }
    const kind = named ?? (await sniffFileKind(file))
    if (kind === 'cardPack') deliverCardPack(file, fileName || 'unknown.apkg')
    else if (kind === 'backup') deliverBackup(file, fileName || 'unknown.nuvik')
    else if (kind === 'book') deliverBook(file, bookFileName(fileName, mimeType))
    else alert('无法识别的文件格式')
  } catch (error) {
    console.error('[FileIntent] Error handling file:', error)
    alertOpenFailure(error)
  } finally {
    // Also runs after the early return and after errors; otherwise no later file would get
    // through.
    busy = false
  }
}

export function alertOpenFailure(error: unknown): void {
  alert(`打开文件失败: ${errorMessage(error)}`)
}

function isPdfFile(fileName = '', mimeType = ''): boolean {
  return fileName.toLowerCase().endsWith('.pdf') || mimeType.toLowerCase() === 'application/pdf'
}

/** What an archive holds, told by the names of its files. */
async function sniffZipKind(file: Blob): Promise<'nuvik' | 'epub' | 'apkg' | null> {
  try {
    // ZIP files begin with the bytes "PK". A file shorter than two bytes yields undefined here and
    // is turned down as well, before the loader is imported.
    const [first, second] = new Uint8Array(await file.slice(0, 4).arrayBuffer())
    if (first !== 0x50 || second !== 0x4b) return null
    const { makeZipLoader } = await import('../../../engine/src/shared/files/zipLoader')
    const names = new Set((await makeZipLoader(file)).entries.map(({ filename }) => filename))
    // The order matters: an archive with both `manifest.json` and `mimetype` is a backup.
    if (names.has('manifest.json')) return 'nuvik'
    if (names.has('mimetype')) return 'epub'
    const collections = ['collection.anki2', 'collection.anki21', 'collection.anki21b']
    return collections.some((name) => names.has(name)) ? 'apkg' : null
  } catch {
    // An unreadable archive counts as unknown, so the user gets the alert about the format.
    return null
  }
}

async function sniffFileKind(file: File): Promise<FileKind | null> {
  const archive = await sniffZipKind(file)
  return archive && ({ nuvik: 'backup', epub: 'book', apkg: 'cardPack' } as const)[archive]
}

/**
 * The endings `.apkg`, `.nuvik` and `.epub` match in lower case only; "Walden.EPUB" sent as
 * `application/octet-stream` gives null and is sniffed instead.
 */
function kindByName(name = '', type = ''): FileKind | null {
  if (name.endsWith('.apkg') || type === 'application/x-apkg') return 'cardPack'
  if (name.endsWith('.nuvik') || type === 'application/x-nuvik') return 'backup'
  const isBook =
    name.endsWith('.epub') ||
    /\.(txt|mobi|azw3?)$/i.test(name) ||
    ['text/plain', 'application/x-mobipocket-ebook', 'application/epub+zip'].includes(type) ||
    isPdfFile(name, type)
  return isBook ? 'book' : null
}

/** The shelf knows a book's format by the ending of its name, which other apps may leave out. */
function bookFileName(name: string | undefined, mimeType = ''): string {
  if (name && bookFormatFromFileName(name)) return name
  const type = mimeType.toLowerCase()
  // Looks up the ending by type: "Mr. Fox" with `text/plain` becomes "Mr. Fox.txt". A type that is
  // not listed, such as `application/octet-stream` on a sniffed book, falls back to `epub`.
  const [format = 'epub'] = Object.entries(BOOK_MIME_TYPES).find((known) => known[1] === type) ?? []
  return `${name || 'unknown'}.${format}`
}
