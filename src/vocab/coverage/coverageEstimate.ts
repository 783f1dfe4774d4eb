import { yieldToMain as yieldToPage } from '../../utils/yieldToMain'
import type { CocaFrequencyTable } from '../cocaFrequency'
import { type BookFingerprint, decodeBookFingerprint } from '../fingerprint/fingerprintCodec'
import { checkFingerprintCompat } from '../fingerprint/fingerprintCompat'
import { buildRankBucketAxis, type RankBucketAxis } from '../fingerprint/rankBucketAxis'
import { percentOf, sum } from '../numbers'
import { interpolateLinear, type SmoothedCurve, smoothedUserCurve } from './knowledgeCurve'

/** What all books of one user share; `coverageForBook` fills it on first use. */
export interface CoverageWork {
  userCurve?: SmoothedCurve
}

interface BatchOptions {
  yieldToMain?: () => Promise<void>
  onBatch?: (entries: Map<string, number>) => void
}

const BOOKS_PER_BATCH = 10

/**
 * Percent of a book's words that the user is expected to know, with one decimal. Null when the book's
 * fingerprint is missing, damaged or made with another word list.
 */
export function coverageForBook(
  code: string | undefined,
  knownWords: ReadonlySet<string>,
  table: CocaFrequencyTable,
  work: CoverageWork,
): number | null {
  if (!code) return null
  try {
    const fingerprint = decodeBookFingerprint(code)
    checkFingerprintCompat(fingerprint, table)
    const axis = buildRankBucketAxis(table)
    work.userCurve ??= smoothedUserCurve(axis, knownWords)
    return estimateCoverage(fingerprint, axis, work.userCurve)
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
  { yieldToMain = yieldToPage, onBatch }: BatchOptions = {},
): Promise<Map<string, number>> {
  const work: CoverageWork = {}
  const result = new Map<string, number>()
  for (let start = 0; start < books.length; start += BOOKS_PER_BATCH) {
    if (start > 0) await yieldToMain()
    const entries = new Map<string, number>()
    for (const { id } of books.slice(start, start + BOOKS_PER_BATCH)) {
      const coverage = coverageForBook(codes.get(id), knownWords, table, work)
      if (coverage === null) continue
      entries.set(id, coverage)
      result.set(id, coverage)
    }
    onBatch?.(entries)
  }
  return result
}

function estimateCoverage(
  fingerprint: BookFingerprint,
  axis: RankBucketAxis,
  { xs, smoothed }: SmoothedCurve,
): number {
  const { tokenCounts } = fingerprint
  const knownCounts = tokenCounts.map((count, bucket) =>
    count > 0
      ? count * interpolateLinear(xs, smoothed, logPositionOf(bucket, fingerprint, axis))
      : 0,
  )
  return percentOf(sum(knownCounts), sum(tokenCounts))
}

/** The mean log rank of the book's words in a bucket, or else of all the bucket's words. */
function logPositionOf(
  bucket: number,
  { meanPositions }: BookFingerprint,
  { bucketLogLo, bucketLogHi, bucketMeanLog }: RankBucketAxis,
): number {
  if (!meanPositions) return bucketMeanLog[bucket]!
  const lo = bucketLogLo[bucket]!
  return lo + (meanPositions[bucket]! / 255) * (bucketLogHi[bucket]! - lo)
}
