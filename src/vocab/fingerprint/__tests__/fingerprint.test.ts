/*
 * Pins the fingerprint format to bytes written out by hand, so that a change in layout shows up
 * even if writer and reader change together. `textOf` wraps such bytes into a text, which is
 * compared with the encoder's output and fed to the decoder. The other tests cover the hashes, the
 * error code of each kind of bad text, and the way from word counts to buckets and the
 * compatibility check.
 */
import { expect, test } from 'vitest'
import { madeUpTable, tableOf, wordOfRank } from '../../../../tests/fixtures/frequencyTable'
import { bookHash, buildBookFingerprint } from '../buildFingerprint'
import { crc16Ccitt, fnv1a } from '../bytes'
import { decodeBookFingerprint, encodeBookFingerprint } from '../fingerprintCodec'
import { checkFingerprintCompat } from '../fingerprintCompat'
import { wordlistHash } from '../rankBucketAxis'

/** Format 2, axis 0.1, two buckets, analyser 9, and the two hashes. */
const HEADER = '4e4246 02 00 01 01 09 fedcba98 01020304'
/**
 * Type 1 and 7 bytes of payload: ac 02 is 44 + 2 * 128 = 300, and the other five bytes are the
 * largest 32-bit number.
 */
const COUNTS = '01 07 ac02 ffffffff0f'
const POSITIONS = '02 02 00ff'
const RECORD = {
  formatVersion: 2,
  axisId: 0,
  axisVersion: 1,
  bucketExp: 1,
  analyzerVersion: 9,
  bookHash: 0xfedcba98,
  wordlistHash: 0x01020304,
  tokenCounts: [300, 2 ** 32 - 1],
  meanPositions: [0, 255],
}

function textOf(...hex: string[]): string {
  // The spaces have to go, because `Buffer` stops reading hex at the first character that is not a
  // digit.
  const body = Buffer.from(hex.join('').replaceAll(' ', ''), 'hex')
  // The checksum fits even a broken body, so a bad text gets past it to the check it is meant for.
  const crc = crc16Ccitt(body)
  return `NBF1:${Buffer.from([...body, crc >> 8, crc & 0xff]).toString('base64url')}`
}

test('the checksum and the hashes are the published ones, over the agreed texts', () => {
  expect([crc16Ccitt(Buffer.from('123456789')), fnv1a('abc')]).toEqual([0x29b1, 0x1a47e90b])
  // Keys are sorted with capitals first, whatever their order in the object.
  expect(bookHash({ b: 2, a: 10, B: 1 })).toBe(fnv1a('B:1|a:10|b:2|'))
  // Rank 0 is left out, and words of equal rank go by spelling.
  expect(wordlistHash(tableOf({ of: 4, a: 4, the: 1, no: 0 }))).toBe(fnv1a('the:1\na:4\nof:4\n'))
})

test('a fingerprint is written and read byte by byte, past blocks of a newer writer', () => {
  expect(encodeBookFingerprint(RECORD)).toBe(textOf(HEADER, COUNTS, POSITIONS))
  expect(decodeBookFingerprint(textOf(HEADER, COUNTS, '07 01 aa', POSITIONS))).toEqual(RECORD)
  expect(decodeBookFingerprint(textOf(HEADER, COUNTS)).meanPositions).toBeNull()
})

// The length limit is inclusive: 4096 characters get as far as the checksum. The two `01 03` rows
// differ in that the first lacks a byte it announces, while the second has one count too many for
// two buckets.
test.each([
  [null, 'bad-prefix'],
  ['NBF1:'.padEnd(4097, 'A'), 'too-long'],
  ['NBF1:'.padEnd(4096, 'A'), 'crc-mismatch'],
  [`${textOf(HEADER, COUNTS)}=`, 'bad-base64'],
  ['NBF1:AB', 'bad-base64'],
  [textOf(HEADER), 'truncated'],
  [textOf(HEADER.replace('46', '47'), COUNTS), 'bad-magic'],
  [textOf(HEADER.replace(' 02', ' 03'), COUNTS), 'unsupported-format'],
  [textOf(HEADER.replace('01 09', '09 09'), COUNTS), 'bad-bucket-exp'],
  [textOf(HEADER, '01 03 0000'), 'block-too-long'],
  [textOf(HEADER, '01 03 000000'), 'block-too-long'],
  [textOf(HEADER, COUNTS, '02 01 00'), 'block-too-long'],
  [textOf(HEADER, '01 01 00', POSITIONS), 'bad-varint'],
  [textOf(HEADER, '01 06 00 ffffffff10'), 'bad-varint'],
  [textOf(HEADER, '01 07 00 808080808000'), 'bad-varint'],
  [textOf(HEADER, POSITIONS), 'missing-block'],
])('text %# is refused', (text, code) => {
  expect(() => decodeBookFingerprint(text)).toThrow(expect.objectContaining({ code }))
})

test("a book's words fall into the buckets of one word list, and fit no other", () => {
  const table = madeUpTable(1024)
  const lemmaFreq = { [wordOfRank(1)]: 3, [wordOfRank(4)]: 1, [wordOfRank(1024)]: 7, xyzzy: 9 }
  // Ranks 1 and 4 share bucket 0: three tokens at its low end and one at its high end give 255 /
  // 4, rounded to 64. The empty bucket 1 gets the middle, and `xyzzy` is not in the table.
  const built = buildBookFingerprint({ lemmaFreq, analyzerVersion: 9 }, table)
  const buckets = [0, 1, 255].map((i) => [built.tokenCounts[i], built.meanPositions![i]])
  expect(buckets).toEqual([
    [4, 64],
    [0, 128],
    [7, 255],
  ])
  // Header 16, two blocks of 3 + 256 and a CRC of 2 make 536 bytes, thus 715 digits after the 5 of
  // the prefix.
  expect(encodeBookFingerprint(built)).toHaveLength(720)

  checkFingerprintCompat(built, table)
  expect(() => checkFingerprintCompat(built, madeUpTable(1025))).toThrow('词表不兼容')
  expect(() => checkFingerprintCompat({ ...built, axisId: 1 }, table)).toThrow('指纹 ax1.1')
  expect(() => checkFingerprintCompat(RECORD, table)).toThrow('指纹 2 桶，本端 256 桶')
})
