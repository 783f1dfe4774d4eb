import type { ZipLoader } from '../../engine/src/shared/files/zipLoader'
import { onBookCachesDropped } from '../db/books/bookFileEvents'
import type { StoredBytes } from '../db/schema'

/** Many staged words of a book can ask for its chapters, so its archive is opened once. */
const archives = new Map<number, Promise<ZipLoader>>()

onBookCachesDropped((bookId) => archives.delete(bookId))

export function loadBookZip(bookId: number, bytes: StoredBytes): Promise<ZipLoader> {
  const opened = archives.get(bookId)
  if (opened) return opened
  const archive = openArchive(bytes)
  archives.set(bookId, archive)
  archive.catch(() => {
    if (archives.get(bookId) === archive) archives.delete(bookId)
  })
  return archive
}

/** The archive's name for a file that another one refers to; fails when it cannot be decoded. */
export function resolveZipPath(base: string, reference: string): string {
  const folder = base.slice(0, base.lastIndexOf('/') + 1)
  const path: string[] = []
  for (const part of (folder + decodeURIComponent(reference.split('#', 1)[0]!)).split('/')) {
    if (part === '..') path.pop()
    else if (part && part !== '.') path.push(part)
  }
  return path.join('/')
}

async function openArchive(bytes: StoredBytes): Promise<ZipLoader> {
  const { makeZipLoader } = await import('../../engine/src/shared/files/zipLoader')
  return makeZipLoader(bytes instanceof Blob ? bytes : new Blob([bytes]))
}
