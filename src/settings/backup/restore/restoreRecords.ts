import type { Table } from 'dexie'
import {
  type ArticleJudgment,
  type DailyArticle,
  db,
  type NewRecord,
  normalizeSentence,
  type StagedWord,
  type WordNoteItem,
} from '../../../db/database'
import type { BackupState } from '../backupFormat'
import { addInChunks, type IdMap, replaceRows } from './restoreSteps'

/** A book's place and plan are replaced; its other records are added where they are missing. */
export async function restoreReading(state: BackupState, bookIds: IdMap): Promise<void> {
  await db.epubProgress.bulkPut(inBooks(state.epubProgress, bookIds))
  const plans = inBooks(state.bookReadingPlan, bookIds)
  // Reversed, so that of two plans for one book the first stays.
  await db.bookReadingPlan.bulkPut(
    plans.reverse().map((plan) => ({ ...plan, lastNotifiedDay: plan.lastNotifiedDay ?? 0 })),
  )

  const merge = <Row extends { bookId: number }, Key, NewRow>(
    table: Table<Row, Key, NewRow>,
    rows: Row[],
    ...keyFields: (keyof Row)[]
  ) => addMissing(table, inBooks(rows, bookIds), ['bookId', ...keyFields])
  await merge(db.epubHighlights, state.epubHighlights, 'cfiRange', 'text')
  await merge(db.epubBookmarks, state.epubBookmarks, 'cfi')
  await merge(db.wordLookups, state.wordLookups, 'word')
  await merge(db.bookAnalysis, state.bookAnalysis)
  await merge(db.readingExposure, state.readingExposure, 'sectionHref')
  await merge(db.readingExposureUnits, state.readingExposureUnits, 'unitKey')
  await merge(db.readingSessions, state.readingSessions, 'dateKey')
  await merge(db.readingHourly, state.readingHourly, 'dateKey', 'hour')
}

/** Staged words with their notes and links. */
export async function restoreWords(
  state: BackupState,
  bookIds: IdMap,
  cardIds: IdMap,
): Promise<void> {
  const wordIds = await restoreStagedWords(inBooks(state.stagedWords, bookIds), cardIds)
  const ofRestoredWords = <Row extends { stagedWordId: number }>(rows: Row[]) =>
    translateField(rows, 'stagedWordId', wordIds)

  const newestFirst = (a: WordNoteItem, b: WordNoteItem) => b.updatedAt - a.updatedAt
  const notes = ofRestoredWords(state.wordNoteItems).sort(newestFirst)
  await addMissing(db.wordNoteItems, notes, ['stagedWordId'])

  const links = ofRestoredWords(state.wordLinkItems).map((link) => ({
    ...link,
    toId: translateId(link.toId, wordIds) ?? null,
  }))
  await addMissing(db.wordLinkItems, links, ['stagedWordId', 'linkedWord', 'type', 'toId'])
  await addMissing(db.wordPairNotes, state.wordPairNotes, ['wordA', 'wordB', 'type'])
}

export async function restoreVocabulary(state: BackupState): Promise<void> {
  await addMissing(db.vocabSpotChecks, state.vocabSpotChecks, ['roundId', 'lemma', 'checkedAt'])
  // The log keeps a running total, so two of them cannot be merged.
  if (state.vocabChangeLog.length > 0) {
    await replaceRows(db.vocabChangeLog, state.vocabChangeLog.map(withoutId))
  }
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
  await addMissing(db.articles, articles, ['dateKey'])

  const judgments = state.articleJudgments.map(({ cardId: oldCardId, ...judgment }) => {
    const cardId = translateId(oldCardId, cardIds)
    return cardId === undefined ? { ...judgment, noCard: 1 as const } : { ...judgment, cardId }
  })
  const keyOf = ({ dateKey, lemma }: ArticleJudgment) => `${dateKey}::${lemma}`
  const stored = new Set((await db.articleJudgments.toArray()).map(keyOf))
  const missing = judgments.filter((judgment) => !stored.has(keyOf(judgment)))
  await addInChunks(db.articleJudgments, missing.map(withoutId))
}

/** Resolves with each word's id here; words that count as the same one share it. */
async function restoreStagedWords(words: StagedWord[], cardIds: IdMap): Promise<IdMap> {
  const stored = await db.stagedWords.toArray()
  const idsByKey = new Map(stored.reverse().map((word) => [stagedWordKey(word), word.id]))
  const missing = new Map<string, NewRecord<StagedWord>>()
  for (const word of words) {
    const key = stagedWordKey(word)
    if (idsByKey.has(key) || missing.has(key)) continue
    const { id: _, cardId: oldCardId, ...fields } = word
    const cardId = translateId(oldCardId, cardIds)
    missing.set(key, { ...fields, ...(cardId !== undefined && { cardId }) })
  }
  const addedIds = await addInChunks(db.stagedWords, [...missing.values()])
  for (const [at, key] of [...missing.keys()].entries()) idsByKey.set(key, addedIds[at]!)
  return new Map(words.map((word) => [word.id, idsByKey.get(stagedWordKey(word))!]))
}

function stagedWordKey({
  word,
  bookId,
  cfi,
  exampleSentence,
  contextSentence,
}: StagedWord): string {
  const sentence = normalizeSentence(exampleSentence ?? contextSentence)
  return `${word}::${bookId}::${sentence || `cfi:${cfi ?? ''}`}`
}

/** Adds, under new ids, the rows that equal no stored and no earlier row in the key fields. */
async function addMissing<Row extends object, Key, NewRow>(
  table: Table<Row, Key, NewRow>,
  rows: NoInfer<Row>[],
  keyFields: (keyof Row)[],
): Promise<void> {
  const keyOf = (row: Row) => JSON.stringify(keyFields.map((field) => row[field]))
  const seen = new Set((await table.toArray()).map(keyOf))
  const missing = rows.filter((row) => {
    const key = keyOf(row)
    return !seen.has(key) && seen.add(key)
  })
  await addInChunks(table, missing.map(withoutId) as NewRow[])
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

function withoutId<Row extends object>(row: Row): Omit<Row, 'id'> {
  const { id: _, ...fields } = row as Row & { id?: number }
  return fields
}
