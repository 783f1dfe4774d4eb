/*
 * Sorts the frequency table by rank, cuts it into buckets of nearly equal word counts and hashes
 * the same sorted list to identify it. Axis and hash both start from `sortWords`, so equal hashes
 * go with equal bucket borders. Both are worked out once per table object and then shared, which
 * means that neither the table nor a returned axis may be changed in place.
 */
import type { CocaFrequencyTable } from '../cocaFrequency'
import { sum } from '../numbers'
import { type RankedWord, rankedWords } from '../rankedWords'
import { fnv1a } from './bytes'
import { FingerprintError } from './fingerprintError'

/** The frequency table in rank order, cut into buckets of equally many words. */
export interface RankBucketAxis {
  bucketCount: number
  size: number
  /**
   * In step with `sortedLogRanks`: the same index means the same word in both.
   */
  sortedLemmas: string[]
  /** Natural logarithms, like all log ranks here. */
  sortedLogRanks: number[]
  bucketOf: ReadonlyMap<string, number>
  bucketSizes: number[]
  /** These three are 0 for an empty bucket. */
  bucketLogLo: number[]
  bucketLogHi: number[]
  bucketMeanLog: number[]
}

export const BUCKET_EXP = 8
export const BUCKET_COUNT = 2 ** BUCKET_EXP

const axes = new WeakMap<CocaFrequencyTable, Map<number, RankBucketAxis>>()
const hashes = new WeakMap<CocaFrequencyTable, number>()

export function buildRankBucketAxis(
  table: CocaFrequencyTable,
  bucketCount = BUCKET_COUNT,
): RankBucketAxis {
  if (!Number.isInteger(bucketCount) || bucketCount < 1 || bucketCount > BUCKET_COUNT) {
    throw new FingerprintError('bad-bucket-exp', `桶数非法：${bucketCount}`)
  }
  // 96 fails here, as its logarithm is no whole number; 1 passes, being 2 to the power of 0.
  if (!Number.isInteger(Math.log2(bucketCount))) {
    throw new FingerprintError('bad-bucket-exp', `桶数必须是 2 的幂：${bucketCount}`)
  }
  const byCount = axes.get(table) ?? new Map<number, RankBucketAxis>()
  const axis = byCount.get(bucketCount) ?? cutIntoBuckets(sortWords(table), bucketCount)
  axes.set(table, byCount.set(bucketCount, axis))
  return axis
}

/** Identifies the exact word list; fingerprints made with another one cannot be compared. */
export function wordlistHash(table: CocaFrequencyTable): number {
  let hash = hashes.get(table)
  // Compared with `undefined` because 0 is a possible hash and must count as remembered.
  if (hash === undefined) {
    const lines = sortWords(table).map(({ word, rank }) => `${word}:${rank}\n`)
    hash = fnv1a(lines.join(''))
    hashes.set(table, hash)
  }
  return hash
}

/** By code units, so that no device's locale has a say. */
export function compareStrings(a: string, b: string): number {
  if (a === b) return 0
  return a < b ? -1 : 1
}

/**
 * Words that share a rank are ordered by their text, so the order of the table's keys has no
 * influence on buckets or hash.
 */
function sortWords(table: CocaFrequencyTable): RankedWord[] {
  return rankedWords(table).toSorted((a, b) => a.rank - b.rank || compareStrings(a.word, b.word))
}

function cutIntoBuckets(words: RankedWord[], bucketCount: number): RankBucketAxis {
  const buckets = Array.from({ length: bucketCount }, (): number[] => [])
  const bucketOf = new Map<string, number>()
  for (const [place, { word, rank }] of words.entries()) {
    // With 10 words and 4 buckets, places 0 to 9 fall into 0 0 0 1 1 2 2 2 3 3. The place stays
    // below the word count, so the result stays below `bucketCount`. With fewer words than
    // buckets, some buckets stay empty.
    const bucket = Math.floor((place * bucketCount) / words.length)
    bucketOf.set(word, bucket)
    buckets[bucket]!.push(Math.log(rank))
  }
  // Words were added in rank order, so the first and last logarithm of a bucket are its bounds,
  // and joining the buckets restores the sorted order. Rank 1 has the logarithm 0 too, so only
  // `bucketSizes` tells whether a bucket is empty.
  return {
    bucketCount,
    size: words.length,
    sortedLemmas: words.map(({ word }) => word),
    sortedLogRanks: buckets.flat(),
    bucketOf,
    bucketSizes: buckets.map((logs) => logs.length),
    bucketLogLo: buckets.map((logs) => logs[0] ?? 0),
    bucketLogHi: buckets.map((logs) => logs.at(-1) ?? 0),
    bucketMeanLog: buckets.map((logs) => sum(logs) / (logs.length || 1)),
  }
}
