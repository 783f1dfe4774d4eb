/*
 * Checks how a readable front is drawn from note fields and how cards get their word. Field HTML
 * is first reduced to plain text, then a field is chosen by name or by what the card shows. Cards
 * that share the resulting word are numbered.
 */
import { expect, test } from 'vitest'
import { cardWordOf, numberDuplicateCardWords } from '../cardWords'
import { frontPlainText, frontTextFromNoteFields } from '../noteFront'

// Only the first line with text counts, entities are decoded once, and an impossible character
// number stays as written.
test.each([
  ['run /rʌn/ [v.]', 'run'],
  ['[sound:a.mp3]<b>/rʌn/</b><br/>run<div>x</div>', 'runx'],
  ['http://x.test/a.png"\r\nrock &amp;amp; roll&nbsp;', '"'],
  ['R&amp;lt;&#66;&#99999999;', 'R&lt;B&#99999999;'],
  ['see {{c1::it::what}} {{c2::run}}', 'see it run'],
  ['  ', ''],
])('the field %j reads as %j', (html, text) => {
  expect(frontPlainText(html)).toBe(text)
})

test.each([
  [['Word', 'Audio'], ['run', 'x'], 'run'],
  [['Sound Word', 'Front'], ['x', 'run'], 'run'],
  [['Word', 'Meaning'], ['[sound:run.mp3]', '跑'], '跑'],
  [null, ['', 'run'], 'run'],
  [['单词列表', '单词'], ['x', 'run'], 'run'],
  [[], [], ''],
])('a note with fields %j and values %j has the front %j', (names, values, front) => {
  expect(frontTextFromNoteFields(names, values)).toBe(front)
})

test('without a word field a note has the front that its card shows', () => {
  const values = ['B4-CH12:84', 'to run', '跑']
  expect(frontTextFromNoteFields(['Id', 'En', 'Zh'], values, ['', 'to run'])).toBe('to run')
  expect(frontTextFromNoteFields(['Id', 'En', '单词'], values, ['to run'])).toBe('跑')
})

test.each(['<', '<br', '[sound:', '[', '/ ', '{{c1::', '&#1', ' \n'])(
  'the time to read a text full of %j grows with its length',
  (piece) => {
    // Nothing is asserted: a pattern that backtracks over 300,000 pieces would run into the test's
    // time limit.
    const text = `a${piece.repeat(300_000)}`
    frontPlainText(text)
    cardWordOf({ front: text })
  },
)

test('cards are numbered when they share their word', () => {
  const fronts = ['[sound:run.mp3]run', '/rʌn/<br>run', 'Run', '/x/']
  // Ids fall as the list goes on, so the numbers follow the ids: 8 gets 1 and 9 gets 2.
  const cards = fronts.map((front, i) => ({ id: 9 - i, front }))
  expect(cards.map(cardWordOf)).toEqual(['run', 'run', 'Run', '/x/'])
  expect(cardWordOf({ word: ' dash ', front: 'x' })).toBe('dash')
  expect(numberDuplicateCardWords(cards)).toEqual(
    new Map([
      [8, 1],
      [9, 2],
    ]),
  )
})
