/** A book's vocabulary in a few hundred bytes, from which any device can tell its user's coverage. */

export { bookHash, buildBookFingerprint, englishTokenShare } from './fingerprint/buildFingerprint'
export * from './fingerprint/fingerprintCodec'
export { checkFingerprintCompat } from './fingerprint/fingerprintCompat'
export { FingerprintError } from './fingerprint/fingerprintError'
export { buildRankBucketAxis, wordlistHash } from './fingerprint/rankBucketAxis'
