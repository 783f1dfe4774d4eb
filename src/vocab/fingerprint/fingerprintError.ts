/**
 * Gives each failure around fingerprints a fixed code beside its readable message, so that a
 * caller can branch on `code` and the wording stays free to change.
 */
type FingerprintErrorCode =
  | 'bad-prefix'
  | 'too-long'
  | 'bad-base64'
  | 'truncated'
  | 'crc-mismatch'
  | 'bad-magic'
  | 'unsupported-format'
  | 'bad-bucket-exp'
  | 'block-too-long'
  | 'missing-block'
  | 'bad-varint'
  | 'count-mismatch'
  | 'incompatible-axis'
  | 'incompatible-buckets'
  | 'incompatible-wordlist'

export class FingerprintError extends Error {
  override readonly name = 'FingerprintError'
  readonly code: FingerprintErrorCode

  constructor(code: FingerprintErrorCode, message: string) {
    super(message)
    this.code = code
  }
}
