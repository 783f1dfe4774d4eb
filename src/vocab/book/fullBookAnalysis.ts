import type { BookAnalysis } from '../../db/schema'
import type { CocaFrequencyTable } from '../cocaFrequency'
import { percentOf } from '../numbers'
import { analyseWords, type BaseBookAnalysis, rankBookWords } from './baseBookAnalysis'
import { tokensOf } from './rankCounts'

interface CoverageRating {
  /** 1 to 5. */
  recommendationStars: number
  difficultyLabel: string
  n1Label: string
}

/** What a book is like for one user. */
export interface FullBookAnalysis extends BaseBookAnalysis, CoverageRating {
  /** Percent of the counted words that the user knows, with one decimal. */
  coverage: number
  unknownLemmaCount: number
  newWordsPerPage: number
}

/** The best first, each from a coverage in percent on. */
const RATINGS: { from: number; rating: CoverageRating }[] = [
  {
    from: 98,
    rating: { recommendationStars: 5, difficultyLabel: '轻松阅读', n1Label: 'N+1 理想' },
  },
  {
    from: 95,
    rating: { recommendationStars: 4, difficultyLabel: '舒适，偶尔查词', n1Label: 'N+1 舒适' },
  },
  {
    from: 90,
    rating: { recommendationStars: 3, difficultyLabel: '有一定挑战', n1Label: 'N+2' },
  },
  {
    from: 85,
    rating: { recommendationStars: 2, difficultyLabel: '较难', n1Label: '不推荐' },
  },
  {
    from: 0,
    rating: { recommendationStars: 1, difficultyLabel: '非常难', n1Label: '不推荐' },
  },
]

/** While the page count is not known, the book's sections stand in for pages. */
export function fullBookAnalysis(
  book: BookAnalysis,
  knownWords: ReadonlySet<string>,
  table: CocaFrequencyTable,
  pageCount = 0,
): FullBookAnalysis {
  const words = rankBookWords(book.lemmaFreq, table)
  const unknown = words.filter(({ lemma }) => !knownWords.has(lemma))
  const countedTokens = tokensOf(words)
  const unknownTokens = tokensOf(unknown)
  const coverage = percentOf(countedTokens - unknownTokens, countedTokens)
  const pages = [pageCount, book.sectionCount].find((count) => count > 0) ?? 1
  return {
    ...analyseWords(book, words),
    ...RATINGS.find(({ from }) => coverage >= from)!.rating,
    coverage,
    unknownLemmaCount: unknown.length,
    newWordsPerPage: Math.round(unknownTokens / pages),
  }
}
