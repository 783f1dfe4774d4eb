import { DAY_MS, dateKey, startOfDay } from '../../utils/time/days'
import { dayRangeFromKey } from '../days'
import { db, type StagedWord } from '../schema'
import { startStagedWordSearch } from './stagedWordSearch'
import { newestFirst, normalizeSentence } from './stagedWords'

/** What the notebook of staged words shows. */
export interface StagedWordFilter {
  cardStatus: 'all' | 'uncarded' | 'cardified'
  dateRange: 'all' | 'today' | '7d' | '30d'
  /** A day key, which goes before `dateRange`. */
  exactDate: string | null
  bookId: number | null
  query: string
  /** When there are any, exactly these words are searched. */
  focusIds?: number[]
}

export interface StagedWordPage {
  rows: StagedWord[]
  total: number
  /** The filter object of the request, by which a late result is told from the current one. */
  snapshot: StagedWordFilter
}

const WORDS_PER_READ = 250

export const DEFAULT_FILTERS: StagedWordFilter = {
  cardStatus: 'all',
  dateRange: 'all',
  exactDate: null,
  bookId: null,
  query: '',
}

export function isDefaultFilters(filter: StagedWordFilter): boolean {
  if (filter.focusIds?.length) return false
  const fields = Object.keys(DEFAULT_FILTERS) as (keyof StagedWordFilter)[]
  return fields.every((field) => filter[field] === DEFAULT_FILTERS[field])
}

/** `signal` ends a search, which reads every word that passes the filter. */
export async function getStagedWordsFilteredPage(
  filter: StagedWordFilter,
  offset: number,
  limit: number,
  signal?: AbortSignal,
): Promise<StagedWordPage> {
  return { ...(await findStagedWords(filter, offset, limit, signal)), snapshot: filter }
}

export async function getStagedWordsFiltered(
  filter: StagedWordFilter,
  offset: number,
  limit: number,
): Promise<StagedWord[]> {
  return (await findStagedWords(filter, offset, limit)).rows
}

export async function getStagedWordsFilteredCount(filter: StagedWordFilter): Promise<number> {
  return (await findStagedWords(filter, 0, 0)).total
}

/** Newest first. */
export function getAllUncardedStagedWords(): Promise<StagedWord[]> {
  return db.transaction('r', db.stagedWords, async () => {
    const words: StagedWord[] = []
    const ids = await idsOfFilter({ ...DEFAULT_FILTERS, cardStatus: 'uncarded' })
    await forEachWord(ids, (word) => words.push(word))
    return words.sort(newestFirst)
  })
}

export function getUncardedCount(): Promise<number> {
  return getStagedWordsFilteredCount({ ...DEFAULT_FILTERS, cardStatus: 'uncarded' })
}

/** The days on which words were saved, newest first. */
export async function getStagedWordDays(): Promise<string[]> {
  const times = (await db.stagedWords.orderBy('createdAt').keys()) as number[]
  return [...new Set(times.map(dateKey))].reverse()
}

/** The books that words were saved from, those with most words first. */
export async function getStagedWordBooks(): Promise<
  { bookId: number; bookTitle: string; count: number }[]
> {
  const books = await db.transaction('r', db.stagedWords, async () => {
    const bookIds = (await db.stagedWords.orderBy('bookId').uniqueKeys()) as number[]
    return Promise.all(
      bookIds.map(async (bookId) => {
        const words = () => db.stagedWords.where('bookId').equals(bookId)
        const [first, count] = await Promise.all([words().first(), words().count()])
        return { bookId, count, first: first! }
      }),
    )
  })
  books.sort((a, b) => b.count - a.count || a.first.id - b.first.id)
  return books.map(({ bookId, count, first }) => ({ bookId, bookTitle: first.bookTitle, count }))
}

function findStagedWords(
  filter: StagedWordFilter,
  offset: number,
  limit: number,
  signal?: AbortSignal,
): Promise<{ rows: StagedWord[]; total: number }> {
  const query = normalizeSentence(filter.query)
  return db.transaction('r', db.stagedWords, async () => {
    const ids = await idsOfFilter(filter)
    if (!query) return { rows: await wordsOf(ids.slice(offset, offset + limit)), total: ids.length }
    const search = startStagedWordSearch(query)
    await forEachWord(ids, (word) => {
      signal?.throwIfAborted()
      search.examine(word)
    })
    const found = search.results()
    return { rows: found.slice(offset, offset + limit), total: found.length }
  })
}

/**
 * The words that pass a filter's fields, newest first. Only index keys are read for it, since the
 * records carry whole paragraphs of their books.
 */
async function idsOfFilter(filter: StagedWordFilter): Promise<number[]> {
  const { focusIds, bookId, cardStatus } = filter
  if (focusIds?.length) {
    const focused = new Set(focusIds)
    const all = await db.stagedWords.orderBy('createdAt').primaryKeys()
    return all.filter((id) => focused.has(id)).reverse()
  }
  const [saved, ofBook, carded] = await Promise.all([
    savedInTime(filter).primaryKeys(),
    bookId === null ? null : idSet(db.stagedWords.where('bookId').equals(bookId)),
    // A word without a card is not in this index.
    cardStatus === 'all' ? null : idSet(db.stagedWords.orderBy('cardId')),
  ])
  const wantsCard = cardStatus === 'cardified'
  return saved
    .filter((id) => (!ofBook || ofBook.has(id)) && (!carded || carded.has(id) === wantsCard))
    .reverse()
}

async function idSet(words: { primaryKeys(): PromiseLike<number[]> }): Promise<Set<number>> {
  return new Set(await words.primaryKeys())
}

function savedInTime({ exactDate, dateRange }: StagedWordFilter) {
  const saved = db.stagedWords.where('createdAt')
  if (exactDate) return saved.between(...dayRangeFromKey(exactDate))
  if (dateRange === 'all') return db.stagedWords.orderBy('createdAt')
  const now = Date.now()
  if (dateRange === 'today') return saved.aboveOrEqual(startOfDay(now))
  return saved.aboveOrEqual(now - (dateRange === '7d' ? 7 : 30) * DAY_MS)
}

async function wordsOf(ids: number[]): Promise<StagedWord[]> {
  return (await db.stagedWords.bulkGet(ids)).filter((word) => word !== undefined)
}

/** Reads in slices, so that going through years of words never blocks typing. */
async function forEachWord(ids: number[], visit: (word: StagedWord) => void): Promise<void> {
  const ascending = ids.toSorted((a, b) => a - b)
  for (let start = 0; start < ascending.length; start += WORDS_PER_READ) {
    const slice = ascending.slice(start, start + WORDS_PER_READ)
    const [first, last] = [slice[0]!, slice.at(-1)!]
    // One request for a stretch of ids is far cheaper than one for each.
    const isDense = last - first < 2 * slice.length
    const words = await (isDense
      ? db.stagedWords.where(':id').between(first, last, true, true).toArray()
      : wordsOf(slice))
    const wanted = new Set(slice)
    for (const word of words) if (wanted.has(word.id)) visit(word)
  }
}
