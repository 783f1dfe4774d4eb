/**
 * A fingerprint as text: the prefix, then in base64url a header, blocks (type, length, payload) and
 * a CRC. Numbers are big-endian. Servers and other devices hold such texts, so the layout is fixed.
 */

import { base64UrlDecode, base64UrlEncode, crc16Ccitt, readVarint, writeVarint } from './bytes'
import { FingerprintError } from './fingerprintError'
import { BUCKET_EXP } from './rankBucketAxis'

/** How a book's words spread over the frequency table. */
export interface BookFingerprint {
  /**
   * This and the other version, axis and exponent fields take one header byte each, so they must
   * lie between 0 and 255.
   */
  formatVersion: number
  axisId: number
  axisVersion: number
  /** There are 2 to this power buckets. */
  bucketExp: number
  analyzerVersion: number
  /**
   * Both hashes are unsigned 32-bit numbers.
   */
  bookHash: number
  wordlistHash: number
  /**
   * One total per bucket, from the most frequent words on; each must fit 32 bits.
   */
  tokenCounts: number[]
  /** Where each bucket's tokens lie between its smallest (0) and largest (255) log rank. */
  meanPositions: number[] | null
}

export const FINGERPRINT_PREFIX = 'NBF1:'
export const FINGERPRINT_FORMAT_VERSION = 2
/**
 * Counted in characters, prefix included.
 */
const FINGERPRINT_MAX_LENGTH = 4096

const MAGIC = 'NBF'
/**
 * Three bytes of magic, five single-byte fields and two hashes of four bytes.
 */
const FINGERPRINT_HEADER_BYTES = 16
const FINGERPRINT_CRC_BYTES = 2
const FP_BLOCK_TOKEN_COUNTS = 1
const FP_BLOCK_MEAN_POSITIONS = 2

export function encodeBookFingerprint(fingerprint: BookFingerprint): string {
  const { tokenCounts, meanPositions } = fingerprint
  const bucketCount = 2 ** fingerprint.bucketExp
  // The reader learns the number of buckets only from `bucketExp`, so lists of another length
  // could not be read back.
  if (tokenCounts.length !== bucketCount) {
    const message = `桶数不匹配：期望 ${bucketCount}，实际 ${tokenCounts.length}`
    throw new FingerprintError('count-mismatch', message)
  }
  if (meanPositions && meanPositions.length !== bucketCount) {
    throw new FingerprintError('count-mismatch', 'meanPositions 长度与桶数不符')
  }
  const bytes = writeHeader(fingerprint)
  // Collected apart from `bytes`, because the block's length in bytes comes before its payload and
  // varints differ in size.
  const counts: number[] = []
  for (const count of tokenCounts) writeVarint(counts, count)
  writeBlock(bytes, FP_BLOCK_TOKEN_COUNTS, counts)
  // Without positions the block is left out, and decoding gives null again.
  if (meanPositions) writeBlock(bytes, FP_BLOCK_MEAN_POSITIONS, meanPositions.map(checkPosition))
  // Covers the header and all blocks, but not the text prefix.
  const crc = crc16Ccitt(bytes)
  return FINGERPRINT_PREFIX + base64UrlEncode([...bytes, crc >> 8, crc & 0xff])
}

/** Throws a `FingerprintError` for anything but an intact fingerprint of this format. */
export function decodeBookFingerprint(text: unknown): BookFingerprint {
  // The checksum is verified before any field is interpreted.
  const bytes = unwrap(text)
  const header = readHeader(bytes)
  const bucketCount = 2 ** header.bucketExp
  let tokenCounts: number[] | undefined
  let meanPositions: number[] | null = null
  // Blocks of other types come from newer writers and are skipped.
  for (const { type, payload } of readBlocks(bytes)) {
    // Blocks may come in any order; if a type occurs twice, the last one counts.
    if (type === FP_BLOCK_TOKEN_COUNTS) tokenCounts = readTokenCounts(payload, bucketCount)
    if (type === FP_BLOCK_MEAN_POSITIONS) meanPositions = readPositions(payload, bucketCount)
  }
  // The counts are required, whereas the positions may be absent.
  if (!tokenCounts) throw new FingerprintError('missing-block', '缺少难度分布块')
  return { ...header, tokenCounts, meanPositions }
}

function writeHeader(fingerprint: BookFingerprint): number[] {
  const { formatVersion, axisId, axisVersion, bucketExp, analyzerVersion } = fingerprint
  const header = new Uint8Array(FINGERPRINT_HEADER_BYTES)
  const magic = new TextEncoder().encode(MAGIC)
  // Fills bytes 0 to 7, which leaves 8 to 15 for the hashes.
  header.set([...magic, formatVersion, axisId, axisVersion, bucketExp, analyzerVersion])
  const view = new DataView(header.buffer)
  // `DataView` writes big-endian unless told otherwise, as the format demands.
  view.setUint32(8, fingerprint.bookHash)
  view.setUint32(12, fingerprint.wordlistHash)
  return [...header]
}

function writeBlock(bytes: number[], type: number, payload: number[]): void {
  bytes.push(type)
  // A length of 256 takes two bytes, 80 02.
  writeVarint(bytes, payload.length)
  bytes.push(...payload)
}

/**
 * Positions are written as raw bytes, not varints, so only whole numbers from 0 to 255 can pass.
 * Returning the value lets this serve as the callback of `map`.
 */
function checkPosition(position: number): number {
  if (Number.isInteger(position) && position >= 0 && position <= 255) return position
  throw new FingerprintError('bad-varint', `meanPositions 越界：${position}`)
}

/** The bytes that the CRC vouches for. */
function unwrap(text: unknown): Uint8Array {
  if (typeof text !== 'string' || !text.startsWith(FINGERPRINT_PREFIX)) {
    throw new FingerprintError('bad-prefix', `缺少 ${FINGERPRINT_PREFIX} 前缀`)
  }
  // Checked before decoding, so an oversized text costs no further work.
  if (text.length > FINGERPRINT_MAX_LENGTH) {
    throw new FingerprintError('too-long', `码长 ${text.length} 超过上限 ${FINGERPRINT_MAX_LENGTH}`)
  }
  const bytes = base64UrlDecode(text.slice(FINGERPRINT_PREFIX.length))
  // Exactly 18 bytes would be a header and a CRC without a single block, so that is refused too.
  if (bytes.length <= FINGERPRINT_HEADER_BYTES + FINGERPRINT_CRC_BYTES) {
    throw new FingerprintError('truncated', `码体过短（${bytes.length} 字节）`)
  }
  const body = bytes.subarray(0, -FINGERPRINT_CRC_BYTES)
  // The decoded array starts at the beginning of its buffer, so the length of the body is also the
  // offset of the CRC.
  const stored = new DataView(bytes.buffer).getUint16(body.length)
  const computed = crc16Ccitt(body)
  if (stored !== computed) {
    const message = `CRC 校验失败（期望 ${stored.toString(16)}，实际 ${computed.toString(16)}）`
    throw new FingerprintError('crc-mismatch', message)
  }
  return body
}

function readHeader(bytes: Uint8Array): Omit<BookFingerprint, 'tokenCounts' | 'meanPositions'> {
  if (String.fromCharCode(...bytes.subarray(0, MAGIC.length)) !== MAGIC) {
    throw new FingerprintError('bad-magic', `magic 不是 "${MAGIC}"`)
  }
  // The offset matters because `bytes` may be a view into a larger buffer.
  const view = new DataView(bytes.buffer, bytes.byteOffset)
  // Settled before the other fields are read, since their places are those of this format.
  const formatVersion = view.getUint8(3)
  if (formatVersion !== FINGERPRINT_FORMAT_VERSION) {
    const problem =
      formatVersion < FINGERPRINT_FORMAT_VERSION
        ? '过旧（本端只支持 2，v1 指纹已下线）'
        : '不受支持（本端最高 2）'
    throw new FingerprintError('unsupported-format', `格式版本 ${formatVersion} ${problem}`)
  }
  const bucketExp = view.getUint8(6)
  // Fewer buckets than this program uses are still readable here; `checkFingerprintCompat` refuses
  // them later.
  if (bucketExp < 1 || bucketExp > BUCKET_EXP) {
    throw new FingerprintError('bad-bucket-exp', `bucketExp 非法：${bucketExp}`)
  }
  return {
    formatVersion,
    axisId: view.getUint8(4),
    axisVersion: view.getUint8(5),
    bucketExp,
    analyzerVersion: view.getUint8(7),
    bookHash: view.getUint32(8),
    wordlistHash: view.getUint32(12),
  }
}

function* readBlocks(bytes: Uint8Array): Generator<{ type: number; payload: Uint8Array }> {
  // The loop has no step of its own: `offset` moves to the next block in the body. Blocks are
  // checked as they are reached, so an earlier one may already be handed out when a later one
  // throws.
  for (let offset = FINGERPRINT_HEADER_BYTES; offset < bytes.length; ) {
    const type = bytes[offset]!
    const { value: length, next: start } = readVarint(bytes, offset + 1)
    offset = start + length
    // Needed because `subarray` would silently cut an overlong range at the end of the data.
    if (offset > bytes.length) {
      throw new FingerprintError('block-too-long', `TLV 块越界（type=${type}）`)
    }
    yield { type, payload: bytes.subarray(start, offset) }
  }
}

function readTokenCounts(payload: Uint8Array, bucketCount: number): number[] {
  let offset = 0
  // The callback runs in bucket order and moves `offset` along. For two buckets, the payload 00 ac
  // 02 gives 0 and 300 and ends at offset 3.
  const counts = Array.from({ length: bucketCount }, () => {
    const { value, next } = readVarint(payload, offset)
    offset = next
    return value
  })
  // Bytes left over mean more counts than buckets; too few have already failed in `readVarint`.
  if (offset === payload.length) return counts
  throw new FingerprintError('block-too-long', '难度分布块长度与桶数不符')
}

function readPositions(payload: Uint8Array, bucketCount: number): number[] {
  // One byte per bucket, copied into a plain array that no longer depends on the decoded buffer.
  if (payload.length === bucketCount) return [...payload]
  const message = `桶内平均难度块长度应为 ${bucketCount}，实际 ${payload.length}`
  throw new FingerprintError('block-too-long', message)
}
