import { type BookAnalysis, db } from '../db/schema'
import { DAY_MS } from '../utils/days'
import { baseBookAnalysis } from '../vocab/book/baseBookAnalysis'
import type { CocaFrequencyTable } from '../vocab/cocaFrequency'

/** What daily articles are about, one after the other. */
export const ARTICLE_TOPICS = [
  { key: 'workplace', title: '职场沟通' },
  { key: 'family', title: '家庭生活' },
  { key: 'city', title: '城市观察' },
  { key: 'travel', title: '旅行途中' },
  { key: 'health', title: '健康与身体' },
  { key: 'study', title: '学习与考试' },
  { key: 'nature', title: '自然与季节' },
  { key: 'tech', title: '科技与工具' },
  { key: 'food', title: '饮食与做饭' },
  { key: 'hobby', title: '运动与爱好' },
  { key: 'emotion', title: '情绪与关系' },
  { key: 'money', title: '金钱与消费' },
] as const

/** A book that an article may be about. */
export interface SuitableBook {
  bookId: number
  bookTitle: string
}

const HIGHEST_MEDIAN_RANK = 8000
const HIGHEST_ADVANCED_PCT = 40

/** Whole days from the first of January 1970; 0 for a text that names no day. */
export function dayIndexOfDateKey(dateKey: string): number {
  const time = /^\d{4}-\d{2}-\d{2}$/.test(dateKey) ? Date.parse(`${dateKey}T00:00:00Z`) : Number.NaN
  const isDay = !Number.isNaN(time) && new Date(time).toISOString().startsWith(dateKey)
  return isDay ? Math.floor(time / DAY_MS) : 0
}

/** The user's analysed books that are easy enough, oldest first. */
export async function listSuitableBooks(table: CocaFrequencyTable): Promise<SuitableBook[]> {
  const books: SuitableBook[] = []
  // One at a time: older records hold the whole file in memory.
  await db.books.each(({ id, title, deletedAt }) => {
    if (!deletedAt) books.push({ bookId: id, bookTitle: title })
  })
  const analyses = await db.bookAnalysis.bulkGet(books.map(({ bookId }) => bookId))
  return books.filter((_, i) => {
    const analysis = analyses[i]
    return analysis && !isTooHardForArticle(analysis, table)
  })
}

export function isTooHardForArticle(analysis: BookAnalysis, table: CocaFrequencyTable): boolean {
  const { medianRank, advancedTokenPct } = baseBookAnalysis(analysis, table).vocabDifficulty
  return medianRank > HIGHEST_MEDIAN_RANK || advancedTokenPct > HIGHEST_ADVANCED_PCT
}
