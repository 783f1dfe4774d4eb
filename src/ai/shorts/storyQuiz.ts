import type { DailyArticle } from '../../db/schema'
import { parseJsonRecord } from '../../utils/json'

const STORAGE_KEY = 'vesk_story_quiz_requests'
const REQUESTS_PER_DAY = 10
const DAYS_KEPT = 2
const LONGEST_SENTENCE = 600

type QuizWords = Pick<DailyArticle, 'words'> & Partial<Pick<DailyArticle, 'quiz'>>

export function wordsWithoutQuiz({ words, quiz = [] }: QuizWords): string[] {
  const asked = new Set(quiz.map(({ word }) => word))
  return words.filter((word) => !asked.has(word))
}

export function articleNeedsQuiz(article: QuizWords): boolean {
  return wordsWithoutQuiz(article).length > 0
}

/** Reads one of an article's maps, which are plain objects: "constructor" may be a target word. */
export function entryOfWord<Value>(map: Record<string, Value>, word: string): Value | undefined {
  return Object.hasOwn(map, word) ? map[word] : undefined
}

/** Counts a request for a day's quiz; false when the day has had its share. */
export function takeStoryQuizRequest(dateKey: string, limit = REQUESTS_PER_DAY): boolean {
  const counts = readCounts()
  const count = counts.get(dateKey) ?? 0
  if (count >= limit) return false
  counts.set(dateKey, count + 1)
  // The day itself always stays: it may be an old one on a clock that was set back.
  const newest = [...counts]
    .sort(([a], [b]) => Number(b === dateKey) - Number(a === dateKey) || (a < b ? 1 : -1))
    .slice(0, DAYS_KEPT)
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(Object.fromEntries(newest)))
  } catch {
    // An uncounted request does no harm; the server has a limit of its own.
  }
  return true
}

/** The sentence of the article that goes with a word's question; may be empty. */
export function sentenceForWord(
  { positions, body }: Pick<DailyArticle, 'positions' | 'body'>,
  word: string,
): string {
  const recorded = entryOfWord(positions, word) ?? []
  const sentences = recorded.map((sentence) => sentence.trim()).filter(Boolean)
  const fitting = sentences.find(({ length }) => length <= LONGEST_SENTENCE)
  return fitting ?? sentences[0]?.slice(0, LONGEST_SENTENCE) ?? firstSentenceOf(body)
}

function firstSentenceOf(text: string): string {
  const [sentence = text] = /^[^.!?]*[.!?]/.exec(text.trim()) ?? []
  return sentence.trim().slice(0, LONGEST_SENTENCE)
}

function readCounts(): Map<string, number> {
  let stored: string | null = null
  try {
    stored = localStorage.getItem(STORAGE_KEY)
  } catch {
    // Counts that cannot be read start anew.
  }
  const counts = Object.entries(parseJsonRecord(stored) ?? {})
  return new Map(
    counts.filter(
      (entry): entry is [string, number] => Number.isFinite(entry[1]) && Number(entry[1]) > 0,
    ),
  )
}
