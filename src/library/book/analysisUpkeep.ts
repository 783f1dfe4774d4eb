import {
  type Book,
  type BookAnalysis,
  bookDataToArrayBuffer,
  bookFormatOf,
  db,
} from '../../db/database'
import { singleFlight } from '../../utils/async'
import { ANALYZER_VERSION } from '../../vocab/book/lemmaProfile'
import { triggerBookAnalysis } from '../../vocab/bookAnalysis'

export const ANALYSIS_ERRORS = {
  failed: '书籍词汇分析失败，请重试',
  empty: '书籍词汇提取失败（字典可能未正确加载），请检查网络后重试',
  timeout: '分析超时，请检查网络后重试',
}

export type AnalysisError = keyof typeof ANALYSIS_ERRORS

/** A run that fails or finds no words may only have lacked the dictionary, so it is repeated. */
const MAX_RUNS = 3

/** An outdated analysis serves only a book without a file, for which no new one can be made. */
export function isAnalysisUsable(analysis: BookAnalysis | undefined, book: Book): boolean {
  if (!analysis?.uniqueLemmaCount) return false
  return analysis.analyzerVersion === ANALYZER_VERSION || book.fileDropped === true
}

/**
 * Analyses a book unless a usable result is stored, and resolves to what went wrong, if anything.
 * The work outlives the page; a retry or a second visit joins it.
 */
export const ensureBookAnalysis = singleFlight(
  (book: Book) => analyse(book).catch((): AnalysisError => 'failed'),
  (book) => book.id,
)

async function analyse(book: Book): Promise<AnalysisError | undefined> {
  let succeeded = true
  for (let runs = 0; !isAnalysisUsable(await db.bookAnalysis.get(book.id), book); runs++) {
    if (runs === MAX_RUNS) return succeeded ? 'empty' : 'failed'
    const bytes = await bookDataToArrayBuffer(book.data)
    succeeded = await triggerBookAnalysis(book.id, bytes, bookFormatOf(book))
  }
  return undefined
}
