import type { BookAnalysis } from '../../db/schema'
import {
  ADVANCED_RANK,
  type CocaFrequencyTable,
  EXAM_LEVEL_LABELS,
  rankOf,
  tierIndexOf,
} from '../cocaFrequency'
import { bestLemma } from '../cocaLemma'
import { percentOf } from '../numbers'
import { type RankCount, rankAtTokenShare, tokensOf } from './rankCounts'

/** How much of a book's text belongs to one frequency tier. */
export interface TierShare {
  tierIndex: number
  label: string
  tokenCount: number
  /** Of the counted words, with one decimal. */
  percentage: number
}

/** What a book's words say by themselves, whoever reads it. */
export interface BaseBookAnalysis {
  totalTokens: number
  uniqueLemmaCount: number
  freqTierDistribution: TierShare[]
  vocabDifficulty: {
    /** Half of the text's words are at least this frequent. */
    medianRank: number
    advancedTokenPct: number
    advancedLemmaPct: number
  }
}

type CountedBook = Pick<BookAnalysis, 'lemmaFreq' | 'totalTokens' | 'uniqueLemmaCount'>

export function baseBookAnalysis(book: CountedBook, table: CocaFrequencyTable): BaseBookAnalysis {
  return analyseWords(book, rankBookWords(book.lemmaFreq, table))
}

/** Words that the frequency table lacks, mostly names, take no part. */
export function rankBookWords(
  lemmaFreq: Record<string, number>,
  table: CocaFrequencyTable,
): (RankCount & { lemma: string })[] {
  return Object.entries(lemmaFreq).flatMap(([word, count]) => {
    const lemma = Number.isFinite(count) && count > 0 ? bestLemma(word, table) : null
    return lemma === null ? [] : [{ lemma, rank: rankOf(lemma, table), count }]
  })
}

export function analyseWords(
  { totalTokens, uniqueLemmaCount }: CountedBook,
  words: RankCount[],
): BaseBookAnalysis {
  const counted = tokensOf(words)
  const advanced = words.filter(({ rank }) => rank > ADVANCED_RANK)
  return {
    totalTokens,
    uniqueLemmaCount,
    freqTierDistribution: EXAM_LEVEL_LABELS.map((label, tierIndex) => {
      const tokenCount = tokensOf(words.filter(({ rank }) => tierIndexOf(rank) === tierIndex))
      return { tierIndex, label, tokenCount, percentage: percentOf(tokenCount, counted) }
    }),
    vocabDifficulty: {
      medianRank: weightedMedianRank(words),
      advancedTokenPct: percentOf(tokensOf(advanced), counted),
      advancedLemmaPct: percentOf(advanced.length, uniqueLemmaCount),
    },
  }
}

function weightedMedianRank(words: RankCount[]): number {
  return rankAtTokenShare(words, tokensOf(words), 0.5) ?? 0
}
