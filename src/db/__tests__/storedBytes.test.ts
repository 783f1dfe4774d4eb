/*
 * Checks that holdsBytes treats a stored buffer and a stored blob alike; 1, 2 must not match 1, 2,
 * 3, so a common beginning is not enough.
 */
import { expect, test } from 'vitest'
import { holdsBytes } from '../storedBytes'

test.each([
  ['a buffer', (bytes: Uint8Array<ArrayBuffer>) => bytes.buffer],
  ['a blob', (bytes: Uint8Array<ArrayBuffer>) => new Blob([bytes])],
])('%s is compared byte by byte', async (_, store) => {
  const stored = store(new Uint8Array([1, 2]))
  expect(await holdsBytes(stored, new Uint8Array([1, 2]))).toBe(true)
  expect(await holdsBytes(stored, new Uint8Array([1, 3]))).toBe(false)
  expect(await holdsBytes(stored, new Uint8Array([1, 2, 3]))).toBe(false)
})
