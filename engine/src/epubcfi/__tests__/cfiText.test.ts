/*
 * Checks CFIs purely as text, without any document: reading and writing, joining and collapsing,
 * ordering, and conversion from another reader's positions. The cases pin exact strings, so a
 * change to escaping or to the way a range shares its parent shows up as a different string.
 */
import { expect, test } from 'vitest'
import {
  collapse,
  compare,
  fake,
  fromCalibreHighlight,
  fromCalibrePos,
  joinIndir,
  parse,
} from '../../epubcfi'
import { buildRange } from '../range'
import { cfiToString } from '../write'

test.each([
  'epubcfi(/6/4!/4/2/1:5)',
  'epubcfi(/6/14!/4,/2[CHP4]/1:1,/16/1:43)',
  'epubcfi(/4/2[a^]b;s=a]/1:3)',
  'epubcfi(/1:5[;s=a])',
  'epubcfi(/4~23.5@10:20:30)',
  'epubcfi(/4/3:2[one^,two,^^^(^)^;^=])',
  'epubcfi(/6/4!/4/2/1:0,,)',
])('%s is written back as it was read', (cfi) => {
  expect(cfiToString(parse(cfi))).toBe(cfi)
})

// Here the written form differs from the input: a missing wrapper is added, blanks go, and a bare
// bracket inside an assertion comes back as "^[". The offset in /4/2:7 is lost because slot 2
// holds an element, not text.
test.each([
  ['/6/4!/4/2/1:5', 'epubcfi(/6/4!/4/2/1:5)'],
  ['epubcfi(/6/4)!/4/2', 'epubcfi(/6/4!/4/2)'],
  [' /4 /2[[x]y]:3', 'epubcfi(/4/2[^[x])'],
  ['/4/3:1[a;x=1;s=b', 'epubcfi(/4/3:1[a])'],
  ['/4/2:7', 'epubcfi(/4/2)'],
  ['/4~1.2.3', 'epubcfi(/4~1.2)'],
])('%s is read leniently', (text, written) => {
  expect(cfiToString(parse(text))).toBe(written)
})

test('an assertion is an id only right behind its step', () => {
  expect(parse('/4[id]/3:2[before,after;s=a;x=1]')).toEqual([
    [
      { index: 4, id: 'id' },
      { index: 3, offset: 2, text: ['before', 'after'], side: 'a' },
    ],
  ])
})

test('a range joins its parent with each end', () => {
  const cfi = 'epubcfi(/6/14!/4,/2[CHP4]/1:1,/16/1:43)'
  expect(collapse(cfi)).toBe('epubcfi(/6/14!/4/2[CHP4]/1:1)')
  expect(collapse(cfi, true)).toBe('epubcfi(/6/14!/4/16/1:43)')
  expect(joinIndir('epubcfi(/6/4)', 'epubcfi(/4/2,/1:5,/1:9)')).toBe('epubcfi(/6/4!/4/2,/1:5,/1:9)')
})

// Steps shared by both ends become the parent. /1:5 and /1:9 differ in offset, so that step stays
// in each end, while equal points leave both ends empty. Two ranges give the start of the first
// and the end of the second.
test.each([
  ['/6/4!/4/2/1:5', '/6/4!/4/2/1:9', 'epubcfi(/6/4!/4/2,/1:5,/1:9)'],
  ['/6/4!/4/2/1:5', '/6/4!/4/6/3:2', 'epubcfi(/6/4!/4,/2/1:5,/6/3:2)'],
  ['/6/4!/4/2/1:0', '/6/4!/4/2/1:0', 'epubcfi(/6/4!/4/2/1:0,,)'],
  ['/4,/2/1:1,/4/1:2', '/4,/6/1:1,/8/1:2', 'epubcfi(/4,/2/1:1,/8/1:2)'],
])('the range from %s to %s', (from, to, range) => {
  expect(buildRange(from, to)).toBe(range)
})

test('reading order', () => {
  // Steps compare as numbers, so 9 precedes 10. /6/6!/4 against /6/8 is settled in the first
  // level, before the missing second level could raise an error.
  const inOrder = [
    '/6/4!/4/2',
    '/6/4!/4/2/1:5',
    '/6/4!/4/2,/1:5,/1:7',
    '/6/4!/4/2,/1:5,/1:9',
    '/6/4!/4/9/1:1',
    '/6/4!/4/10/1:5',
    '/6/6!/4',
    '/6/8',
  ]
  for (const [i, a] of inOrder.entries()) {
    for (const [j, b] of inOrder.entries()) expect(compare(a, b)).toBe(Math.sign(i - j) || 0)
  }
  // A missing offset or index is compared as NaN, which is neither less nor greater.
  expect(compare('/4/2/1', '/4/2/1:5')).toBe(0)
  expect(compare('/4/', '/4/8')).toBe(0)
  expect(() => compare('/6/4!/4', '/6/4')).toThrow()
})

test.each([
  ['a level without a step', () => parse('/6/4!:5')],
  ['the end of a range with one comma', () => collapse('/4,/2', true)],
  ['the section of an empty level', () => fake.toIndex([])],
  ['a bookmark that is a range', () => fromCalibrePos('/4,/2,/6')],
])('%s is an error', (_, act) => {
  expect(act).toThrow()
})

test('positions of another reader become this system’s own', () => {
  // Step 8 moves behind /6 and the /2 after it is dropped. Index 3 below gives the same section:
  // (3 + 1) * 2 = 8.
  expect(fromCalibrePos('epubcfi(/8/2/4/2/1:10)')).toBe('epubcfi(/6/8!/4/2/1:10)')
  expect(
    fromCalibreHighlight({ spine_index: 3, start_cfi: '/2/4/2/1:5', end_cfi: '/2/4/2/1:17' }),
  ).toBe('epubcfi(/6/8!/4/2,/1:5,/1:17)')
})
