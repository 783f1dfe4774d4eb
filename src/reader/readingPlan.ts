import { getBook, writeForBook } from '../db/books/books'
import { getEpubProgress } from '../db/books/progress'
import { type Book, type BookReadingPlan, db } from '../db/schema'
import { bookDataToArrayBuffer } from '../db/storedBytes'
import { createEmitter } from '../utils/store'
import { analyseBook } from '../vocab/bookAnalysis'
import {
  averageWordsPerDay,
  type BookPosition,
  computeBoundaries,
  computeCumulativeWords,
  dayWordCount,
  deriveReadingPlanStats,
  globalWordAt,
  isValidTargetDays,
  rescaleWord,
  type SectionPosition,
  spineIndexFromCfi,
  type WordCounts,
  wordAtPosition,
} from './readingPlanDays'
import { sectionOfSpineIndex } from './storedSpine'

export const READING_PLAN_ALGO_VERSION = 2

/** No page holds more, so a place that is further away has been jumped to. */
const MAX_PAGE_WORDS = 500

/** The words of a book by section. */
interface SectionWordCounts {
  sectionWords: number[]
  totalWords: number
  computedAt: number
}

/** Told when the reader has passed the end of a plan's day. */
export interface ReadingPlanCompletion {
  bookId: number
  completedDays: number
  actualDays: number
  /** The words of the day that was just completed. */
  dayWords: number
}

type ApplyPlanResult =
  { ok: true; plan: BookReadingPlan } | { ok: false; reason: 'invalid' | 'empty' | 'error' }

/** The failure of a book without any body text. */
const EMPTY = 'empty'

const renewed = new Set<number>()
const runningCounts = new Map<number, Promise<SectionWordCounts>>()
const completions = createEmitter<[ReadingPlanCompletion]>((error) => {
  console.error('[bookReadingPlanCrud] completion listener failed:', error)
})

export function getReadingPlan(bookId: number): Promise<BookReadingPlan | undefined> {
  return db.bookReadingPlan.get(bookId)
}

/** The counting of a book's words while it runs. */
export function getReadingPlanTask(bookId: number): Promise<SectionWordCounts> | null {
  return runningCounts.get(bookId) ?? null
}

/** Divides a book into days; a plan made before keeps how far it was read. Never fails. */
export async function applyReadingPlan(
  book: Book,
  targetDays: number,
  position?: BookPosition | null,
): Promise<ApplyPlanResult> {
  if (!book.id || !isValidTargetDays(targetDays)) return { ok: false, reason: 'invalid' }
  try {
    const { sectionWords, totalWords, computedAt } = await ensureSectionWords(book)
    if (totalWords <= 0) return { ok: false, reason: EMPTY }
    const counts = {
      totalWords,
      sectionWords,
      cumulativeWords: computeCumulativeWords(sectionWords),
    }
    const place = position && (await findSection(book, position))
    const plan = await writeForBook(book.id, [db.bookReadingPlan], async () => {
      // Read only now, since the user may have read on while the words were counted.
      const earlier = await getReadingPlan(book.id)
      const made = {
        bookId: book.id,
        targetDays,
        ...counts,
        boundaries: computeBoundaries(totalWords, targetDays),
        ...(earlier ? keepProgress(earlier, counts, place) : startAt(counts, place)),
        algoVersion: READING_PLAN_ALGO_VERSION,
        sourceSize: book.size,
        sourceAddedAt: book.addedAt,
        computedAt,
        updatedAt: Date.now(),
      }
      // Days that are done already are not announced.
      const lastNotifiedDay = deriveReadingPlanStats(made).completedDays
      await db.bookReadingPlan.put({ ...made, lastNotifiedDay })
      return { ...made, lastNotifiedDay }
    })
    return { ok: true, plan }
  } catch (error) {
    if (error instanceof Error && error.message === EMPTY) return { ok: false, reason: EMPTY }
    console.error('[bookReadingPlanCrud] apply failed:', error)
    return { ok: false, reason: 'error' }
  }
}

/**
 * Moves a plan to the user's position and announces a day that is done. `jumped` tells that the
 * position was not reached by turning pages. Never fails.
 */
export async function recordReadingPlanPosition(
  bookId: number,
  sectionIndex: number | null | undefined,
  fraction: number | null | undefined,
  jumped = false,
): Promise<void> {
  if (!Number.isInteger(bookId)) return
  try {
    const stored = await getReadingPlan(bookId)
    // Its counts may even lack the section that is being read.
    if (stored && stored.algoVersion !== READING_PLAN_ALGO_VERSION) {
      renewPlan(stored).catch((error) => {
        console.error('[bookReadingPlanCrud] recount failed:', error)
      })
    }
    const plan = await movePlan(bookId, sectionIndex, fraction, jumped)
    if (!plan) return
    const { completedDays, actualDays } = deriveReadingPlanStats(plan)
    if (completedDays <= plan.lastNotifiedDay) return
    const dayWords = dayWordCount(plan, completedDays)
    completions.emit({ bookId, completedDays, actualDays, dayWords })
  } catch (error) {
    console.error('[bookReadingPlanCrud] position update failed:', error)
  }
}

/** Notes that the user was told of a completed day; until then it is announced again. */
export async function markReadingPlanNotified(bookId: number, day: number): Promise<void> {
  if (!Number.isInteger(bookId) || !Number.isInteger(day) || day <= 0) return
  try {
    await db.transaction('rw', db.bookReadingPlan, async () => {
      const plan = await getReadingPlan(bookId)
      if (!plan || plan.lastNotifiedDay >= day) return
      await db.bookReadingPlan.update(bookId, { lastNotifiedDay: day, updatedAt: Date.now() })
    })
  } catch (error) {
    console.error('[bookReadingPlanCrud] mark notified failed:', error)
  }
}

export function subscribeReadingPlanCompletion(
  listener: (completion: ReadingPlanCompletion) => void,
): () => void {
  return completions.subscribe(listener)
}

/** Gives the plan as it is now, or nothing when the position did not change it. */
function movePlan(
  bookId: number,
  sectionIndex: number | null | undefined,
  fraction: number | null | undefined,
  jumped: boolean,
): Promise<BookReadingPlan | undefined> {
  return db.transaction('rw', db.bookReadingPlan, async () => {
    const plan = await getReadingPlan(bookId)
    const lastWord = plan && globalWordAt(plan, sectionIndex, fraction)
    if (!plan || lastWord == null) return undefined
    const moved = { lastWord, ...reachedBy(plan, lastWord, jumped) }
    if (lastWord === plan.lastWord && moved.furthestWord === plan.furthestWord) return undefined
    const changes = { ...moved, updatedAt: Date.now() }
    await db.bookReadingPlan.update(bookId, changes)
    return { ...plan, ...changes }
  })
}

/** A look at the notes is no reading; what follows a jump counts once it makes a day's portion. */
function reachedBy(
  plan: BookReadingPlan,
  word: number,
  jumped: boolean,
): Pick<BookReadingPlan, 'furthestWord' | 'jumpedTo'> {
  const { furthestWord, lastWord } = plan
  let { jumpedTo } = plan
  if (jumped && Math.abs(word - lastWord) > MAX_PAGE_WORDS) jumpedTo = word
  const isReadOn =
    jumpedTo === undefined ||
    jumpedTo <= furthestWord + MAX_PAGE_WORDS ||
    word - jumpedTo >= averageWordsPerDay(plan)
  if (word > furthestWord && !isReadOn) return { furthestWord, jumpedTo }
  return { furthestWord: Math.max(furthestWord, word), jumpedTo: undefined }
}

async function findSection(
  { id, data }: Book,
  { cfi, ...place }: BookPosition,
): Promise<SectionPosition> {
  const index = spineIndexFromCfi(cfi)
  return { ...place, section: index && (await sectionOfSpineIndex(id, data, index)) }
}

function startAt(counts: WordCounts, place: SectionPosition | null | undefined) {
  const word = (place && wordAtPosition(counts, place)) ?? 0
  return { lastWord: word, furthestWord: word }
}

/** The progress of an earlier plan in a new count of the book's words. */
function keepProgress(
  earlier: BookReadingPlan,
  counts: WordCounts,
  place: SectionPosition | null | undefined,
): Pick<BookReadingPlan, 'lastWord' | 'furthestWord' | 'jumpedTo'> {
  const { lastWord, furthestWord, jumpedTo } = earlier
  const section = place?.section ?? -1
  // The earlier count can have left out the very section in which the user reads.
  const isNewlyCounted = earlier.sectionWords[section] === 0 && counts.sectionWords[section]! > 0
  if (isNewlyCounted && lastWord === furthestWord) return startAt(counts, place)
  const rescale = (word: number) => rescaleWord(word, earlier, counts)
  return {
    lastWord: rescale(lastWord),
    furthestWord: rescale(furthestWord),
    ...(jumpedTo !== undefined && { jumpedTo: rescale(jumpedTo) }),
  }
}

/** Counts a plan of earlier rules anew; once a visit, since a book that fails would fail again. */
async function renewPlan({ bookId, targetDays }: BookReadingPlan): Promise<void> {
  if (renewed.has(bookId)) return
  renewed.add(bookId)
  const [book, position] = await Promise.all([getBook(bookId), getEpubProgress(bookId)])
  if (book) await applyReadingPlan(book, targetDays, position)
}

/** Reading a whole book takes long, so any earlier count that still holds goes first. */
async function ensureSectionWords(book: Book): Promise<SectionWordCounts> {
  const { ANALYZER_VERSION } = await import('../vocab/bookTextExtractor')
  const [plan, analysis] = await Promise.all([
    getReadingPlan(book.id),
    db.bookAnalysis.get(book.id),
  ])
  if (plan && isCurrent(plan, book)) {
    const { sectionWords, totalWords, computedAt } = plan
    return { sectionWords, totalWords, computedAt }
  }
  if (analysis?.sectionWords && analysis.analyzerVersion === ANALYZER_VERSION) {
    const { sectionWords, totalTokens, analyzedAt } = analysis
    const totalWords = sumOf(sectionWords)
    if (totalWords > 0 && totalWords === totalTokens) {
      return { sectionWords, totalWords, computedAt: analyzedAt }
    }
  }
  const running = runningCounts.get(book.id)
  if (running) return running
  const counting = countSectionWords(book).finally(() => runningCounts.delete(book.id))
  runningCounts.set(book.id, counting)
  return counting
}

async function countSectionWords({ id, data }: Book): Promise<SectionWordCounts> {
  const analysis = await analyseBook(id, await bookDataToArrayBuffer(data), 'epub')
  const { sectionWords = [], totalTokens, analyzedAt } = analysis
  if (!sectionWords.length || totalTokens <= 0) throw new Error(EMPTY)
  return { sectionWords, totalWords: totalTokens, computedAt: analyzedAt }
}

function isCurrent(plan: BookReadingPlan, book: Book): boolean {
  const { sectionWords, totalWords, algoVersion, sourceSize, sourceAddedAt } = plan
  return (
    algoVersion === READING_PLAN_ALGO_VERSION &&
    sourceSize === book.size &&
    sourceAddedAt === book.addedAt &&
    totalWords > 0 &&
    sumOf(sectionWords) === totalWords
  )
}

function sumOf(words: number[]): number {
  return words.reduce((sum, count) => sum + (count || 0), 0)
}
