/*
 * Renders card backs to static HTML and compares the words left after the markup is gone. Card
 * fields pass through `cardToBackDetail` and the component, so the reading of stored JSON is
 * tested along with the layout. Section ids stay in the text as brackets, which lets one string
 * prove both the order and the place of each sentence.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { makeCard } from '../../../../tests/fixtures/card'
import type { Card } from '../../../db/database'
import { CardBackDetail } from '../CardBackDetail'
import { cardToBackDetail } from '../cardBackData'

/**
 * Spaces and capitals differ from the sentence in the first case, so the two match only once
 * normalised.
 */
const flow = { pos: 'n.', text: '水流', example: ' so we  BEAT on. ', exampleTranslation: '奋力' }
const power = { pos: 'n.', text: '电流', example: 'A current flows.', exampleTranslation: '通电' }
/**
 * Has neither part of speech nor translation, which is why a dash stands before it in the second
 * case.
 */
const now = { pos: '', text: '当前的', example: 'The current one.' }

const links = JSON.stringify([
  { type: 'syn', label: '近义', fg: 'red', bg: 'blue', items: [{ word: 'flow', note: '常用' }] },
])

/** The words that the back shows, with the sections in brackets. */
function wordsOf({ defs, ...fields }: Partial<Card> & { defs?: object[] }, props = {}): string {
  // Stays undefined without `defs`. A case can also pass `definitions` as a raw string, since the
  // fields are spread after it; the last case does so with broken JSON.
  const definitions = defs && JSON.stringify(defs)
  const data = cardToBackDetail(makeCard({ id: 1, word: 'current', definitions, ...fields }))
  return textOf(renderToStaticMarkup(<CardBackDetail data={data} {...props} />))
}

function textOf(html: string): string {
  // Has to come before the tags are removed, because the id exists only as an attribute. The match
  // runs to the end of the title, so the expected strings don't depend on the labels.
  const text = html.replace(/<section[^>]*data-section-id="(\w+)">.*?<\/h2>/g, '[$1] ')
  // Tags become spaces, so that words of neighbouring elements don't run together.
  return text
    .replace(/<[^>]*>/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
}

test.each<[string, Parameters<typeof wordsOf>, string]>([
  [
    'an example that is the sentence from the book lends it its translation',
    [{ defs: [flow], contextSentence: 'So we beat on.', source: 'Gatsby' }],
    '[definitions] n. 水流 [context] So we beat on. 奋力 ——《 Gatsby 》',
  ],
  [
    'several examples tell their senses',
    [{ defs: [power, now] }],
    '[definitions] n. 电流 当前的 [usage] n. 电流 A current flows. 通电 — 当前的 The current one.',
  ],
  [
    'the example of a card from a book belongs to the book',
    [{ example: 'So we beat on.', source: 'Gatsby' }],
    '[context] So we beat on. ——《 Gatsby 》',
  ],
  [
    'the example of a card from the dictionary is for use',
    [{ example: 'So we beat on.', source: '词典', notes: 'a\nb' }],
    '[usage] So we beat on. [notes] a b',
  ],
  [
    'the user chooses the order',
    [
      { defs: [now], wordLinks: links, notes: 'a' },
      { order: ['notes', 'links'], hidden: ['notes'] },
    ],
    '[links] 近义 flow 常用',
  ],
  [
    'an empty order is the usual one',
    [{ defs: [{ ...now, example: '' }], notes: 'a' }, { order: [] }],
    '[definitions] 当前的 [notes] a',
  ],
  ['nothing to show', [{ wordLinks: '[{"items":[]}]', definitions: '{' }], ''],
])('%s', (_, card, words) => {
  expect(wordsOf(...card)).toBe(words)
})

test('a saved sentence leads to its own book', () => {
  // The title here differs from the card's `source`, and the one of the place must win.
  const place = { text: 'It ran.', bookId: 2, cfi: '/6', bookTitle: 'Emma', inflection: 'ran' }
  const card = makeCard({ id: 1, word: 'run', source: 'Gatsby', contextSentence: 'It ran.' })
  const data = cardToBackDetail(card, [place])
  const html = renderToStaticMarkup(<CardBackDetail data={data} onViewInBook={() => {}} />)
  // The space before the full stop is left by the tag that closes the mark around "ran".
  expect(textOf(html)).toBe('[context] It ran . ——《 Emma 》 查看上下文 ›')
})
