/*
 * Checks the reading of packed MDict blocks from the inside out: first the digest, then the
 * deciphering that derives its key from it, then LZO unpacking, and last `unpackBlock`, which
 * picks a method by the block's first four bytes. The inputs are mostly built by hand from
 * hexadecimal, so each byte can be traced to a branch of the decoder.
 */
import { zlibSync } from 'fflate'
import { expect, test } from 'vitest'
import { concat } from '../../../../../tests/fixtures/bytes'
import { decompressLzo1x } from '../lzo1x'
import { decipherKeyIndex, unpackBlock } from '../packedBlock'
import { ripemd128 } from '../ripemd128'

const hex = (bytes: Uint8Array) => Buffer.from(bytes).toString('hex')
const fromHex = (text: string) => Uint8Array.from(Buffer.from(text, 'hex'))
/**
 * Instruction 0x11 with a zero tail is a match from exactly 16,384 back, which the decoder takes
 * as the end of the stream.
 */
const END = Uint8Array.of(0x11, 0, 0)

test.each([
  ['', 'cdf26213a150dc3ecb610f18f6b38b46'],
  ['abc', 'c14a12199c66e4ba84636b0f69144c77'],
  ['1234567890'.repeat(8), '3f45ef194732c2dbb2c4a2c769795fa3'],
])('RIPEMD-128 of "%s" is the published one', (text, digest) => {
  expect(hex(ripemd128(concat(text)))).toBe(digest)
})

test('the key index of a real file is deciphered', () => {
  const block = fromHex('020000007839b70a36545bc8a4b1fb1eb0fbf9f69761cacb')
  // The first eight bytes stay as they were. Bytes four to seven feed the key, and the deciphered
  // rest begins with 78da, a zlib header.
  expect(hex(decipherKeyIndex(block))).toBe('020000007839b70a78da5d924f4b024114c05f87cc554ba8')
})

test('every kind of LZO match copies from its own distance', () => {
  const stream = concat(
    concat(fromHex('15'), 'abcd'),
    // Three bytes from 4 back and one literal, then two bytes from 2 back.
    concat(fromHex('4d00'), 'x', fromHex('0400')),
    // 16,400 bytes from 1 back, with the length running on through 64 zeros.
    concat(fromHex('20'), new Uint8Array(64), fromHex('2f0000')),
    // Four bytes from the very beginning, 16,410 back.
    fromHex('126800'),
    // Four literals, then three bytes from 2,049 back.
    concat(fromHex('01'), 'wxyz', fromHex('0000')),
    END,
  )
  // The output has 16,421 bytes, so the limit leaves room, and the result is cut to what was
  // written.
  const text = new TextDecoder().decode(decompressLzo1x(stream, 20_000))
  expect(text).toBe(`abcdabcxcx${'x'.repeat(16_400)}abcdwxyzxxx`)
})

test.each([
  ['LZO that is cut off', concat(fromHex('010000000000000015'), 'ab'), 'input overrun'],
  [
    'LZO that reaches before its start',
    concat(fromHex('010000000000000012'), 'a', fromHex('4c01'), END),
    'lookbehind',
  ],
  [
    'LZO beyond its stated size',
    concat(fromHex('010000000000000012'), 'a', fromHex('20ff0000'), END),
    'output overrun',
  ],
  [
    'zlib beyond its stated size',
    concat(fromHex('0200000000000000'), zlibSync(new Uint8Array(1e6))),
    'output overrun',
  ],
  [
    'an unknown compression',
    fromHex('0300000000000000'),
    'cannot determine the compress type: 03000000',
  ],
])('%s fails', (_, block, message) => {
  // With a limit of 100, the third case fails because its match asks for 31 + 255 + 2 = 288 bytes.
  expect(() => unpackBlock(block, 100)).toThrow(message)
})
