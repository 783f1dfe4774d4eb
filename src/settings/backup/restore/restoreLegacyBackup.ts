import type { Table } from 'dexie'
import { db, dropBookCaches, invalidateMediaUrls, reindexNewCardOrder } from '../../../db/database'
import {
  type BackupBookEntry,
  type BackupMediaEntry,
  type BackupPackageEntry,
  MEDIA_FIELDS,
  PACKAGE_FIELDS,
  pickFields,
} from '../backupFormat'
import { checkLocalStorage, checkRows, checkSettings } from '../backupValidation'
import type { BackupArchive } from '../backupZip'
import { restoreTheme } from './restoreSettings'
import { addInChunks, type RestoreListener, type RestoreResult } from './restoreSteps'
import { type UnpackedFiles, unpackFolders } from './unpackFolders'

const LEGACY_BOOK_FIELDS = [
  'title',
  'author',
  'coverUrl',
  'filename',
  'size',
  'addedAt',
  'lastOpenedAt',
] as const

/** Replaces ten tables with the backup's rows: all of them, or none when a write fails. */
export async function restoreLegacyBackup(
  zip: BackupArchive,
  onProgress: RestoreListener,
): Promise<RestoreResult> {
  const rows = await readLegacyRows(zip, onProgress)
  const theme = checkLocalStorage(await zip.readJson('localStorage.json')).vesk_theme
  const tables = Object.entries<object[]>(rows).map(([name, list]): [Table, object[]] => [
    db.table(name),
    list,
  ])
  const total = tables.reduce((sum, [, list]) => sum + list.length, 0)
  const formerMedia = await db.media.orderBy('filename').keys()
  const formerBooks = await db.books.toCollection().primaryKeys()

  await db.transaction('rw', Object.keys(rows), async () => {
    let written = 0
    for (const [table, list] of tables) {
      await table.clear()
      await addInChunks(table, list, (done) => {
        const current = written + done
        onProgress({
          stage: 'importing',
          current,
          total,
          message: `正在导入… (${current}/${total})`,
        })
      })
      written += list.length
    }
    await reindexNewCardOrder()
  })

  invalidateMediaUrls(formerMedia.map(String))
  // Another book may have the same id now.
  for (const id of formerBooks) dropBookCaches(id)
  restoreTheme(theme)
  return {
    importedPackages: rows.packages.length,
    importedBooks: rows.books.length,
    insertedDecks: rows.decks.length,
    updatedCards: rows.cards.length,
    insertedCards: 0,
    skippedCards: 0,
    insertedRevlogs: rows.revlogs.length,
  }
}

/** The new rows by table, in the order of writing. */
async function readLegacyRows(zip: BackupArchive, onProgress: RestoreListener) {
  const files = await unpackFolders(zip, ['media', 'books', 'packages'], (_, message) =>
    onProgress({ stage: 'importing', current: 0, total: 0, message }),
  )
  const list = async <Row = object>(name: string) => checkRows<Row>(await zip.readJson(name), name)
  const settings = checkSettings(await zip.readJson('settings.json'), 'settings.json')
  return {
    decks: await list('decks.json'),
    cards: await list('cards.json'),
    revlogs: await list('revlog.json'),
    settings: [...new Map(settings.map((row) => [row.key, row])).values()],
    epubProgress: await list('epub_progress.json'),
    epubHighlights: await list('epub_highlights.json'),
    pageCache: await list('page_cache.json'),
    media: (await list<BackupMediaEntry>('media.json')).map((file) =>
      withData(pickFields(file, MEDIA_FIELDS), files.media),
    ),
    books: (await list<BackupBookEntry>('books.json')).map((book) => ({
      ...withData(pickFields(book, LEGACY_BOOK_FIELDS), files.books),
      coverThumbnail: book.coverThumbnail ?? '',
    })),
    packages: (await list<BackupPackageEntry>('packages.json')).map((pack) =>
      withData(pickFields(pack, PACKAGE_FIELDS), files.packages),
    ),
  }
}

function withData<Row extends { filename: string }>(row: Row, files: UnpackedFiles) {
  return { ...row, data: files.get(row.filename) ?? new Blob([]) }
}
