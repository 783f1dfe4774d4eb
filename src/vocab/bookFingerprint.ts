/** A book's vocabulary in a few hundred bytes, from which any device can tell its user's coverage. */

export { buildBookFingerprint, englishTokenShare } from './fingerprint/buildFingerprint'
export * from './fingerprint/fingerprintCodec'
export { wordlistHash } from './fingerprint/rankBucketAxis'
