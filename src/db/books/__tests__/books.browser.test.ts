/*
 * Follows books through their life: saved, opened, trashed, restored, purged or retired by time.
 * The file and details of a book live in books, and bookShelf holds a light copy for the list,
 * which has to follow each change. URLs, opened files and page counts are cached outside these
 * tables and must go when the file goes. Some tests write rows directly to create states that the
 * functions would not leave behind. Tables are emptied before each test, but the caches in memory
 * are not.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import {
  openPageCountCache,
  readPageCounts,
  savePageCounts,
} from '../../../../engine/src/view/pageCountCache'
import { makeStagedWord } from '../../../../tests/fixtures/stagedWord'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import { importBook } from '../../../library/import/importBook'
import { booksOfTab } from '../../../library/shelf/shelfOrder'
import {
  type CachedBook,
  getBookDataCache,
  getBookObjectUrl,
  putBookDataCache,
  putBookObjectUrl,
} from '../../../reader/host/bookCaches'
import { openBook } from '../../../reader/host/openBook'
import {
  addEpubBookmark,
  addHighlight,
  addStagedWord,
  addWordLink,
  type Book,
  bookDataToArrayBuffer,
  countTrashed,
  db,
  deleteEpubBookmark,
  type EpubBookmark,
  emptyTrash,
  findBookByTitleAuthor,
  getAllShelfEntries,
  getBook,
  getDeletedStudy,
  getEpubBookmarks,
  getEpubProgress,
  getShelfBooks,
  getTrashedBooks,
  isRetired,
  purgeBook,
  purgeBooks,
  rebuildBookShelf,
  recordWordLookup,
  restoreBook,
  restoreEpubBookmark,
  runTrashRetention,
  saveEpub,
  saveEpubProgress,
  saveWordNote,
  setTrashRetentionDays,
  syncShelfEntry,
  touchBookOpened,
  trashBook,
  upsertReadingExposure,
  upsertReadingExposureUnit,
  upsertReadingTime,
} from '../../database'
import { UNKNOWN_AUTHOR } from '../bookFiles'
import { pageCountKey } from '../pageCounts'

const day = 86_400_000
const meta = { title: 'Emma', author: 'Jane Austen', coverUrl: 'data:,x' }
const textOf = async (id: number) => new Response((await getBook(id))!.data).text()

beforeEach(() => Promise.all(db.tables.map((table) => table.clear())))
afterEach(() => {
  vi.restoreAllMocks()
})

test('a book goes to the trash and comes back, with its file when that was dropped', async () => {
  const id = await saveEpub(new File(['old'], 'emma.epub'), meta)
  await touchBookOpened(id)
  expect(await getShelfBooks()).toMatchObject([{ id, cover: 'data:,x', deletedAt: 0 }])
  // The author is matched regardless of case, and the format must agree as well.
  expect(await findBookByTitleAuthor('Emma', 'jane austen', 'epub')).toMatchObject({ id, size: 3 })
  expect(await findBookByTitleAuthor('Emma', 'jane austen', 'txt')).toBeNull()

  await trashBook(id)
  expect([await getShelfBooks(), await countTrashed()]).toEqual([[], 1])
  expect(await getAllShelfEntries()).toHaveLength(1)
  await restoreBook(id)
  expect([await getShelfBooks(), await getTrashedBooks()]).toMatchObject([[{ id }], []])

  // Dropping the file empties data but keeps the record, so the book can come back only with a
  // file given to restoreBook.
  await trashBook(id, { dropFile: true })
  expect(await textOf(id)).toBe('')
  await expect(restoreBook(id)).rejects.toThrow('恢复需要重新选择 EPUB 文件')
  await expect(restoreBook(99)).rejects.toThrow('书籍不存在')

  const revoked = vi.spyOn(URL, 'revokeObjectURL')
  // Fills both caches and the analysis by hand. They describe the old file, so restoring with
  // another one has to discard them and revoke the URL, or the reader would go on showing the old
  // text.
  putBookObjectUrl(id, 'blob:old', 3)
  putBookDataCache(id, { meta: (await getBook(id))!, data: new ArrayBuffer(3) })
  await db.bookAnalysis.put({ bookId: id } as never)
  await restoreBook(id, await bookDataToArrayBuffer(new Blob(['newer'])))
  expect([await textOf(id), (await getBook(id))?.size]).toEqual(['newer', 5])
  expect([getBookObjectUrl(id), getBookDataCache(id)]).toEqual([undefined, undefined])
  expect(revoked).toHaveBeenCalledWith('blob:old')
  expect(await db.bookAnalysis.count()).toBe(0)
})

test('the shelf lists only books of the user, whatever it held before', async () => {
  // Direct writes leave the shelf out of step: the article has an entry it should not have, and
  // the user's own book has none. Syncing one id mends just that entry, so the own book appears
  // only after the rebuild.
  const articleId = await db.books.add({ ...meta, source: 'article' } as Book)
  const ownId = await db.books.add({ ...meta, addedAt: 1 } as Book)
  await db.bookShelf.put({ id: articleId, title: 'stray', addedAt: 1 } as never)
  await syncShelfEntry(articleId)
  expect(await getAllShelfEntries()).toEqual([])
  await db.bookShelf.put({ id: 99, title: 'stray', addedAt: 1 } as never)
  await rebuildBookShelf()
  expect(await getAllShelfEntries()).toMatchObject([{ id: ownId }])
})

test('a book last opened in a former version keeps that time on the shelf', async () => {
  const id = await saveEpub(new File([''], 'emma.epub'), meta)
  // The time is put on the shelf entry alone, so trashing, restoring and rebuilding have to carry
  // it over from the old entry instead of making the entry from the book.
  await db.bookShelf.update(id, { lastOpenedAt: 7 })
  await trashBook(id)
  await restoreBook(id)
  expect(await getShelfBooks()).toMatchObject([{ id, lastOpenedAt: 7 }])
  await rebuildBookShelf()
  expect(await getShelfBooks()).toMatchObject([{ id, lastOpenedAt: 7 }])
  await touchBookOpened(id)
  await rebuildBookShelf()
  expect((await getShelfBooks())[0]?.lastOpenedAt).toBeGreaterThan(7)
})

test('an opened book comes first on the shelf, and its file is not stored anew', async () => {
  const first = await saveEpub(new File(['a'], 'a.epub'), meta)
  const second = await saveEpub(new File(['b'], 'b.epub'), { ...meta, title: 'Persuasion' })
  // Placed after both saves, so that it records just the writes of openBook. The spy still lets
  // them through, and its contexts are the object stores written to; books among them would mean
  // that the whole file was stored again.
  const stored = vi.spyOn(IDBObjectStore.prototype, 'put')
  await openBook(first)
  const order = async () => booksOfTab(await getShelfBooks(), new Map(), 'all')
  // Polls, since the new time may reach the shelf after openBook has resolved.
  await waitFor(async () => expect(await order()).toMatchObject([{ id: first }, { id: second }]))
  expect(stored.mock.contexts.map((store) => (store as IDBObjectStore).name)).toEqual(['bookShelf'])
})

test.each([
  ['purged', purgeBook],
  ['given another file', (id: number) => restoreBook(id, new ArrayBuffer(1))],
  ['purged with the trash', (id: number) => trashBook(id).then(() => emptyTrash())],
])('the page counts of a book that is %s are forgotten', async (_, change) => {
  const cache = await openPageCountCache()
  onTestFinished(() => cache.close())
  // Id 0 stands for another book. Its counts must survive, which shows that the change did not
  // simply clear the cache.
  const ids = [await saveEpub(new File(['a'], 'a.epub'), meta), 0]
  const keys = ids.map((id) => `${pageCountKey(id)}_16px`)
  for (const key of keys) await savePageCounts(cache, key, 40, new Map())
  await change(ids[0]!)
  const known = () =>
    Promise.all(keys.map(async (key) => Boolean(await readPageCounts(cache, key))))
  // The page counts live in a cache of their own and may be removed after the change has resolved,
  // hence the polling.
  await waitFor(async () => expect(await known()).toEqual([false, true]))
})

test('purging takes everything of the book but its cards and days, and nothing of others', async () => {
  const [id, other] = await Promise.all([
    saveEpub(new File([''], 'a.epub'), meta),
    saveEpub(new File([''], 'b.epub'), { ...meta, title: 'Persuasion' }),
  ])
  // Both books get the same rows, so a count of 1 afterwards means that the rows of one went and
  // those of the other stayed.
  for (const bookId of [id, other]) {
    const slice = { dateKey: '2024-05-01', hour: 9, deltaMs: 5, isNewSession: true }
    await upsertReadingTime(bookId, [slice])
    await saveEpubProgress(bookId, { cfi: 'x' } as never)
    await recordWordLookup('run', bookId)
    await db.bookAnalysis.put({ bookId } as never)
    const word = await addStagedWord(makeStagedWord({ bookId }))
    await addWordLink(word, 'dash', 'synonym')
  }
  await db.cards.add({ front: 'run', source: 'Emma' } as never)
  await purgeBook(id)
  const left = await Promise.all(db.tables.map(async (table) => [table.name, await table.count()]))
  // Tables with no rows are filtered out, so a forgotten leftover would show up as an extra name
  // or a count of 2.
  expect(Object.fromEntries(left.filter(([, count]) => count))).toEqual({
    books: 1,
    bookShelf: 1,
    epubProgress: 1,
    wordLookups: 1,
    bookAnalysis: 1,
    readingSessions: 1,
    readingHourly: 1,
    stagedWords: 1,
    wordLinkItems: 1,
    cards: 1,
    settings: 1,
  })
  // The 5 ms read in the purged book still count for their day, although its reading sessions are
  // gone.
  expect((await getDeletedStudy()).readingMs).toEqual(new Map([['2024-05-01', 5]]))
  expect(await getBook(other)).toBeDefined()
})

test('a book that was deleted for good leaves nothing behind where it is still open', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const bookId = await saveEpub(new File(['text'], 'emma.txt'), meta)
  const mark = { id: 1, bookId, cfi: 'x', createdAt: 1 } as EpubBookmark
  await purgeBook(bookId)
  const slice = { dateKey: '2024-05-01', hour: 9, deltaMs: 60_000, isNewSession: true }
  // What a reader that is still open might send after the purge. Each write may fail or do
  // nothing, which is why they are settled and not awaited for success; what matters is that no
  // table holds a row afterwards.
  const writes = [
    saveEpubProgress(bookId, { cfi: 'x' } as never),
    addHighlight({ bookId, cfiRange: 'x', text: 'run', note: '', color: 'y' }),
    addEpubBookmark(mark),
    restoreEpubBookmark(mark),
    recordWordLookup('run', bookId),
    upsertReadingTime(bookId, [slice]),
    upsertReadingExposure(bookId, 'one.html', ['run'], 1, 2),
    upsertReadingExposureUnit(bookId, 'one.html', 'x', ['run'], 1),
  ]
  await Promise.allSettled(writes)
  const sizes = await Promise.all(db.tables.map((table) => table.count()))
  expect(sizes.filter(Boolean)).toEqual([])
})

test('time takes the file of a trashed book, and nothing that the user has from it', async () => {
  const file = new File(['text'], 'emma.txt')
  // Title and author are those that an import of emma.txt would give, so that the import at the
  // end finds this record again.
  const id = await saveEpub(file, { ...meta, title: 'emma', author: UNKNOWN_AUTHOR, format: 'txt' })
  const slice = { dateKey: '2024-05-01', hour: 9, deltaMs: 60_000, isNewSession: true }
  await upsertReadingTime(id, [slice])
  await upsertReadingExposure(id, 'one.html', ['run'], 1, 2)
  await recordWordLookup('run', id)
  await saveEpubProgress(id, { cfi: 'x' } as never)
  await addHighlight({ bookId: id, cfiRange: 'x', text: 'run', note: 'fast', color: 'y' })
  await saveWordNote(await addStagedWord(makeStagedWord({ bookId: id })), 'irregular')
  await db.bookAnalysis.put({ bookId: id } as never)
  // Takes a snapshot of the tables that hold rows, to compare whole contents and not just counts.
  const storedRows = async () => {
    const rows = db.tables.map(async (table) => [table.name, await table.toArray()] as const)
    return Object.fromEntries((await Promise.all(rows)).filter(([, list]) => list.length))
  }
  // Splits off the four tables that the retention changes. What remains in record must be
  // identical afterwards: reading time, lookups, highlights, staged words and notes.
  const { bookShelf, epubProgress, bookAnalysis, books, ...record } = await storedRows()

  await trashBook(id)
  // No setting is stored, so the default of 30 days applies and 31 days are enough.
  expect(await runTrashRetention(Date.now() + 31 * day)).toBe(1)
  expect(await storedRows()).toEqual({ books: [expect.objectContaining({ id })], ...record })
  // A retired book is no longer in the trash: it is neither counted there nor purged by emptying
  // it, and a later retention run passes over it.
  expect([await textOf(id), await countTrashed(), await emptyTrash()]).toEqual(['', 0, 0])
  expect(await runTrashRetention(Date.now() + 62 * day)).toBe(0)
  await rebuildBookShelf()
  expect(await getAllShelfEntries()).toEqual([])

  // Importing the same file fills the retired record again under its old id, so everything that
  // refers to the id belongs to the book once more.
  expect(await importBook(file, 'txt')).toEqual({ kind: 'saved', bookId: id })
  expect(await getShelfBooks()).toMatchObject([{ id }])
  expect(await textOf(id)).toBe('text')
})

test.each([
  ['purging', (id: number) => purgeBooks([id])],
  ['emptying the trash', () => emptyTrash()],
  ['the retention', () => runTrashRetention(Date.now() + 31 * day)],
])('%s gets through books without staged words', async (_, purge) => {
  for (const name of ['emma.epub', 'persuasion.epub']) {
    const id = await saveEpub(new File(['text'], name), meta)
    await trashBook(id)
    await purge(id)
  }
  // The retention leaves a retired record behind where the other two remove the book, so such
  // records are not counted.
  expect(await db.books.filter((book) => !isRetired(book)).count()).toBe(0)
})

test('the trash empties itself only after the chosen time', async () => {
  const now = Date.now()
  // With 7 days, the first book is 1 ms past the limit and goes, the second is exactly at it and
  // stays, and 0 means not in the trash. A retention of 0 days switches the clearing off.
  const trashed = [now - 7 * day - 1, now - 7 * day, 0]
  await db.books.bulkAdd(trashed.map((deletedAt) => ({ ...meta, deletedAt }) as Book))
  await setTrashRetentionDays(0)
  expect(await runTrashRetention(now)).toBe(0)
  await setTrashRetentionDays(7)
  expect(await runTrashRetention(now)).toBe(1)
  expect(await emptyTrash()).toBe(1)
  // The record that the retention retired and the book that was never trashed; emptying the trash
  // removed the other one completely.
  expect(await db.books.count()).toBe(2)
})

test.each([
  ['by hand', emptyTrash],
  ['by time', () => runTrashRetention(Date.now() + 31 * day)],
])('a book restored while the trash is emptied %s stays', async (_, empty) => {
  await db.books.bulkAdd([1, 2].map((id) => ({ ...meta, id, addedAt: 1, deletedAt: id }) as Book))
  await addStagedWord(makeStagedWord({ bookId: 2 }))
  // Purging book 1 revokes its cached URL, and the mock below uses that as the signal that the
  // first purge is under way.
  putBookObjectUrl(1, 'blob:first', 1)
  const firstPurgeBegun = new Promise((resolve) => {
    vi.spyOn(URL, 'revokeObjectURL').mockImplementation(() => setTimeout(resolve))
  })
  // Deliberately not awaited: book 2 is restored between the two purges. The loop must therefore
  // look at each book again before purging it, and not rely on the list it began with.
  const emptying = empty()
  await firstPurgeBegun
  await restoreBook(2)
  expect(await emptying).toBe(1)
  expect([await getShelfBooks(), await db.stagedWords.count()]).toMatchObject([[{ id: 2 }], 1])
})

test('a replaced URL is revoked, the same one put again is not', () => {
  const revoked = vi.spyOn(URL, 'revokeObjectURL')
  putBookObjectUrl(1, 'blob:a', 5)
  putBookObjectUrl(1, 'blob:a', 5)
  expect(revoked).not.toHaveBeenCalled()
  putBookObjectUrl(1, 'blob:b', 5)
  expect(revoked.mock.calls).toEqual([['blob:a']])
  // Together with this entry of 60 MiB the cache is over its limit, so the older URL is evicted
  // and revoked. The new one stays even though it is large.
  putBookObjectUrl(2, 'blob:c', 60 * 1024 * 1024)
  expect(revoked.mock.calls).toEqual([['blob:a'], ['blob:b']])
  expect([getBookObjectUrl(1), getBookObjectUrl(2)]).toEqual([undefined, 'blob:c'])
})

test('only as many opened books as fit are kept in memory', () => {
  const book = { meta: {}, data: { byteLength: 25 * 1024 * 1024 } } as CachedBook
  for (const id of [1, 2]) putBookDataCache(id, book)
  // Reading counts as use. Two books of 25 MiB fit but not three, so the third pushes out book 2,
  // which is now the least recently used, and not book 1.
  getBookDataCache(1)
  putBookDataCache(3, book)
  expect([1, 2, 3].map((id) => getBookDataCache(id) !== undefined)).toEqual([true, false, true])
})

test('a saved position replaces the earlier one but not where listening stopped, a deleted bookmark comes back', async () => {
  const location = {
    cfi: 'a',
    percentage: 0.5,
    chapterTitle: 'I',
    bookCurrentPage: 1,
    bookTotalPages: 2,
  }
  // Progress and bookmarks are not stored for a book that does not exist, so a bare record is
  // needed first.
  await db.books.add({ id: 1 } as Book)
  await saveEpubProgress(1, { ...location, scrollTop: 50 })
  await db.epubProgress.update(1, { ttsPosition: '0:7' })
  // This location has no scrollTop, and the earlier 50 must not linger, as it belongs to another
  // place in the book. ttsPosition is not part of a location and has to survive.
  await saveEpubProgress(1, { ...location, cfi: 'b' })
  const saved = { cfi: 'b', scrollTop: undefined, ttsPosition: '0:7' }
  expect(await getEpubProgress(1)).toMatchObject(saved)
  expect(await getEpubProgress(2)).toBeNull()

  const place = { chapterHref: 'x', chapterTitle: 'I', pageAtSave: null, chapterFraction: null }
  const id = await addEpubBookmark({ bookId: 1, cfi: 'a', ...place })
  const bookmarks = await getEpubBookmarks(1)
  await deleteEpubBookmark(id)
  expect(await getEpubBookmarks(1)).toEqual([])
  // The bookmark returns with its former id and fields, so the list equals the one read before the
  // deletion.
  await restoreEpubBookmark(bookmarks[0]!)
  expect(await getEpubBookmarks(1)).toEqual(bookmarks)
})
