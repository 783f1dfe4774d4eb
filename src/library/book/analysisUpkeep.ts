import {
  type Book,
  type BookAnalysis,
  bookDataToArrayBuffer,
  bookFormatOf,
  db,
} from '../../db/database'
import { isDictReady } from '../../dictionary/dictionaryClient'
import { singleFlight } from '../../utils/async'
import { ANALYZER_VERSION } from '../../vocab/book/lemmaProfile'
import { triggerBookAnalysis } from '../../vocab/bookAnalysis'

export const ANALYSIS_ERRORS = {
  failed: '书籍词汇分析失败，请重试',
  empty: '书籍词汇提取失败（字典可能未正确加载），请检查网络后重试',
  timeout: '分析超时，请检查网络后重试',
  knownWords: '没能算出你认识哪些单词，请重试',
}

export type AnalysisError = keyof typeof ANALYSIS_ERRORS

/** A run that fails or finds no words may only have lacked the dictionary, so it is repeated. */
const MAX_RUNS = 3

/**
 * An outdated analysis serves only a book without a file, for which no new one can be made. Without
 * any word that the dictionary knows, it serves only when the book has no English at all.
 */
export function isAnalysisUsable(analysis: BookAnalysis | undefined, book: Book): boolean {
  if (!analysis || (!analysis.uniqueLemmaCount && analysis.totalTokens > 0)) return false
  return analysis.analyzerVersion === ANALYZER_VERSION || book.fileDropped === true
}

/**
 * Analyses a book unless a usable result is stored, and resolves to why there is none, if so.
 * The work outlives the page; a retry or a second visit joins it.
 */
export const ensureBookAnalysis = singleFlight(
  (book: Book) => analyse(book).catch((): AnalysisError => 'failed'),
  (book) => book.id,
)

async function analyse(book: Book): Promise<AnalysisError | 'wordless' | undefined> {
  let succeeded = true
  let hadDictionary = false
  for (let runs = 0; !isAnalysisUsable(await db.bookAnalysis.get(book.id), book); runs++) {
    if (succeeded && hadDictionary) return 'wordless'
    if (runs === MAX_RUNS) return succeeded ? 'empty' : 'failed'
    hadDictionary = isDictReady()
    const bytes = await bookDataToArrayBuffer(book.data)
    succeeded = await triggerBookAnalysis(book.id, bytes, bookFormatOf(book))
  }
  return undefined
}
