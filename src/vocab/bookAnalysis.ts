import { writeForBook } from '../db/books/books'
import { type BookAnalysis, db } from '../db/schema'
import { singleFlight } from '../utils/async'
import type { BookLemmaProfile } from './bookTextExtractor'

/** Counts a book's words and stores the result; false when that failed. */
export async function triggerBookAnalysis(
  bookId: number,
  bytes: ArrayBuffer,
  format = 'epub',
): Promise<boolean> {
  try {
    await analyseBook(bookId, bytes, format)
    return true
  } catch (error) {
    console.error(`[triggerBookAnalysis] Failed for book ${bookId}:`, error)
    return false
  }
}

/** Counts a book's words and stores the result. Callers that arrive meanwhile share it. */
export const analyseBook = singleFlight(
  async (bookId: number, bytes: ArrayBuffer, format: string): Promise<BookAnalysis> => {
    const { extractBookLemmaFreq } = await import('./bookTextExtractor')
    const analysis = analysisOf(bookId, await extractBookLemmaFreq(bytes, format))
    await saveBookAnalysis(analysis)
    return analysis
  },
  (bookId) => bookId,
)

export function analysisOf(bookId: number, profile: BookLemmaProfile): BookAnalysis {
  const { totalTokens, lemmaFreq, sectionCount, analyzerVersion, sectionWords } = profile
  return {
    bookId,
    totalTokens,
    uniqueLemmaCount: Object.keys(lemmaFreq).length,
    lemmaFreq,
    sectionCount,
    analyzedAt: Date.now(),
    analyzerVersion,
    ...(sectionWords.length > 0 && { sectionWords }),
  }
}

/** Stores a book's analysis in place of an earlier one; fails for a book that is gone. */
export async function saveBookAnalysis(analysis: BookAnalysis): Promise<void> {
  const { bookId } = analysis
  await writeForBook(bookId, [db.bookAnalysis], () => db.bookAnalysis.put(analysis))
  if (!(await db.bookAnalysis.get(bookId))) {
    console.error(`[bookAnalysisCache] Analysis of book ${bookId} was saved but cannot be read`)
  }
}
