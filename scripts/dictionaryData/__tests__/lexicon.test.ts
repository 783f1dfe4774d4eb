/*
 * Fixes the text format of the lexicon: what a well-formed entry becomes, and which faults stop
 * the parser. The texts are given inline with a made-up file name, so that the places in results
 * and messages can be checked too. The last test passes a parsed lexicon on to the reader of
 * everyday terms, which checks its own list against it.
 */
import { expect, test } from 'vitest'
import { readEverydayTerms } from '../everydayTerms'
import { parseLexicon } from '../lexicon'

test('an entry holds its parts of speech, renderings and example', () => {
  // The remark and the empty line count as lines, which is why "duck" is at some.txt:3.
  const text = `# A remark

duck | n. 鸭子；野鸭 | v. 低头躲开
  "A duck!" she said. “一只鸭子！”她说。
involved > involve | adj. 复杂的
`
  expect([...parseLexicon(text, 'some.txt')]).toEqual([
    [
      'duck',
      {
        place: 'some.txt:3',
        spelling: 'duck',
        parts: [
          { pos: 'n.', renderings: ['鸭子', '野鸭'] },
          { pos: 'v.', renderings: ['低头躲开'] },
        ],
        example: { en: '"A duck!" she said.', zh: '“一只鸭子！”她说。' },
      },
    ],
    [
      'involved',
      {
        place: 'some.txt:5',
        spelling: 'involved',
        formOf: 'involve',
        parts: [{ pos: 'adj.', renderings: ['复杂的'] }],
      },
    ],
  ])
})

test.each([
  ['鸭子 | n. 鸭子', 'no headword'],
  ['duck', 'no rendering'],
  ['duck | 鸭子', 'no part of speech'],
  ['duck | noun 鸭子', 'no part of speech'],
  ['duck | n. 鸭子 | n. 野鸭', 'part of speech twice'],
  ['duck | n. 鸭子；', 'empty rendering'],
  ['duck | n. 鸭子issue', 'Latin letters'],
  ['duck | n. 一种会游泳的水鸟儿', 'long rendering'],
  ['ducks > goose', "doesn't find"],
  ['duck | n. 鸭子\nDuck | v. 低头', 'second entry'],
  ['duck | n. 鸭子\n  A swan is swimming. 一只天鹅在游泳。', 'without "duck"'],
  ['duck | n. 鸭子\n  A duck is swimming.', 'no sentence with its Chinese'],
  ['duck | n. 鸭子\n  I like duck. 我喜欢duck。', 'Latin letters'],
  ['  A duck is swimming. 一只鸭子在游泳。', 'without a headword'],
])('the faulty lines %j are refused: %s', (lines, reason) => {
  const lastLine = `some.txt:${lines.split('\n').length}: `
  expect(() => parseLexicon(lines, 'some.txt')).toThrow(lastLine)
  expect(() => parseLexicon(lines, 'some.txt')).toThrow(reason)
})

test('an everyday term needs an English word of the lexicon', () => {
  // With "duck" as the only headword, the list soon names a word that is missing. The pattern
  // accepts any line number, so the list can be reordered.
  expect(() => readEverydayTerms(parseLexicon('duck | n. 鸭子', 'some.txt'))).toThrow(
    /^lists\/everydayTerms\.txt:\d+: the lexicon has no "/,
  )
})
