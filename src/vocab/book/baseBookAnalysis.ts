import type { BookAnalysis } from '../../db/schema'
import {
  ADVANCED_RANK,
  type CocaFrequencyTable,
  EXAM_LEVEL_LABELS,
  rankOf,
  tierIndexOf,
} from '../cocaFrequency'
import { bestLemma } from '../cocaLemma'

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

/** Words that the frequency table lacks, mostly names, take no part. */
export function baseBookAnalysis(
  { lemmaFreq, totalTokens, uniqueLemmaCount }: BookAnalysis,
  table: CocaFrequencyTable,
): BaseBookAnalysis {
  const words = Object.entries(lemmaFreq).flatMap(([word, count]) => {
    const lemma = bestLemma(word, table)
    return lemma === null ? [] : [{ rank: rankOf(lemma, table), count }]
  })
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
      medianRank: medianRankOf(words),
      advancedTokenPct: percentOf(tokensOf(advanced), counted),
      advancedLemmaPct: percentOf(advanced.length, uniqueLemmaCount),
    },
  }
}

interface RankedWord {
  rank: number
  count: number
}

function medianRankOf(words: RankedWord[]): number {
  const half = tokensOf(words) / 2
  let passed = 0
  const middle = words
    .toSorted((a, b) => a.rank - b.rank)
    .find(({ count }) => {
      passed += count
      return passed >= half
    })
  return middle?.rank ?? 0
}

function tokensOf(words: RankedWord[]): number {
  return words.reduce((sum, { count }) => sum + count, 0)
}

function percentOf(part: number, whole: number): number {
  return whole > 0 ? Math.round((part / whole) * 1000) / 10 : 0
}
