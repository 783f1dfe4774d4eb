/*
 * Checks phrase detection on short selections and the building of card payloads from a hand-made
 * dictionary entry. The payload tests share `book`, `selected` and `shown`, and each varies only
 * the part it is about, by a spread copy or another AI answer.
 */
import { expect, test } from 'vitest'
import type { AiParseResult } from '../../../ai/parse/aiParseTypes'
import { detectPhrase } from '../phraseChunker'
import { buildQuickCardPayload } from '../quickCardPayload'
import type { ShownEntry } from '../shownEntry'

// The full stop of "give up." is trimmed before matching. Each pattern ends in a particle or a
// noun, so "house the old" fits none.
test.each([
  ['give up.', { text: 'give up', kind: 'verb-particle' }],
  ['make a decision', { text: 'make a decision', kind: 'collocation' }],
  ['the old wooden house', { text: 'the old wooden house', kind: 'noun-chunk' }],
  ['house the old', null],
])('the phrase in %j', async (text, phrase) => {
  expect(await detectPhrase(text)).toEqual(phrase)
})

const book = { id: 1, title: 'Emma' }
const selected = { text: 'Up', contextText: 'Up it went.' }
const shown: ShownEntry = {
  word: 'up',
  entry: {},
  posGroups: [
    {
      pos: 'adv',
      posLabel: '副词',
      definitions: ['向上', '<b> & 起来'],
      examples: [{ en: 'Go up.', zh: '上去。' }],
    },
  ],
  phonetic: 'ʌp',
  candidates: [],
}

test('a name keeps its capital on the card', () => {
  const name = { ...shown, word: 'Gatsby' }
  expect(buildQuickCardPayload(book, selected, name, null)).toMatchObject({ word: 'Gatsby' })
})

test("a dictionary's text is no markup on the card", () => {
  // `meaning` is HTML and joins both definitions, while `selection` takes the first sense alone.
  expect(buildQuickCardPayload(book, selected, shown, null)).toMatchObject({
    meaning: '<p><i>副词.</i> 向上；&lt;b&gt; &amp; 起来</p>',
    extraExample: 'Go up. — 上去。',
    selection: { pos: 'adv', text: '向上', exampleEn: 'Go up.' },
  })
})

test("without an AI's answer the card keeps the dictionary's part of speech", () => {
  // This meaning merely repeats the first candidate, which does not count as an answer, so the
  // dictionary's sense is used.
  const unanswered = { pos: '', meaning: '向上' } as AiParseResult
  const looked = { ...shown, candidates: [{ pos: 'adv', posLabel: '副词', meaning: '向上' }] }
  expect(buildQuickCardPayload(book, selected, looked, unanswered)).toMatchObject({
    pos: 'adv',
    selection: { pos: 'adv', text: '向上' },
  })
})

test("the AI's meaning comes first, without a part of speech for a particle", () => {
  // "up" is a particle, so the "adv" given here must not reach the card.
  const ai = { pos: 'adv', meaning: '升起' } as AiParseResult
  expect(buildQuickCardPayload(book, selected, shown, ai)).toMatchObject({
    definition: '[{"pos":"","text":"升起"}]',
    selection: { text: '升起', exampleEn: 'Up it went.' },
  })
})
