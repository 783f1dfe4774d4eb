import { clamp } from '../../utils/clamp'
import { yieldToMain as yieldToPage } from '../../utils/yieldToMain'
import type { CocaFrequencyTable } from '../cocaFrequency'
import {
  type BookFingerprint,
  decodeBookFingerprint,
  FINGERPRINT_PREFIX,
} from '../fingerprint/fingerprintCodec'
import { checkFingerprintCompat } from '../fingerprint/fingerprintCompat'
import { buildRankBucketAxis, type RankBucketAxis } from '../fingerprint/rankBucketAxis'
import { percentOf, sum } from '../numbers'
import { interpolateLinear, type SmoothedCurve, smoothedUserCurve } from './knowledgeCurve'

interface CoverageEstimate {
  /** Percent of the book's words that the user is expected to know, with one decimal. */
  coverage: number
  knownTokens: number
  totalTokens: number
  unknownTokens: number
  /** How likely the book's words in each bucket are known; 0 where it has none. */
  bucketRates: number[]
  /** How likely any word of each bucket is known. */
  userCurve: number[]
  usedMeanPositions: boolean
}

/** What all books of one user share; `coverageForBook` fills it on first use. */
export interface CoverageWork {
  index?: RankBucketAxis
  userCurve?: SmoothedCurve | null
}

interface BatchOptions {
  batchSize?: number
  yieldToMain?: () => Promise<void>
  onBatch?: (entries: Map<string, number>, processed: number, total: number) => void
}

const SHORTEST_FINGERPRINT = 8

/** Throws a `FingerprintError` for a fingerprint that was made with another word list or axis. */
function estimateCoverageFromFingerprint(
  fingerprint: BookFingerprint,
  knownWords: ReadonlySet<string>,
  table: CocaFrequencyTable,
  work: CoverageWork = {},
): CoverageEstimate {
  checkFingerprintCompat(fingerprint, table)
  const { index = buildRankBucketAxis(table), userCurve = smoothedUserCurve(index, knownWords) } =
    work
  const rateAt = (logRank: number) =>
    userCurve ? clamp(interpolateLinear(userCurve.xs, userCurve.smoothed, logRank), 0, 1) : 0
  const counts = fingerprint.tokenCounts.map((count) => (userCurve ? count : 0))
  const bucketRates = counts.map((count, bucket) =>
    count > 0 ? rateAt(bucketLogPosition(fingerprint, index, bucket)) : 0,
  )
  const totalTokens = sum(counts)
  const known = sum(counts.map((count, bucket) => count * bucketRates[bucket]!))
  return {
    coverage: percentOf(known, totalTokens),
    knownTokens: Math.round(known),
    totalTokens,
    unknownTokens: Math.round(totalTokens - known),
    bucketRates,
    userCurve: index.bucketMeanLog.map((log, i) => (index.bucketSizes[i]! > 0 ? rateAt(log) : 0)),
    usedMeanPositions: fingerprint.meanPositions !== null,
  }
}

function asFingerprintText(value: unknown): string | null {
  if (typeof value !== 'string' || value.length < SHORTEST_FINGERPRINT) return null
  return value.startsWith(FINGERPRINT_PREFIX) ? value : null
}

function tryDecodeFingerprint(value: unknown): BookFingerprint | null {
  try {
    return decodeBookFingerprint(value)
  } catch {
    return null
  }
}

/** Null for a book whose fingerprint is missing, damaged or foreign. */
export function coverageForBook(
  book: { id: string },
  codes: ReadonlyMap<string, string>,
  knownWords: ReadonlySet<string>,
  table: CocaFrequencyTable,
  work: CoverageWork,
): number | null {
  const fingerprint = tryDecodeFingerprint(asFingerprintText(codes.get(book.id)))
  if (!fingerprint) return null
  try {
    work.index ??= buildRankBucketAxis(table)
    work.userCurve ??= smoothedUserCurve(work.index, knownWords)
    return estimateCoverageFromFingerprint(fingerprint, knownWords, table, work).coverage
  } catch {
    return null
  }
}

/** The coverage by book id, with a pause for the page after every batch. */
export async function computeCoverageBatched(
  books: readonly { id: string }[],
  codes: ReadonlyMap<string, string>,
  knownWords: ReadonlySet<string>,
  table: CocaFrequencyTable,
  { batchSize = 10, yieldToMain = yieldToPage, onBatch }: BatchOptions = {},
): Promise<Map<string, number>> {
  const work: CoverageWork = {}
  const result = new Map<string, number>()
  for (let start = 0; start < books.length; start += batchSize) {
    if (start > 0) await yieldToMain()
    const batch = books.slice(start, start + batchSize)
    const entries = new Map<string, number>()
    for (const book of batch) {
      const coverage = coverageForBook(book, codes, knownWords, table, work)
      if (coverage === null) continue
      entries.set(book.id, coverage)
      result.set(book.id, coverage)
    }
    onBatch?.(entries, start + batch.length, books.length)
  }
  return result
}

function bucketLogPosition(
  { meanPositions }: BookFingerprint,
  { bucketLogLo, bucketLogHi, bucketMeanLog }: RankBucketAxis,
  bucket: number,
): number {
  if (!meanPositions) return bucketMeanLog[bucket]!
  const lo = bucketLogLo[bucket]!
  return lo + (meanPositions[bucket]! / 255) * (bucketLogHi[bucket]! - lo)
}
