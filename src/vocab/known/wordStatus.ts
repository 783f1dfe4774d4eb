/** Why a word counts as known or not. "Baseline" are the words that the test's estimate covers. */
export type WordStatus =
  /** In the baseline, and never failed. */
  | 'default'
  /** Outside the baseline, and mastered in reviews. */
  | 'newMastered'
  /** In the baseline, failed, and mastered since. */
  | 'reMastered'
  /** In the baseline, and failed. */
  | 'again'
  | 'unknown'
  /** In the baseline, but saved while reading. */
  | 'readingPenalty'
  /** In the baseline, and read repeatedly without a lookup. */
  | 'readingConfirmed'
  /** The same outside the baseline. */
  | 'readingRecognized'
  | 'spotCheckConfirmed'
  | 'spotCheckCorrected'

export interface MonthlyGrowth {
  /** Such as "2024-03". */
  month: string
  total: number
  added: number
}

export interface VocabularyCounts {
  totalKnown: number
  /** Known words by the month in which reviews showed them mastered. */
  monthlyGrowth: MonthlyGrowth[]
  baselineRank: number
  /** These four count the statuses after the reviews, whatever later evidence made of them. */
  defaultMastered: number
  againWords: number
  reMastered: number
  newMastered: number
  readingPenalty: number
  readingConfirmed: number
  readingRecognized: number
  spotCheckConfirmed: number
  spotCheckCorrected: number
}

/** What the user knows. All screens share one snapshot, so it is never changed. */
export interface VocabularySnapshot extends VocabularyCounts {
  knownWords: ReadonlySet<string>
  /** For every word of the frequency table. */
  wordStatuses: ReadonlyMap<string, WordStatus>
}

export const KNOWN_STATUSES: ReadonlySet<WordStatus> = new Set<WordStatus>([
  'default',
  'readingConfirmed',
  'reMastered',
  'newMastered',
  'readingRecognized',
  'spotCheckConfirmed',
])

export const NO_WORDS: VocabularyCounts = {
  totalKnown: 0,
  monthlyGrowth: [],
  baselineRank: 0,
  defaultMastered: 0,
  againWords: 0,
  reMastered: 0,
  newMastered: 0,
  readingPenalty: 0,
  readingConfirmed: 0,
  readingRecognized: 0,
  spotCheckConfirmed: 0,
  spotCheckCorrected: 0,
}
