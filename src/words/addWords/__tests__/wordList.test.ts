/*
 * Checks how pasted text is split into words and how candidate groups are reduced to their first
 * senses.
 */
import { expect, test } from 'vitest'
import { joinGlosses, sensesFromCandidates, splitWordList } from '../wordList'

// The word "constructor" would go missing if seen words were kept as keys of a plain object, which
// inherits that name.
test.each([
  [
    'apple, Apple；banana、take off\r\nAPPLE\tconstructor',
    ['apple', 'banana', 'take off', 'constructor'],
  ],
  [' ,；\n', []],
])('the words of %j', (text, words) => {
  expect(splitWordList(text)).toEqual(words)
})

test('each part of speech gives its first sense, with what its example has', () => {
  const group = { posLabel: '', definitions: ['苹果', '苹果公司'], examples: [] }
  const groups = [
    { ...group, pos: 'n.', examples: [{ en: 'An apple.' }, { en: 'Two.', zh: '两个。' }] },
    { ...group, pos: 'v.', definitions: [] },
    { ...group, pos: 'adj.', definitions: ['苹果的'] },
  ]
  // The verb group has no definition and disappears. The noun's second example is ignored, so its
  // translation isn't borrowed.
  expect(sensesFromCandidates(groups)).toEqual([
    { pos: 'n.', text: '苹果', exampleEn: 'An apple.' },
    { pos: 'adj.', text: '苹果的' },
  ])
  expect(joinGlosses(groups)).toBe('苹果；苹果的')
})
