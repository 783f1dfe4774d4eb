import { type BookAnalysis, db } from '../../db/schema'
import { baseBookAnalysis } from '../../vocab/book/baseBookAnalysis'
import type { CocaFrequencyTable } from '../../vocab/cocaFrequency'
import type { SuitableBook } from './articleTopics'

const HIGHEST_MEDIAN_RANK = 8000
const HIGHEST_ADVANCED_PCT = 40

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

function isTooHardForArticle(analysis: BookAnalysis, table: CocaFrequencyTable): boolean {
  const { medianRank, advancedTokenPct } = baseBookAnalysis(analysis, table).vocabDifficulty
  return medianRank > HIGHEST_MEDIAN_RANK || advancedTokenPct > HIGHEST_ADVANCED_PCT
}
