/*
 * Combines a book's stored word counts with the words one user knows. The lemmas are ranked once,
 * and that same list feeds both the reader-independent figures and the split into known and
 * unknown. The resulting coverage selects a verdict, which supplies the stars and labels as well
 * as the closing advice of the summary sentence. Nothing is stored or changed here.
 */
import type { BookAnalysis } from '../../db/schema'
import { formatCount } from '../../utils/text/formatCount'
import type { CocaFrequencyTable } from '../cocaFrequency'
import { percentOf } from '../numbers'
import { analyseWords, type BaseBookAnalysis, rankBookWords } from './baseBookAnalysis'
import { tokensOf } from './rankCounts'

/** One piece of a sentence about a book; its numbers are highlighted. */
export interface InsightSegment {
  text: string
  highlight?: boolean
  color?: string
}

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
  /**
   * Together with `unknownTokens` this makes up the words found in the frequency table, which can
   * be fewer than `totalTokens`.
   */
  knownTokens: number
  unknownTokens: number
  knownLemmaCount: number
  unknownLemmaCount: number
  insightSegments: InsightSegment[]
  newWordsPerPage: number
}

/** In percent. */
const COVERAGE_THRESHOLDS = {
  ideal: 98,
  comfortable: 95,
  challenging: 90,
  hard: 85,
} as const

/** From this many new words on a page, the number is shown as a warning. */
const MANY_NEW_WORDS_PER_PAGE = 15

/**
 * Must stay sorted from the highest limit down, because the first one that the coverage reaches
 * wins. With the 0 entry in front, every book would be rated very hard.
 */
const VERDICTS = [
  {
    from: COVERAGE_THRESHOLDS.ideal,
    rating: { recommendationStars: 5, difficultyLabel: '轻松阅读', n1Label: 'N+1 理想' },
    advice: '这本书你可以轻松阅读，享受故事的同时自然积累词汇。',
  },
  {
    from: COVERAGE_THRESHOLDS.comfortable,
    rating: { recommendationStars: 4, difficultyLabel: '舒适，偶尔查词', n1Label: 'N+1 舒适' },
    advice: '阅读体验舒适，生词在可习得范围。',
  },
  {
    from: COVERAGE_THRESHOLDS.challenging,
    rating: { recommendationStars: 3, difficultyLabel: '有一定挑战', n1Label: 'N+2' },
    advice: '有一定挑战，但生词在可控范围。',
  },
  {
    from: COVERAGE_THRESHOLDS.hard,
    rating: { recommendationStars: 2, difficultyLabel: '较难', n1Label: '不推荐' },
    advice: '生词密度较高，阅读过程会有明显卡顿。',
  },
  {
    from: 0,
    rating: { recommendationStars: 1, difficultyLabel: '非常难', n1Label: '不推荐' },
    advice: '生词过多，阅读困难很大，建议先补充词汇再挑战。',
  },
]

/**
 * `knownWords` has to hold lemmas in the form that `rankBookWords` returns, since they are
 * compared by exact match. A known word in another form or case counts as new.
 */
export function fullBookAnalysis(
  book: BookAnalysis,
  knownWords: ReadonlySet<string>,
  table: CocaFrequencyTable,
  pageCount: number,
): FullBookAnalysis {
  const words = rankBookWords(book.lemmaFreq, table)
  const known = words.filter(({ lemma }) => knownWords.has(lemma))
  const knownTokens = tokensOf(known)
  // Taken from the ranked words and not from `book.totalTokens`, which also counts names;
  // otherwise each name would lower the coverage.
  const unknownTokens = tokensOf(words) - knownTokens
  const unknownLemmaCount = words.length - known.length
  const coverage = percentOf(knownTokens, knownTokens + unknownTokens)
  // A page count of 0 is treated as one page, which avoids dividing by zero. With 100 unknown
  // tokens on 5 pages the result is 20.
  const newWordsPerPage = Math.round(unknownTokens / Math.max(1, pageCount))
  return {
    ...analyseWords(book, words),
    ...coverageRating(coverage),
    coverage,
    knownTokens,
    unknownTokens,
    knownLemmaCount: known.length,
    unknownLemmaCount,
    newWordsPerPage,
    insightSegments: buildInsightSegments(
      coverage,
      book.totalTokens,
      known.length,
      unknownLemmaCount,
      newWordsPerPage,
    ),
  }
}

function coverageRating(coverage: number): CoverageRating {
  return verdictOn(coverage).rating
}

/**
 * The texts are joined without separators, so the spaces around each number belong to the plain
 * pieces. From 98 % coverage on, the wording before the page figure changes to "only".
 */
function buildInsightSegments(
  coverage: number,
  totalTokens: number,
  knownLemmaCount: number,
  newLemmaCount: number,
  newWordsPerPage: number,
): InsightSegment[] {
  // Takes the name of a CSS custom property, not a colour value, so the theme decides the actual
  // colour.
  const figure = (value: number, color: string): InsightSegment => ({
    text: formatCount(value),
    highlight: true,
    color: `var(${color})`,
  })
  return [
    { text: `本书共 ${formatCount(totalTokens)} 词，你已掌握 ` },
    figure(knownLemmaCount, '--primary'),
    { text: ' 个，读完本书可以收获 ' },
    figure(newLemmaCount, '--book-tier-1'),
    { text: ` 个新词汇，每页${coverage >= COVERAGE_THRESHOLDS.ideal ? '仅遇' : '约遇'} ` },
    figure(
      newWordsPerPage,
      newWordsPerPage >= MANY_NEW_WORDS_PER_PAGE ? '--rose' : '--book-tier-3',
    ),
    { text: ` 个生词。${verdictOn(coverage).advice}` },
  ]
}

/**
 * A coverage of 95 misses the limit of 98 and stops at the second entry. The fallback is for
 * values that no comparison accepts, such as NaN, and gives the lowest rating.
 */
function verdictOn(coverage: number) {
  return VERDICTS.find(({ from }) => coverage >= from) ?? VERDICTS.at(-1)!
}
