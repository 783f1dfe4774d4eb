import type { BookReadingPlan, EpubProgress } from '../db/schema'
import { clamp } from '../utils/clamp'
import { cfiSpineIndex } from './cfi'

export const PLAN_MIN_DAYS = 1
export const PLAN_MAX_DAYS = 365

/** A book's words by section, as a plan counts them. */
export type WordCounts = Pick<BookReadingPlan, 'cumulativeWords' | 'sectionWords' | 'totalWords'>

/** A saved place; pages know no fraction of their section. */
export type BookPosition = Pick<EpubProgress, 'cfi' | 'fraction'> &
  Partial<Pick<EpubProgress, 'percentage'>>

/** A saved place in the section that a plan counts. */
export type SectionPosition = Omit<BookPosition, 'cfi'> & { section: number | null }

interface ReadingPlanStats {
  actualDays: number
  /** The day of the last position, which can lie before what was read already. */
  currentDay: number
  completedDays: number
  nextUnreadDay: number | null
  readPercent: number
}

export function isValidTargetDays(days: number): boolean {
  return Number.isInteger(days) && days >= PLAN_MIN_DAYS && days <= PLAN_MAX_DAYS
}

/** A day holds at least one word. */
function actualDaysOf(totalWords: number, targetDays: number): number {
  return Math.max(0, Math.min(totalWords, targetDays))
}

/** The word offsets at which the days end, from 0 to the last word; the first days take the rest. */
export function computeBoundaries(totalWords: number, targetDays: number): number[] {
  const days = actualDaysOf(totalWords, targetDays)
  const boundaries = [0]
  for (let day = 1; day <= days; day++) {
    const words = Math.floor(totalWords / days) + (day <= totalWords % days ? 1 : 0)
    boundaries.push(boundaries[day - 1]! + words)
  }
  return boundaries
}

/** How many words stand before each section, and in the whole book at the end. */
export function computeCumulativeWords(sectionWords: (number | undefined)[]): number[] {
  const sums = [0]
  for (const words of sectionWords) sums.push(sums.at(-1)! + Math.max(0, words ?? 0))
  return sums
}

/** The day that a word offset lies in, counted from 1; 0 without any words. */
export function currentDayAt(word: number, boundaries: number[], totalWords: number): number {
  const days = boundaries.length - 1
  if (days <= 0 || totalWords <= 0) return 0
  return Math.min(days, completedDaysAt(word, boundaries, totalWords) + 1)
}

export function dayWordCount({ boundaries }: BookReadingPlan, day: number): number {
  return day >= 1 && day < boundaries.length ? boundaries[day]! - boundaries[day - 1]! : 0
}

export function averageWordsPerDay({ boundaries, totalWords }: BookReadingPlan): number {
  const days = boundaries.length - 1
  return days > 0 ? Math.round(totalWords / days) : 0
}

/** As `cfiSpineIndex`, but only for a position that can be one. */
export function spineIndexFromCfi(cfi: string | null | undefined): number | null {
  const index = cfiSpineIndex(cfi?.trim() ?? '')
  return index !== null && Number.isInteger(index) && index >= 0 ? index : null
}

/** The word offset of a place in a section; null for a section that the plan does not know. */
export function globalWordAt(
  plan: WordCounts,
  sectionIndex: number | null | undefined,
  fraction: number | null | undefined,
): number | null {
  const words = plan.sectionWords[sectionIndex ?? -1]
  if (words === undefined) return null
  const share = Number.isFinite(fraction) ? clamp(fraction!, 0, 1) : 0
  return clampWord(plan.cumulativeWords[sectionIndex!]! + share * words, plan.totalWords)
}

/** The word offset of a saved place; null for a section that the counts do not know. */
export function wordAtPosition(counts: WordCounts, position: SectionPosition): number | null {
  const { section, fraction, percentage } = position
  const start = globalWordAt(counts, section, fraction)
  if (start === null || fraction != null || !percentage) return start
  const end = globalWordAt(counts, section, 1)!
  return clampWord(clamp(percentage * counts.totalWords, start, end), counts.totalWords)
}

/** The offset of the same place when a book's words are counted by other rules. */
export function rescaleWord(word: number, from: WordCounts, to: WordCounts): number {
  if (word >= from.totalWords) return to.totalWords
  const section = from.cumulativeWords.findIndex((end) => end >= word) - 1
  if (section < 0) return 0
  const share = (word - from.cumulativeWords[section]!) / from.sectionWords[section]!
  return (
    globalWordAt(to, section, share) ??
    clampWord((word / from.totalWords) * to.totalWords, to.totalWords)
  )
}

export function deriveReadingPlanStats(
  plan: Pick<BookReadingPlan, 'boundaries' | 'totalWords' | 'lastWord' | 'furthestWord'>,
): ReadingPlanStats {
  const { boundaries, totalWords } = plan
  const actualDays = Math.max(0, boundaries.length - 1)
  if (!actualDays || totalWords <= 0) {
    return { actualDays, currentDay: 0, completedDays: 0, nextUnreadDay: null, readPercent: 0 }
  }
  const furthest = clampWord(plan.furthestWord, totalWords)
  const completedDays = completedDaysAt(furthest, boundaries, totalWords)
  return {
    actualDays,
    currentDay: currentDayAt(clampWord(plan.lastWord, totalWords), boundaries, totalWords),
    completedDays,
    nextUnreadDay: completedDays < actualDays ? completedDays + 1 : null,
    readPercent: Math.floor((furthest / totalWords) * 100),
  }
}

/** A whole word offset inside the book; 0 for what is no number. */
export function clampWord(word: number, totalWords: number): number {
  return Number.isFinite(word) ? clamp(Math.round(word), 0, totalWords) : 0
}

/** A day counts as done when its very last word was reached. */
function completedDaysAt(word: number, boundaries: number[], totalWords: number): number {
  if (word <= 0) return 0
  if (word >= totalWords) return boundaries.length - 1
  return boundaries.findLastIndex((end) => end <= word)
}
