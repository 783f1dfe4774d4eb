/*
 * Checks the page arithmetic with small invented books and measured novels: density taken from
 * displayed sections, estimates made beforehand, and books without weight.
 */
import { expect, test } from 'vitest'
import { SectionProgress } from '../../progress'
import { bookPages, estimatePages, expectPages, type PageNumbers } from '../pageNumbers'

/**
 * By size the sections take a quarter, a quarter, nothing and half of the book.
 */
const sections = [{ size: 15000 }, { size: 15000 }, { size: 0, linear: 'no' }, { size: 30000 }]
const { sectionFractions } = new SectionProgress(sections, 1500, 1600)

function report(numbers: PageNumbers, index: number, current: number, total: number) {
  const place = { index, sectionCount: 4, chapter: { current, total }, measured: true }
  return bookPages(numbers, sectionFractions, place)
}

test('unread sections are as dense as those that were displayed', () => {
  const numbers: PageNumbers = { total: null, visited: new Map() }
  // One counted page plus 75 for the other three quarters; the density of a single page would have
  // given only 4.
  expect(report(numbers, 0, 1, 1).total).toBe(76)
  // Ten pages in a quarter of the book make 40 in all.
  expect(report(numbers, 0, 1, 10).total).toBe(40)
  expect(report(numbers, 1, 3, 10)).toEqual({ current: 13, total: 40 })

  // The same record goes on with an estimate of 10, 10, 0 and 15 pages. Once the last section
  // turns out to have 20, the total rises from 35 to 40.
  numbers.estimate = estimatePages(sections, [0, 0, 0, 2])
  const fractions = [0, 10 / 35, 20 / 35, 20 / 35, 1]
  expect(numbers.estimate).toEqual({ fractions, total: 35, plates: [] })
  expect(report(numbers, 1, 10, 10)).toEqual({ current: 20, total: 35 })
  expect(report(numbers, 3, 1, 20)).toEqual({ current: 21, total: 40 })
  expect(report(numbers, 3, 20, 20)).toEqual({ current: 40, total: 40 })
})

// Markup bytes of whole novels, and the pages they came to when all of them had been displayed.
test.each([
  ['a phone', { width: 390, height: 844, typeSize: 18 }, 638_000, 705],
  ['large type', { width: 390, height: 844, typeSize: 24 }, 633_000, 1297],
  ['a wide window', { width: 1280, height: 800, typeSize: 18 }, 201_000, 86],
  ['a tablet', { width: 800, height: 1280, typeSize: 18 }, 638_000, 251],
])('a novel is expected to have nearly its number of pages on %s', (_, page, bytes, pages) => {
  // The deviation is relative: for 705 pages, results from about 635 to 775 pass.
  expect(Math.abs(expectPages(bytes, page) / pages - 1)).toBeLessThan(0.1)
})

// Eight pages in one hundredth of the book would mean 800 by density alone, yet the total has to
// stay between 350 and 450.
test('a first chapter of another kind hardly moves the total', () => {
  const numbers: PageNumbers = { total: null, visited: new Map(), expected: 400 }
  const sizes = [0, 0.01, 0.5, 1]
  const preface = { index: 0, sectionCount: 3, chapter: { current: 1, total: 8 }, measured: true }
  expect(Math.abs(bookPages(numbers, sizes, preface).total - 400)).toBeLessThan(50)
})

test('a book without any weight is one page', () => {
  const numbers: PageNumbers = { total: null, visited: new Map() }
  // The NaN below is what dividing by a total size of zero yields; it must not reach the page
  // numbers.
  const place = { index: 0, sectionCount: 1, chapter: { current: 1, total: 1 }, measured: false }
  expect(estimatePages([{}], [3])).toBeUndefined()
  expect(bookPages(numbers, [0, Number.NaN], place)).toEqual({ current: 1, total: 1 })
})
