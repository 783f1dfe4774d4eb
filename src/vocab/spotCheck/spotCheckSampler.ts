import type { CocaFrequencyTable } from '../cocaFrequency'
import type { WordStatus } from '../known/wordStatus'
import { type Random, shuffled } from '../random'
import { rankedWords } from '../rankedWords'

export type FrequencyBand = 'high' | 'mid' | 'low'

export interface SpotCheckSample {
  lemma: string
  /** The word's status when it was drawn. */
  prevStatus: WordStatus
  freqTier: FrequencyBand
}

interface Sampling {
  wordStatuses: ReadonlyMap<string, WordStatus>
  /** Infinity for every word that can be checked. */
  count: number
  excludeLemmas: ReadonlySet<string>
  /** Too basic to be worth asking. */
  basicLemmas?: ReadonlySet<string>
  pureBaselineRatio?: number
  random?: Random
}

const KNOWN_BAND_SHARE = 0.2
const KNOWN_BAND_MIN_RANK = 100

/** Known by evidence other than a spot check. */
const KNOWN_STATUS_SET: ReadonlySet<WordStatus> = new Set<WordStatus>([
  'readingConfirmed',
  'reMastered',
  'newMastered',
  'readingRecognized',
])

/** Mostly words that only the test's estimate vouches for, then some that have evidence. */
export function sampleSpotCheckWords({
  wordStatuses,
  count,
  excludeLemmas,
  basicLemmas,
  pureBaselineRatio = 0.75,
  random = Math.random,
}: Sampling): Omit<SpotCheckSample, 'freqTier'>[] {
  if (count <= 0) return []
  const drawPool = (belongs: (status: WordStatus) => boolean) => {
    const pool: Omit<SpotCheckSample, 'freqTier'>[] = []
    for (const [lemma, prevStatus] of wordStatuses) {
      if (!belongs(prevStatus) || excludeLemmas.has(lemma) || basicLemmas?.has(lemma)) continue
      pool.push({ lemma, prevStatus })
    }
    return shuffled(pool, random)
  }
  const baseline = drawPool((status) => status === 'default')
  const evidence = drawPool((status) => KNOWN_STATUS_SET.has(status))
  const quota = Math.round(count * pureBaselineRatio)
  return [...baseline.slice(0, quota), ...evidence, ...baseline.slice(quota)].slice(0, count)
}

/** The words that someone with so large a vocabulary surely knows. */
export function wordsWithinKnownBand(table: CocaFrequencyTable, totalKnown: number): Set<string> {
  const lastRank = Math.max(KNOWN_BAND_MIN_RANK, Math.round(KNOWN_BAND_SHARE * totalKnown))
  const words = rankedWords(table).filter(({ rank }) => rank <= lastRank)
  return new Set(words.map(({ word }) => word))
}

export function frequencyBand(rank: number): FrequencyBand {
  if (rank <= 1000) return 'high'
  return rank <= 5000 ? 'mid' : 'low'
}
