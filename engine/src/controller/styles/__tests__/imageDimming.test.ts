/*
 * Checks the brightness factor for pictures by page colour: 0.8 on the dark ones, 0.92 on a light
 * tint, null for near-white and for strings such as black or #12345.
 */
import { expect, test } from 'vitest'
import { getImgDim } from '../imageDimming'

test.each([
  ['#1A1A1A', 0.8],
  ['#1a1a1a80', 0.8],
  ['#f4ecd8', 0.92],
  ['#fff', null],
  ['#333', 0.8],
  ['#fafafa', null],
  ['black', null],
  ['#12345', null],
])('a page of %s dims pictures to %s', (color, factor) => {
  expect(getImgDim(color)).toBe(factor)
})
