import { type BookAnalysis, db } from '../db/schema'

/** Stores a book's analysis in place of an earlier one. */
export async function saveBookAnalysis(analysis: BookAnalysis): Promise<void> {
  const { bookId } = analysis
  await db.bookAnalysis.put(analysis)
  if (!(await db.bookAnalysis.get(bookId))) {
    console.error(`[bookAnalysisCache] Analysis of book ${bookId} was saved but cannot be read`)
  }
}
