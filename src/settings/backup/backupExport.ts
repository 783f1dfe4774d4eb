/*
 * Turns the database into one backup archive with the packs, media and book files, a manifest and
 * the state as JSON. The rows are read once at the start, and the files, book list and state come
 * from that reading; only the time of a book's latest opening is looked up later. The books to
 * carry are chosen before the state is built, since the state needs their entry names. The
 * manifest follows the media, because it lists only the media files that were written.
 */
import { type Book, getAllShelfEntries, isTrashed, type MediaRecord } from '../../db/database'
import { buildSettings } from '../../utils/buildSettings'
import { formatProgress } from '../../utils/text/formatCount'
import { createTimeSlicer } from '../../utils/yieldToMain'
import {
  BACKUP_FORMAT,
  BACKUP_FORMAT_VERSION,
  type BackupBookEntry,
  type BackupManifest,
  type BackupMediaEntry,
  type BackupState,
  BOOK_FIELDS,
  MEDIA_FIELDS,
  PACKAGE_FIELDS,
  pickFields,
} from './backupFormat'
import { buildBackupState, type DatabaseRows, readDatabaseRows } from './backupState'
import { createArchiveWriter, PARALLEL_READS } from './backupZip'

export interface BackupExportProgress {
  percent: number
  phase: string
  detail?: string
}

export type ExportListener = (progress: BackupExportProgress) => void

type ArchiveWriter = ReturnType<typeof createArchiveWriter>

const ROWS_PER_JSON_PIECE = 2000

/**
 * Reports rising percentages up to 85, with the final compression still to come. A failure in any
 * step rejects the whole export.
 */
export async function buildBackupArchive(
  report: ExportListener = () => {},
): Promise<{ blob: Blob; manifest: BackupManifest; state: BackupState }> {
  report({ percent: 2, phase: '准备数据' })
  const rows = await readDatabaseRows()

  report({ percent: 5, phase: '提取卡片状态' })
  const books = booksToCarry(rows)
  const bookIdMap = Object.fromEntries(books.map((book) => [book.id, entryNameOf(book)]))
  report({ percent: 8, phase: '读取卡片' })
  const state = buildBackupState(rows, bookIdMap)

  const archive = createArchiveWriter()
  report({ percent: 15, phase: '处理卡包' })
  const packs = firstOfEachName(rows.packages)
  for (const { filename, data } of packs) await archive.add(`apkg/${filename}`, new Blob([data]))

  const sourceMedia = await addMedia(archive, rows.media, report)

  report({ percent: 70, phase: '处理电子书' })
  for (const [at, book] of books.entries()) {
    await archive.add(`books/${entryNameOf(book)}`, new Blob([book.data]))
    // Uses the index of the book just written: four books report 70, 72, 75 and 77, and the next
    // phase starts at 80.
    report({ percent: 70 + Math.floor((10 * at) / books.length), phase: '处理电子书' })
  }

  report({ percent: 80, phase: '生成压缩包' })
  const manifest: BackupManifest = {
    format: BACKUP_FORMAT,
    version: BACKUP_FORMAT_VERSION,
    appVersion: buildSettings.appVersion,
    exportedAt: new Date().toISOString(),
    sourcePackages: packs.map((pack) => pickFields(pack, PACKAGE_FIELDS)),
    sourceBooks: await bookEntriesOf(books),
    sourceMedia,
  }
  await archive.add('manifest.json', new Blob([JSON.stringify(manifest, null, 2)]))
  const stateJson = await serializeState(state)

  report({ percent: 85, phase: '压缩中' })
  await archive.add('state.json', stateJson)
  return { blob: await archive.finish(), manifest, state }
}

/** A book in the trash is carried as a retired one: without its file, for all that the user has from it. */
function booksToCarry(rows: DatabaseRows): Book[] {
  const { epubProgress, epubHighlights, epubBookmarks, stagedWords, wordLookups } = rows
  const { readingExposure, readingExposureUnits, readingSessions } = rows
  const marks = [epubProgress, epubHighlights, epubBookmarks, stagedWords, wordLookups]
  const reading = [readingExposure, readingExposureUnits, readingSessions]
  // One row that names a book is enough to keep it. Without any, a book is left out only if it is
  // in the trash or a journal article; other unread books are carried.
  const usedIds = new Set([...marks, ...reading].flat().map(({ bookId }) => bookId))
  // A journal article that was never read is only a copy of what the server has.
  return rows.books
    .filter((book) => usedIds.has(book.id) || !(isTrashed(book) || book.source === 'journal'))
    .map((book) =>
      isTrashed(book) ? { ...book, deletedAt: 0, fileDropped: true, data: new Blob([]) } : book,
    )
}

async function addMedia(
  archive: ArchiveWriter,
  media: MediaRecord[],
  report: ExportListener,
): Promise<BackupMediaEntry[]> {
  const phase = '处理媒体文件'
  const total = media.length
  // Holds the records themselves, not their names, so a later record with the same name is told
  // apart from the first and skipped.
  const inUse = new Set(firstOfEachName(media))
  const written: BackupMediaEntry[] = []
  report({ percent: 20, phase, ...(total > 0 && { detail: formatProgress(0, total) }) })
  // Reads one batch at a time, which limits how many contents are in memory at once; the files are
  // then added in their order.
  for (let start = 0; start < total; start += PARALLEL_READS) {
    const batch = media.slice(start, start + PARALLEL_READS)
    const contents = await Promise.all(
      batch.map(({ data }) => new Blob(data ? [data] : []).arrayBuffer()),
    )
    for (const [at, file] of batch.entries()) {
      const bytes = new Uint8Array(contents[at]!)
      // A record without data was read as zero bytes. It gets neither an archive entry nor a line
      // in the manifest, so the two agree.
      if (bytes.length > 0 && inUse.has(file)) {
        await archive.add(`media/${file.filename}`, bytes)
        written.push(pickFields(file, MEDIA_FIELDS))
      }
      const done = start + at + 1
      // Skipped files count as done too, so the phase reaches 70. For 50 of 200 files it is 20 +
      // round(12.5) = 33.
      report({
        percent: 20 + Math.round((50 * done) / total),
        phase,
        detail: formatProgress(done, total),
      })
    }
  }
  return written
}

/** Older data may hold a name twice. The app only ever reads the first, and an archive takes one. */
function firstOfEachName<File extends { filename: string }>(files: File[]): File[] {
  const byName = new Map<string, File>()
  for (const file of files) if (!byName.has(file.filename)) byName.set(file.filename, file)
  return [...byName.values()]
}

/**
 * The id keeps books with equal file names apart: ids 7 and 9 give `7__a.epub` and `9__a.epub`.
 * Archive, manifest and `bookIdMap` must all use this same name.
 */
function entryNameOf({ id, filename }: Book): string {
  return `${id}__${filename}`
}

async function bookEntriesOf(books: Book[]): Promise<BackupBookEntry[]> {
  const shelf = new Map((await getAllShelfEntries()).map((entry) => [entry.id, entry]))
  return books.map((book) => {
    // An empty string survives `pickFields`, while a missing value would be dropped, so each entry
    // has this field.
    const coverThumbnail = book.coverThumbnail ?? ''
    // Only the shelf knows of the latest opening.
    const lastOpenedAt = shelf.get(book.id)?.lastOpenedAt ?? book.lastOpenedAt
    const fields = pickFields({ ...book, coverThumbnail, lastOpenedAt }, BOOK_FIELDS)
    return { entryName: entryNameOf(book), ...fields }
  })
}

/** `JSON.stringify` in pieces: years of study as one string would freeze the page. */
async function serializeState(state: BackupState): Promise<Blob> {
  const pause = createTimeSlicer()
  const pieces: BlobPart[] = []
  for (const [key, value] of Object.entries(state)) {
    // The first key opens the object and later ones are preceded by a comma; the closing brace is
    // added at the end.
    pieces.push(`${pieces.length > 0 ? ',' : '{'}"${key}":`)
    if (!Array.isArray(value)) {
      pieces.push(JSON.stringify(value))
      continue
    }
    pieces.push('[')
    for (let start = 0; start < value.length; start += ROWS_PER_JSON_PIECE) {
      // Cuts the brackets off each piece so that the pieces join into one array. With 4500 rows
      // they hold 2000, 2000 and 500, the last two led by a comma. An empty array skips the loop
      // and becomes `[]`.
      const rows = JSON.stringify(value.slice(start, start + ROWS_PER_JSON_PIECE)).slice(1, -1)
      pieces.push(new Blob([start > 0 ? ',' : '', rows]))
      await pause()
    }
    pieces.push(']')
  }
  return new Blob([...pieces, '}'])
}
