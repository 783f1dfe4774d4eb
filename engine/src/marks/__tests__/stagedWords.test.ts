/*
 * Checks which places of a text StagedWords finds for saved words, and how the count of a word
 * becomes its level.
 */
import { expect, test } from 'vitest'
import { StagedWords } from '../stagedWords'

const found = (saved: string[], text: string) =>
  new StagedWords(saved.map((word) => ({ word })))
    .matchesIn(text)
    .map((m) => text.slice(m.start, m.end))

// At the same place the word saved first wins: "run" before "run-up" finds "run", the other order
// finds "run-up". Straight and curly apostrophes are equal, and the ends of contractions such as
// ’re are no words.
test.each([
  [['apple'], "Apple, APPLE; apple2 apple_pie apple's", ['Apple', 'APPLE', 'apple']],
  [['run', 'run-up'], 'a run-up', ['run']],
  [['run-up', 'run'], 'a run-up, a run', ['run-up', 'run']],
  [['white whale'], 'the White Whale, white  whale', ['White Whale']],
  [["don't", 'o’clock'], "Don’t, don't; o'clock", ['Don’t', "don't", "o'clock"]],
  [
    ['ship', 'haven', 're', 'won'],
    'the ship’s haven; they haven’t won, they’re',
    ['ship', 'haven', 'won'],
  ],
  [['ship', 're'], "'Ship ahoy!'", ['Ship']],
  [['ship', 're'], '’re on a ship', ['ship']],
  [["'tis", 'café'], "'Tis a café, cafés", ["'Tis", 'café']],
  [['a.b', '...'], 'a.b axb ...', ['a.b']],
  [['caf', 'constructor'], 'café constructor', ['constructor']],
  [['ship', 'whale'], 'whale鲸鱼，这是ship的意思', ['whale', 'ship']],
])('%j in %j', (saved, text, matches) => {
  expect(found(saved, text)).toEqual(matches)
})

test('the level follows the highest count of a word', () => {
  const counts = [undefined, 2, 3, 5, 6, 10, 14, 15]
  const levels = counts.map((count) => {
    // The second entry is the same word once trimmed and lowercased; lacking a count, it must not
    // lower the level of the first.
    const entries = [{ word: 'ship', count }, { word: ' Ship ' }]
    return new StagedWords(entries).matchesIn('ship')[0]!.level
  })
  expect(levels).toEqual([1, 1, 2, 2, 3, 4, 4, 5])
})
