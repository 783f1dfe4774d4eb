/*
 * Checks the life of a journal article in a real browser: download, import as a book, opening,
 * purge and the stored copies. The tests work on the actual database and localStorage, while fetch
 * is replaced by serve() where an article is downloaded. Each test starts from empty storage,
 * because both stores outlive a single test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { db, isRetired } from '../../../db/database'
import { nativeBridge } from '../../../platform/nativeBridge'
import { setRoute } from '../../../platform/navigation/routeStore'
import { openBook } from '../../../reader/host/openBook'
import { computeReadingStats } from '../../../reader/stats/readingStats'
import { DAY_MS } from '../../../utils/time/days'
import { formatReadingDuration, type JournalArticle } from '../journalArticle'
import {
  importJournalArticleAsBook,
  openJournalArticle,
  purgeOldJournalBooks,
} from '../journalBooks'
import { fetchJournalArticle } from '../journalClient'

const article: JournalArticle = {
  id: 'tides',
  title: 'Tides',
  sourceName: 'Shore',
  sourceId: 'shore',
  sourceUrl: 'https://example.com/tides',
  body: ' The sea rises. ',
  license: 'CC0',
}
/**
 * Builds a new Response for each call, since a response body can be read just once.
 */
const serve = (answer: object) =>
  vi.spyOn(window, 'fetch').mockImplementation(async () => Response.json(answer))

beforeEach(async () => {
  localStorage.clear()
  await Promise.all(db.tables.map((table) => table.clear()))
})
afterEach(() => vi.restoreAllMocks())

// At 180 words a minute, 100 words are 0.56 minutes and round to 1. 10,800 words are exactly 60
// minutes and stay in minutes; one word more passes the hour and rounds up to the next half hour,
// 1.5.
test.each([
  [0, ''],
  [100, '1 分钟'],
  [10_800, '60 分钟'],
  [10_801, '1.5 小时'],
  [21_600, '2 小时'],
])('%i words take "%s"', (words, text) => {
  expect(formatReadingDuration(words)).toBe(text)
})

test('an article has one book, made anew when its form is outdated', async () => {
  const first = await importJournalArticleAsBook(article)
  expect(await importJournalArticleAsBook(article)).toBe(first)
  // A version other than JOURNAL_VERSION makes the import write the book again under its old id,
  // so the table still holds one entry.
  await db.books.update(first!, { journalVersion: 2 })
  const second = await importJournalArticleAsBook(article)
  const [book, ...others] = await db.books.toArray()
  expect([book?.id, others]).toEqual([second, []])
  expect(await new Response(book?.data).text()).toBe('The sea rises.\n\n\n—— Shore · CC0')
})

test('the purge spares young articles and those with staged words', async () => {
  const add = (source: string | undefined, age: number) =>
    db.books.add({ source, addedAt: Date.now() - age * DAY_MS } as never)
  // Three reasons to be spared: under 30 days old, a staged word, and a source other than
  // 'journal'.
  const kept = [await add('journal', 29), await add('journal', 31), await add(undefined, 31)]
  const old = await add('journal', 31)
  await db.stagedWords.add({ word: 'tide', bookId: kept[1] } as never)
  expect(await purgeOldJournalBooks()).toBe(1)
  // Nothing is left to retire, although the count below shows that the retired entry is still in
  // the table.
  expect(await purgeOldJournalBooks()).toBe(0)
  const retired = await db.books.filter(isRetired).primaryKeys()
  expect([retired, await db.books.count()]).toEqual([[old], 4])
})

test('an article whose text was purged keeps its reading time and can be read again', async () => {
  const id = (await importJournalArticleAsBook(article))!
  await db.readingSessions.add({ bookId: id, dateKey: '2024-05-01', totalMs: 60_000 } as never)
  // Moves the purge's idea of now 31 days ahead, which puts the new book past the 30-day limit
  // without touching the clock.
  await purgeOldJournalBooks(30, Date.now() + 31 * DAY_MS)
  expect(await openBook(id)).toBeNull()
  expect((await computeReadingStats('all', 0)).bookRows).toMatchObject([{ title: 'Tides' }])
  // The same id matters: the reading session refers to the book by it.
  expect(await importJournalArticleAsBook(article)).toBe(id)
  expect(await openBook(id)).toMatchObject({ kind: 'article' })
})

test.each([
  ['https://example.com/tides', 'external'],
  ['javascript:alert(1)', 'failed'],
])('an article without text whose source is %s ends as "%s"', async (sourceUrl, outcome) => {
  const open = vi.fn(async () => {})
  // Replaced by plain assignment, which vi.restoreAllMocks() does not undo, so the test puts it
  // back itself.
  const { browser } = nativeBridge
  nativeBridge.browser = { ...browser, open }
  // A blank body makes the import return undefined, and the source is then taken from the served
  // article before the listed one.
  serve({ ...article, body: ' ', sourceUrl })
  expect(await openJournalArticle(article, vi.fn())).toBe(outcome)
  expect(open).toHaveBeenCalledTimes(outcome === 'external' ? 1 : 0)
  nativeBridge.browser = browser
})

test('in full storage, copies that are no longer listed make room', async () => {
  localStorage.setItem('journal_list_v1', '{"articles":[{"id":"listed"}]}')
  localStorage.setItem('journal_detail_v1:listed', '{}')
  // Two copies of three million characters exceed the usual localStorage quota, so storing the new
  // article fails at first and has to clear out unlisted ones.
  localStorage.setItem('journal_detail_v1:old', 'x'.repeat(3_000_000))
  serve({ ...article, body: 'x'.repeat(3_000_000) })
  await fetchJournalArticle('tides')
  const copies = Object.keys(localStorage).filter((key) => key.startsWith('journal_detail'))
  expect(copies.sort()).toEqual(['journal_detail_v1:listed', 'journal_detail_v1:tides'])
})

test('an article that arrives after the user has left is not opened', async () => {
  const navigate = vi.fn()
  serve(article)
  const opening = openJournalArticle(article, navigate)
  // The route changes while the download is pending, so hasLeft() is true when it ends.
  setRoute('/settings')
  await opening
  expect(navigate).not.toHaveBeenCalled()
})

test('an article that is tapped again on another screen opens from there', async () => {
  const navigate = vi.fn()
  serve(article)
  const tapOn = (screen: string) => {
    setRoute(screen)
    return openJournalArticle(article, navigate, screen)
  }
  // Flights are keyed by path and id: the two taps on /journal share one, the tap on /bookstore
  // has its own and finds that the user has left. The download is keyed by id alone, hence one
  // book.
  await Promise.all([tapOn('/bookstore'), tapOn('/journal'), tapOn('/journal')])
  expect(navigate.mock.calls).toEqual([[expect.any(String), { state: { from: '/journal' } }]])
  expect(await db.books.count()).toBe(1)
})
