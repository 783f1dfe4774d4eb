/*
 * Refuses a book fingerprint whose buckets cannot be compared one by one with those of this
 * program. The checks run from plain fields to the hash of the whole word list, and the first
 * mismatch throws, so the error code names the first condition that failed. A caller may expect
 * another axis through `expectations`, but the bucket count stays pinned to `BUCKET_COUNT`.
 */
import type { CocaFrequencyTable } from '../cocaFrequency'
import { type BookFingerprint, FINGERPRINT_FORMAT_VERSION } from './fingerprintCodec'
import { FingerprintError } from './fingerprintError'
import { BUCKET_COUNT, BUCKET_EXP, wordlistHash } from './rankBucketAxis'

/** Which axis a fingerprint's buckets lie on. */
export interface AxisChoice {
  axisId: number
  axisVersion: number
  bucketCount: number
}

/** The only one that is written and understood. */
export const RANK_AXIS: AxisChoice = { axisId: 0, axisVersion: 1, bucketCount: BUCKET_COUNT }

/** Throws a `FingerprintError` unless the fingerprint's buckets mean the same words as ours. */
export function checkFingerprintCompat(
  fingerprint: BookFingerprint,
  table: CocaFrequencyTable,
  expectations: Partial<AxisChoice> = {},
): void {
  const expected = { ...RANK_AXIS, ...expectations }
  const { formatVersion, bucketExp, tokenCounts, meanPositions } = fingerprint
  if (formatVersion !== FINGERPRINT_FORMAT_VERSION) {
    const message = `指纹格式版本 ${formatVersion} 与本端 ${FINGERPRINT_FORMAT_VERSION} 不一致`
    throw new FingerprintError('unsupported-format', message)
  }
  if (axisName(fingerprint) !== axisName(expected)) {
    const message = `难度轴不兼容：指纹 ${axisName(fingerprint)}，本端 ${axisName(expected)}`
    throw new FingerprintError('incompatible-axis', message)
  }
  if (2 ** bucketExp !== expected.bucketCount) {
    const message = `分桶不兼容：指纹 ${2 ** bucketExp} 桶，本端 ${expected.bucketCount} 桶`
    throw new FingerprintError('incompatible-buckets', message)
  }
  // Needed beside the check above, which a caller can shift: with an expected `bucketCount` of
  // 128, an exponent of 7 passes there and is stopped here, as 7 is not 8.
  if (bucketExp !== BUCKET_EXP) {
    throw new FingerprintError('incompatible-buckets', '本端 v1 只支持 256 桶')
  }
  const [theirs, ours] = [fingerprint.wordlistHash, wordlistHash(table)]
  if (theirs !== ours) {
    const message = `词表不兼容：指纹 ${theirs.toString(16)}，本端 ${ours.toString(16)}`
    throw new FingerprintError('incompatible-wordlist', message)
  }
  // A list that is absent passes, but an empty one does not, because its length of 0 is not 256.
  if ([tokenCounts, meanPositions].some((list) => list && list.length !== BUCKET_COUNT)) {
    throw new FingerprintError('count-mismatch', '数组长度与桶数不符')
  }
}

/**
 * Leaves out the bucket count, whose mismatch has an error code of its own.
 */
function axisName({ axisId, axisVersion }: Omit<AxisChoice, 'bucketCount'>): string {
  return `ax${axisId}.${axisVersion}`
}
