import type { Table } from 'dexie'
import { expireCardCopy } from '../../../db/copy/copyDatabase'
import {
  type Card,
  db,
  dropBookCaches,
  type EpubHighlight,
  type EpubProgress,
  invalidateMediaUrls,
  type PageCacheEntry,
  rebuildBookShelf,
  reindexNewCardOrder,
} from '../../../db/database'
import { formatProgress } from '../../../utils/text/formatCount'
import {
  type BackupBookEntry,
  type BackupMediaEntry,
  type BackupPackageEntry,
  MEDIA_FIELDS,
  PACKAGE_FIELDS,
  pickFields,
} from '../backupFormat'
import { checkLocalStorage, checkRows, checkSettings, withSoundMemory } from '../backupValidation'
import type { BackupArchive } from '../backupZip'
import { clearReplacedSettings, restoreSettings, restoreTheme } from './restoreSettings'
import { addInChunks, type IdMap, type RestoreListener, type RestoreResult } from './restoreSteps'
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
  const settings = checkSettings(await zip.readJson('settings.json'), 'settings.json')
  const theme = checkLocalStorage(await zip.readJson('localStorage.json')).vesk_theme
  const total = Object.values<object[]>(rows).reduce((sum, { length }) => sum + length, 0)
  const formerMedia = await db.media.orderBy('filename').keys()
  const formerBooks = await db.books.toCollection().primaryKeys()
  const oldBookIds = findOldBookIds(rows)

  const tables = [...Object.keys(rows), 'settings', 'bookShelf', ...CARD_NAMING_TABLES]
  await db.transaction('rw', tables, async () => {
    let bookIds: IdMap = new Map()
    let written = 0
    for (const [name, list] of Object.entries<object[]>(rows)) {
      const table: Table = db.table(name)
      await table.clear()
      const ids = await addInChunks(table, withBookIds(list, bookIds), (done) => {
        const current = written + done
        onProgress({
          stage: 'importing',
          current,
          total,
          message: `正在导入… (${formatProgress(current, total)})`,
        })
      })
      if (name === 'books') bookIds = new Map(oldBookIds?.map((id, at) => [id, ids[at]]))
      written += list.length
    }
    await clearReplacedSettings()
    await restoreSettings(settings, { books: bookIds })
    await expireCardCopy()
    await reindexNewCardOrder()
    await forgetFormerCards()
    await rebuildBookShelf()
  })

  invalidateMediaUrls(formerMedia.map(String))
  // The new books have other ids, so nothing else would drop what was made from the former files.
  for (const id of formerBooks) dropBookCaches(id)
  restoreTheme(theme)
  return {
    importedPackages: rows.packages.length,
    importedBooks: rows.books.length,
    addedBooks: rows.books.length,
    addedDecks: rows.decks.length,
    updatedCards: rows.cards.length,
    insertedCards: 0,
    skippedCards: 0,
    insertedRevlogs: rows.revlogs.length,
    lostPlaces: !oldBookIds,
  }
}

/**
 * The ids that the books had on the writing device. Their list leaves them out, but it is in the order
 * of the ids, which count up from 1. Undefined when books deleted in between have left gaps, as a place
 * tells that would lie in a book never opened.
 */
function findOldBookIds({ books, epubProgress, epubHighlights, pageCache }: LegacyRows) {
  const named = [...epubProgress, ...epubHighlights].map(({ bookId }) => bookId)
  const cached = pageCache.map(({ id }) => Number(id)).filter(Number.isInteger)
  const ids = [...new Set([...named, ...cached])].sort((a, b) => a - b)
  if (ids.length === books.length) return ids
  const opened = books.filter(({ lastOpenedAt }) => lastOpenedAt)
  const hasOpened = (id: number) => opened.length === 0 || opened.includes(books[id - 1]!)
  if (ids.every((id) => id <= books.length && hasOpened(id))) return books.map((_, at) => at + 1)
  // As many places as opened books: each has its own.
  if (ids.length !== opened.length) return undefined
  return books.map((book) => ids[opened.indexOf(book)] ?? Number.NaN)
}

/** Leaves out the rows of a book that is not known. */
function withBookIds(rows: object[], bookIds: IdMap): object[] {
  return rows.flatMap((row) => {
    if (!('bookId' in row)) return row
    const bookId = bookIds.get(Number(row.bookId))
    return bookId === undefined ? [] : { ...row, bookId }
  })
}

const CARD_NAMING_TABLES = ['stagedWords', 'articles', 'articleJudgments']

/** Clears the card ids in records that outlive the replaced cards: other cards have these ids now. */
async function forgetFormerCards(): Promise<void> {
  await db.stagedWords.toCollection().modify({ cardId: null })
  await db.articles.toCollection().modify({ cardMap: {} })
  await db.articleJudgments.toCollection().modify({ cardId: undefined, noCard: 1 })
}

type LegacyRows = Awaited<ReturnType<typeof readLegacyRows>>

/** The new rows by table, in the order of writing. */
async function readLegacyRows(zip: BackupArchive, onProgress: RestoreListener) {
  const files = await unpackFolders(zip, ['media', 'books', 'packages'], (_, message) =>
    onProgress({ stage: 'importing', current: 0, total: 0, message }),
  )
  const list = async <Row = object>(name: string) => checkRows<Row>(await zip.readJson(name), name)
  return {
    // First, since others name them.
    books: (await list<BackupBookEntry>('books.json')).map((book) => ({
      ...withData(pickFields(book, LEGACY_BOOK_FIELDS), files.books),
      coverThumbnail: book.coverThumbnail ?? '',
    })),
    decks: await list('decks.json'),
    cards: (await list<Card>('cards.json')).map(withSoundMemory),
    revlogs: await list('revlog.json'),
    epubProgress: await list<EpubProgress>('epub_progress.json'),
    epubHighlights: await list<EpubHighlight>('epub_highlights.json'),
    pageCache: await list<PageCacheEntry>('page_cache.json'),
    media: (await list<BackupMediaEntry>('media.json')).map((file) =>
      withData(pickFields(file, MEDIA_FIELDS), files.media),
    ),
    packages: (await list<BackupPackageEntry>('packages.json')).map((pack) =>
      withData(pickFields(pack, PACKAGE_FIELDS), files.packages),
    ),
  }
}

function withData<Row extends { filename: string }>(row: Row, files: UnpackedFiles) {
  return { ...row, data: files.get(row.filename) ?? new Blob([]) }
}
