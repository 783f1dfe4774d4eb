/*
 * Checks the conversion between book fractions and sections. The sizes that count add up to 3000 +
 * 9000 = 12000.
 */
import { expect, test } from 'vitest'
import { SectionProgress } from '../progress'

const sections = [{ size: 3000 }, { size: 5000, linear: 'no' }, { size: 9000 }]
const progress = new SectionProgress(sections, 1500, 1600)

test('a section outside the reading order weighs nothing', () => {
  expect(progress.sectionFractions).toEqual([0, 0.25, 0.25, 1])
})

// 0.5 is 6000 units, 3000 into the last section's 9000. A fraction on a border belongs to the
// section that starts there.
test.each([
  [-1, 0, 0],
  [0.125, 0, 0.5],
  [0.25, 2, 0],
  [0.5, 2, 1 / 3],
  [1 - Number.EPSILON / 2, 2, 1],
  [1, 2, 1],
])('the book fraction %f lies in section %i at %f', (fraction, index, inside) => {
  const [section, rest] = progress.getSection(fraction)
  expect(section).toBe(index)
  expect(rest).toBeCloseTo(inside)
})

test('the book fraction marks the end of the visible page', () => {
  // The page ends at 3000 + 0.75 × 9000 = 9750, or 0.8125. Locations take 1500 units each; the
  // time left is 4500 / 1600, counted from the page's start.
  expect(progress.getProgress(2, 0.5, 0.25)).toEqual({
    fraction: 0.8125,
    section: { current: 2, total: 3 },
    location: { current: 5, next: 6, total: 8 },
    time: { section: 2.8125, total: 2.8125 },
  })
})
