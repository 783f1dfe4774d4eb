import type { Table } from 'dexie'
import { expireReadPageCopy } from '../../../db/copy/copyDatabase'
import {
  type DailyArticle,
  db,
  dropDeletedReading,
  isSentenceAlone,
  type NewRecord,
  normalizeSentence,
  normalizeWord,
  type ReadingHourly,
  readingMsByDay,
  type StagedWord,
} from '../../../db/database'
import { getStagedWordTexts } from '../../../db/words/stagedWords'
import type { BackupState } from '../backupFormat'
import type { CardIndex } from './restoreCards'
import { restoreChangeLog } from './restoreChangeLog'
import {
  addInChunks,
  type IdMap,
  withoutFutureTimes,
  withoutId,
  writeInChunks,
} from './restoreSteps'

/** Of two records about the same thing, the one that was written later or counts more stays. */
export async function restoreReading(state: BackupState, bookIds: IdMap): Promise<void> {
  const merge = <Row extends { bookId: number }, Key, NewRow>(
    table: Table<Row, Key, NewRow>,
    rows: Row[],
    keyFields: (keyof Row)[] = [],
    newest?: keyof Row,
  ) => mergeRows(table, inBooks(rows, bookIds), ['bookId', ...keyFields], newest)
  await merge(db.epubProgress, state.epubProgress, [], 'updatedAt')
  const plans = state.bookReadingPlan.map((plan) => ({
    ...plan,
    lastNotifiedDay: plan.lastNotifiedDay ?? 0,
  }))
  await merge(db.bookReadingPlan, plans, [], 'updatedAt')
  const [highlights, bookmarks] = await Promise.all([
    withoutKnownMarks(db.epubHighlights, state.epubHighlights, bookIds),
    withoutKnownMarks(db.epubBookmarks, state.epubBookmarks, bookIds),
  ])
  await merge(db.epubHighlights, highlights, ['cfiRange', 'text'])
  await merge(db.epubBookmarks, bookmarks, ['cfi'])
  await merge(db.wordLookups, state.wordLookups, ['word'], 'count')
  await merge(db.bookAnalysis, state.bookAnalysis, [], 'analyzerVersion')
  await merge(db.readingExposure, state.readingExposure, ['sectionHref'], 'recordedAt')
  await expireReadPageCopy()
  await merge(db.readingExposureUnits, state.readingExposureUnits, ['unitKey'], 'visibleAt')
  await merge(db.readingHourly, state.readingHourly, ['dateKey', 'hour'], 'totalMs')
  const added = await merge(db.readingSessions, state.readingSessions, ['dateKey'], 'totalMs')
  await dropDeletedReading(readingMsByDay(added))
  await addUpReadingHours()
}

/**
 * A mark keeps the time at which it was made. One that comes back from a text that is cut otherwise may
 * miss its own place by some letters.
 */
async function withoutKnownMarks<Row extends { bookId: number; createdAt: number }, Key, NewRow>(
  table: Table<Row, Key, NewRow>,
  rows: NoInfer<Row>[],
  bookIds: IdMap,
): Promise<Row[]> {
  const stored = new Set((await table.toArray()).map((mark) => `${mark.bookId} ${mark.createdAt}`))
  const isKnown = (mark: Row) => stored.has(`${bookIds.get(mark.bookId)} ${mark.createdAt}`)
  return rows.filter((mark) => !mark.createdAt || !isKnown(mark))
}

/** A day on which both devices were read on, at other hours, is as long as all its hours. */
async function addUpReadingHours(): Promise<void> {
  const keyOf = ({ bookId, dateKey }: Pick<ReadingHourly, 'bookId' | 'dateKey'>) =>
    `${bookId} ${dateKey}`
  const sums = new Map<string, number>()
  for (const hour of await db.readingHourly.toArray()) {
    sums.set(keyOf(hour), (sums.get(keyOf(hour)) ?? 0) + hour.totalMs)
  }
  const days = await db.readingSessions.toArray()
  const longer = days.flatMap((day) => {
    const totalMs = sums.get(keyOf(day)) ?? 0
    return totalMs > day.totalMs ? { ...day, totalMs } : []
  })
  await db.readingSessions.bulkPut(longer)
}

/** Staged words with their notes and links. */
export async function restoreWords(
  state: BackupState,
  bookIds: IdMap,
  cards: CardIndex,
): Promise<void> {
  const wordIds = await restoreStagedWords(inBooks(state.stagedWords, bookIds), cards)
  const ofRestoredWords = <Row extends { stagedWordId: number }>(rows: Row[]) =>
    translateField(rows, 'stagedWordId', wordIds)

  const notes = ofRestoredWords(state.wordNoteItems)
  await mergeRows(db.wordNoteItems, notes, ['stagedWordId'], 'updatedAt')

  const links = ofRestoredWords(state.wordLinkItems).map((link) => ({
    ...link,
    toId: translateId(link.toId, wordIds) ?? null,
  }))
  await mergeRows(db.wordLinkItems, links, ['stagedWordId', 'linkedWord', 'type', 'toId'])
  await dropRepeatedLinks()
  await mergeRows(db.wordPairNotes, state.wordPairNotes, ['wordA', 'wordB', 'type'], 'updatedAt')
}

/**
 * Where one device deleted a word, the words linked to it keep plain links. They say the same as the
 * other device's links to the word itself.
 */
async function dropRepeatedLinks(): Promise<void> {
  const links = await db.wordLinkItems.toArray()
  const plain = links.filter(({ toId }) => toId == null)
  if (plain.length === 0) return
  const ends = links.flatMap(({ stagedWordId, toId, type }) =>
    toId == null
      ? []
      : [
          { wordId: stagedWordId, otherId: toId, type },
          { wordId: toId, otherId: stagedWordId, type },
        ],
  )
  const texts = await getStagedWordTexts(ends.map(({ otherId }) => otherId))
  const keyOf = (wordId: number, linkedWord: string, type: string) =>
    JSON.stringify([wordId, normalizeWord(linkedWord), type])
  const joined = new Set(
    ends.map(({ wordId, otherId, type }) => keyOf(wordId, texts.get(otherId) ?? '', type)),
  )
  const repeated = plain.filter(({ stagedWordId, linkedWord, type }) =>
    joined.has(keyOf(stagedWordId, linkedWord, type)),
  )
  await db.wordLinkItems.bulkDelete(repeated.map(({ id }) => id))
}

export async function restoreVocabulary(state: BackupState): Promise<void> {
  await mergeRows(db.vocabSpotChecks, state.vocabSpotChecks, ['roundId', 'lemma', 'checkedAt'])
  await restoreChangeLog(state)
}

export async function restoreArticles(
  state: BackupState,
  bookIds: IdMap,
  cardIds: IdMap,
): Promise<void> {
  const books = await db.books.bulkGet([...bookIds.values()])
  const articleDays = new Map(books.map((book) => [book?.id, book?.articleDateKey]))
  const articles = state.articles.map(({ bookId: oldBookId, ...article }): DailyArticle => {
    const bookId = translateId(oldBookId, bookIds)
    const cards = Object.entries(article.cardMap ?? {}).flatMap(([word, oldId]) =>
      cardIds.has(oldId) ? [[word, cardIds.get(oldId)]] : [],
    )
    // Without its book, an article gets a new one when it is opened.
    const hasItsBook = articleDays.get(bookId) === article.dateKey
    return { ...article, cardMap: Object.fromEntries(cards), ...(hasItsBook && { bookId }) }
  })
  await mergeRows(db.articles, articles, ['dateKey'])

  const judgments = state.articleJudgments.map(({ cardId: oldCardId, ...judgment }) => {
    const cardId = translateId(oldCardId, cardIds)
    return cardId === undefined ? { ...judgment, noCard: 1 as const } : { ...judgment, cardId }
  })
  await mergeRows(db.articleJudgments, judgments, ['dateKey', 'lemma'], 'judgedAt')
}

/** Resolves with each word's id here; words that count as the same one share it. */
async function restoreStagedWords(
  words: StagedWord[],
  { byOldId: cardIds, addedIds: addedCards }: CardIndex,
): Promise<IdMap> {
  const matches = matchStagedWords(words, await db.stagedWords.toArray())
  const missing = new Map<string, NewRecord<StagedWord>>()
  const cardLinks: { key: number; changes: Pick<StagedWord, 'cardId'> }[] = []
  for (const word of words) {
    const key = stagedWordKey(word)
    const { id: _, cardId: oldCardId, ...fields } = word
    const cardId = translateId(oldCardId, cardIds)
    const stored = matches.get(word)
    if (!stored && !missing.has(key)) {
      missing.set(key, { ...fields, ...(cardId !== undefined && { cardId }) })
    }
    // A card that came back must not be made a second time.
    if (stored && stored.cardId == null && addedCards.has(cardId)) {
      cardLinks.push({ key: stored.id, changes: { cardId } })
    }
  }
  await db.stagedWords.bulkUpdate(cardLinks)
  const addedIds = await addInChunks(db.stagedWords, [...missing.values()])
  const idsByKey = new Map([...missing.keys()].map((key, at) => [key, addedIds[at]!]))
  return new Map(
    words.map((word) => [word.id, matches.get(word)?.id ?? idsByKey.get(stagedWordKey(word))!]),
  )
}

/** Finds each word of the backup among the stored ones: its own copy, or the same word saved here too. */
function matchStagedWords(words: StagedWord[], stored: StagedWord[]): Map<StagedWord, StagedWord> {
  const copyKey = (word: StagedWord) => `${word.createdAt}::${placeKey(word)}`
  const copies = new Map(stored.map((word) => [copyKey(word), word]))
  const matches = new Map<StagedWord, StagedWord>()
  for (const word of words) {
    const copy = copies.get(copyKey(word))
    if (copy) matches.set(word, copy)
  }
  const taken = new Set(matches.values())
  const byKey = new Map<string, StagedWord>()
  for (const word of stored.toReversed()) {
    if (!taken.has(word)) byKey.set(stagedWordKey(word), word)
  }
  for (const [word, copy] of matches) byKey.set(stagedWordKey(word), copy)
  for (const word of words) {
    const match = matches.get(word) ?? byKey.get(stagedWordKey(word))
    if (match) matches.set(word, match)
  }
  return matches
}

/**
 * A sentence that was saved by itself is stored under its first word, which may be saved too. It is
 * stored without marks in the book, but the user may have switched them on since.
 */
function stagedWordKey(word: StagedWord): string {
  const highlightInReader = word.highlightInReader == null ? undefined : false
  return `${isSentenceAlone({ ...word, highlightInReader })}::${placeKey(word)}`
}

function placeKey({ word, bookId, cfi, exampleSentence, contextSentence }: StagedWord): string {
  const sentence = normalizeSentence(exampleSentence ?? contextSentence)
  return `${normalizeWord(word)}::${bookId}::${sentence || `cfi:${cfi ?? ''}`}`
}

/**
 * Adds the rows that equal no stored one in the key fields, and resolves with them. Where there is one,
 * it stays, unless the backup's row is ahead of it in the field that tells which is newer.
 */
async function mergeRows<Row extends object, Key, NewRow>(
  table: Table<Row, Key, NewRow>,
  rows: NoInfer<Row>[],
  keyFields: (keyof Row)[],
  newest?: keyof Row,
): Promise<Row[]> {
  const keyOf = (row: Row) => JSON.stringify(keyFields.map((field) => row[field]))
  const stored = new Map((await table.toArray()).map((row) => [keyOf(row), row]))
  const changed = new Map<string, Row>()
  const now = Date.now()
  for (const [key, row] of newest ? stored : []) {
    if (Number(row[newest!]) > now) changed.set(key, withoutFutureTimes(row, now))
  }
  for (const row of rows) {
    const key = keyOf(row)
    const present = changed.get(key) ?? stored.get(key)
    const isNewer = newest && present && Number(row[newest] ?? 0) > Number(present[newest] ?? 0)
    if (!present || isNewer)
      changed.set(key, { ...withoutId(row), ...idOf(stored.get(key)) } as Row)
  }
  await writeInChunks([...changed.values()], (chunk) => table.bulkPut(chunk as unknown as NewRow[]))
  return [...changed].flatMap(([key, row]) => (stored.has(key) ? [] : [row]))
}

function idOf(row: object | undefined): { id?: unknown } {
  return row && 'id' in row ? { id: row.id } : {}
}

function inBooks<Row extends { bookId: number }>(rows: Row[], bookIds: IdMap): Row[] {
  return translateField(rows, 'bookId', bookIds)
}

/** Leaves out the rows that point to something that was not restored. */
function translateField<Field extends string, Row extends Record<Field, number>>(
  rows: Row[],
  field: Field,
  ids: IdMap,
): Row[] {
  return rows
    .filter((row) => ids.has(row[field]))
    .map((row) => ({ ...row, [field]: ids.get(row[field]) }))
}

function translateId(oldId: number | null | undefined, ids: IdMap): number | undefined {
  return oldId == null ? undefined : ids.get(oldId)
}
