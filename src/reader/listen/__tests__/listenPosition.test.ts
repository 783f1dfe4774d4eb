/*
 * Checks how a stored listening place is read back, and how it is matched to a section's sentences
 * when their numbering may have shifted.
 */
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import { parseTtsPosition, resolveSavedSentence, ttsAnchorOf } from '../listenPosition'

// Two forms are accepted: JSON with an anchor, and "section:sentence", which yields an empty
// anchor. Negative or fractional numbers and broken JSON give null instead of throwing.
test.each([
  ['{"s":2,"n":5,"a":"Call me"}', { sectionIndex: 2, sentenceIndex: 5, anchor: 'Call me' }],
  ['3:17', { sectionIndex: 3, sentenceIndex: 17, anchor: '' }],
  ['{"s":-1,"n":5}', null],
  ['3:1.5', null],
  ['{"s":', null],
])('the stored position %s', (text, position) => {
  expect(parseTtsPosition(text)).toEqual(position)
})

const sentences = [
  'One.',
  'The keeper climbed the   stairs of the tower.',
  'Three.',
  'I asked.',
  'He slept.',
  'Rain fell.',
  'I asked.',
].map((text, index) => ({ text, cfi: `cfi-${index}` }))

// Among equal texts the nearest number wins: 5 is two away from 3 but one from 6, so it gives
// cfi-6, while 4 gives cfi-3.
test.each([
  ['the anchor wins over a shifted index', ttsAnchorOf(sentences[1]!.text), 2, 'cfi-1'],
  ['a lost anchor falls back to the index', 'Gone', 2, 'cfi-2'],
  ['neither is found', 'Gone', 9, undefined],
  ['of two alike, the one with the saved number', 'I asked.', 6, 'cfi-6'],
  ['of two alike, the later one that is nearer', 'I asked.', 5, 'cfi-6'],
  ['of two alike, the earlier one that is nearer', 'I asked.', 4, 'cfi-3'],
  ['of two alike, the last one for a number beyond the end', 'I asked.', 99, 'cfi-6'],
])('%s', (_, anchor, sentenceIndex, cfi) => {
  expect(resolveSavedSentence({ sectionIndex: 0, sentenceIndex, anchor }, sentences)?.cfi).toBe(cfi)
})
