/*
 * Checks `inflateFont` against data packed by Node's zlib, both intact and broken.
 */
import { deflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { inflateFont } from '../inflate'

test.each([0, 3, 70_000, 300_000])('inflates a font of %i bytes', (length) => {
  const font = Uint8Array.from({ length }, (_, i) => (i * i) >> 3)
  // Level 0 stores bytes unpacked in blocks of at most 65,535, so the two longer fonts also test
  // the step from block to block.
  for (const level of [0, 6] as const) {
    expect(inflateFont(deflateSync(font, { level })).join()).toBe(font.join())
  }
})

test('refuses a font that is damaged or swells until it fills the memory', () => {
  const bomb = deflateSync(new Uint8Array(80 * 1024 * 1024), { level: 1 })
  expect(() => inflateFont(bomb)).toThrow('too large')
  expect(() => inflateFont(bomb.subarray(0, 3000))).toThrow()
  expect(() => inflateFont(new Uint8Array(20))).toThrow()
})
