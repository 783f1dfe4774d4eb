/*
 * Turns the word counts of a book file into the row that is stored for that book. Errors end in
 * the log and a false result, so callers need no catch.
 */
import type { BookLemmaProfile } from '../vocab/bookTextExtractor'
import type { BookAnalysis } from './schema'

/** Counts a book's words and stores the result; false when that failed. */
export async function triggerBookAnalysis(
  bookId: number,
  bytes: ArrayBuffer,
  format = 'epub',
): Promise<boolean> {
  try {
    // Loaded on demand, inside the try, so that a module that fails to load also counts as a
    // failed analysis.
    const [{ extractBookLemmaFreq }, { saveBookAnalysis }] = await Promise.all([
      import('../vocab/bookTextExtractor'),
      import('../vocab/bookAnalysisCache'),
    ])
    await saveBookAnalysis(analysisOf(bookId, await extractBookLemmaFreq(bytes, format)))
    return true
  } catch (error) {
    console.error(`[triggerBookAnalysis] Failed for book ${bookId}:`, error)
    return false
  }
}

export function analysisOf(bookId: number, profile: BookLemmaProfile): BookAnalysis {
  const { totalTokens, lemmaFreq, sectionCount, analyzerVersion, sectionWords } = profile
  // Spreading false adds nothing, so a profile without section words gives a row without that
  // field.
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
