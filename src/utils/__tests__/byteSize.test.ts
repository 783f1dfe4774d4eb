/*
 * Checks formatByteSize against a table of sizes, options and texts; for example, 'MB' as the
 * largest unit keeps 2 ** 30 bytes at 1024.0 MB.
 */
import { expect, test } from 'vitest'
import { type ByteSizeOptions, formatByteSize } from '../byteSize'

test.each<[number, ByteSizeOptions, string]>([
  [1023, {}, '1023 B'],
  [1536, {}, '1.5 KB'],
  [1.25 * 2 ** 30, {}, '1.25 GB'],
  [2 ** 30, { largest: 'MB' }, '1024.0 MB'],
  [100, { smallest: 'KB', wholeKilobytes: true }, '1 KB'],
  [50_000, { smallest: 'MB', gap: '' }, '0.0MB'],
])('%d bytes with %o read %s', (bytes, options, text) => {
  expect(formatByteSize(bytes, options)).toBe(text)
})
