import type { CocaFrequencyTable } from '../cocaFrequency'
import { type BookFingerprint, FINGERPRINT_FORMAT_VERSION } from './fingerprintCodec'
import { FingerprintError } from './fingerprintError'
import { BUCKET_COUNT, BUCKET_EXP, wordlistHash } from './rankBucketAxis'

/** Names the axis that a fingerprint's buckets lie on. No other is written or understood. */
export const RANK_AXIS = { axisId: 0, axisVersion: 1 }

/** Throws a `FingerprintError` unless the fingerprint's buckets mean the same words as ours. */
export function checkFingerprintCompat(
  fingerprint: BookFingerprint,
  table: CocaFrequencyTable,
): void {
  const { formatVersion, bucketExp, tokenCounts, meanPositions } = fingerprint
  if (formatVersion !== FINGERPRINT_FORMAT_VERSION) {
    const message = `指纹格式版本 ${formatVersion} 与本端 ${FINGERPRINT_FORMAT_VERSION} 不一致`
    throw new FingerprintError('unsupported-format', message)
  }
  if (axisName(fingerprint) !== axisName(RANK_AXIS)) {
    const message = `难度轴不兼容：指纹 ${axisName(fingerprint)}，本端 ${axisName(RANK_AXIS)}`
    throw new FingerprintError('incompatible-axis', message)
  }
  if (bucketExp !== BUCKET_EXP) {
    const message = `分桶不兼容：指纹 ${2 ** bucketExp} 桶，本端 ${BUCKET_COUNT} 桶`
    throw new FingerprintError('incompatible-buckets', message)
  }
  const [theirs, ours] = [fingerprint.wordlistHash, wordlistHash(table)]
  if (theirs !== ours) {
    const message = `词表不兼容：指纹 ${theirs.toString(16)}，本端 ${ours.toString(16)}`
    throw new FingerprintError('incompatible-wordlist', message)
  }
  if ([tokenCounts, meanPositions].some((list) => list && list.length !== BUCKET_COUNT)) {
    throw new FingerprintError('count-mismatch', '数组长度与桶数不符')
  }
}

function axisName({ axisId, axisVersion }: typeof RANK_AXIS): string {
  return `ax${axisId}.${axisVersion}`
}
