/** What makes a book fit for the shared list, and what is sent of it. */

import type { BookAnalysis } from '../../db/database'
import { useLoaded } from '../../ui/useLoaded'
import { buildBookFingerprint, encodeBookFingerprint } from '../../vocab/bookFingerprint'
import {
  type CocaFrequencyTable,
  getCocaFrequency,
  loadCocaFrequency,
} from '../../vocab/cocaFrequency'

export const SHARED_MIN_ENGLISH_SHARE = 0.9

export const PRIVACY_NOTE =
  '只上传书名、作者、书籍指纹与这本书的封面，不上传书籍内容与你的笔记。 封面会公开显示给其他读者。'

export function isAnalysisComplete(analysis: BookAnalysis | undefined): analysis is BookAnalysis {
  return analysis !== undefined && analysis.analyzedAt > 0 && analysis.uniqueLemmaCount > 0
}

export function fingerprintOf(analysis: BookAnalysis, table: CocaFrequencyTable): string {
  return encodeBookFingerprint(buildBookFingerprint(analysis, table))
}

/** Undefined while the table loads, null when that failed; the next mount tries again. */
export function useFrequencyTable(): CocaFrequencyTable | null | undefined {
  const { value, failed } = useLoaded(loadCocaFrequency, 'sharedBooks')
  return failed ? null : (value ?? getCocaFrequency() ?? undefined)
}
