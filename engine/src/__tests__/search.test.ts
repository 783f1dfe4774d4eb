/*
 * Checks the text search over a list of strings that is read as one continuous text. Each result
 * gives a range, as text index and offset for both ends, and an excerpt.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { type SearchOptions, search } from '../search'

afterEach(() => vi.restoreAllMocks())

function found(texts: string[], query: string, options?: SearchOptions) {
  return [...search(texts, query, options)].map(({ range, excerpt }) => [
    range.startIndex,
    range.startOffset,
    range.endIndex,
    range.endOffset,
    excerpt.match,
  ])
}

const accent = { sensitivity: 'accent' } as const
const word = { granularity: 'word' } as const

// A match that ends at a border is placed differently by the two ways of searching: plain search
// ends it at the start of the next text that isn't empty, [2, 0], the search by letters at [0, 3].
// Offsets always refer to the original strings. `İ` becomes two units in lower case, so 'zmi'
// would be found at 7 there, but is reported at 4.
test.each<[string, string[], string, SearchOptions | undefined, unknown[][]]>([
  ['case and accents do not matter', ['A cafe'], 'CAFÉ', undefined, [[0, 2, 0, 6, 'cafe']]],
  ['only case does not matter', ['cafe café'], 'CAFÉ', accent, [[0, 5, 0, 9, 'café']]],
  [
    'case matters',
    ['Café cafe Cafe'],
    'Cafe',
    { sensitivity: 'variant' },
    [[0, 10, 0, 14, 'Cafe']],
  ],
  [
    'matches overlap',
    ['aaa'],
    'aa',
    accent,
    [
      [0, 0, 0, 2, 'aa'],
      [0, 1, 0, 3, 'aa'],
    ],
  ],
  [
    'across three texts',
    ['the re', 'sili', 'ence'],
    'resilience',
    undefined,
    [[0, 4, 2, 4, 'resilience']],
  ],
  ['up to a border, plain', ['one', '', 'two'], 'one', accent, [[0, 0, 2, 0, 'one']]],
  ['up to a border, by letters', ['one', '', 'two'], 'one', undefined, [[0, 0, 0, 3, 'one']]],
  ['up to the end', ['one', 'two', ''], 'two', accent, [[1, 0, 1, 3, 'two']]],
  [
    'white space and soft hyphens',
    ['a  b', '\n c', 'o\u00ADp'],
    'b cop',
    undefined,
    [[0, 3, 2, 3, 'b\n cop']],
  ],
  ['whole words', ['concatenate the cat'], 'cat', word, [[0, 16, 0, 19, 'cat']]],
  ['parts of words', ['concatenate'], 'cat', undefined, [[0, 3, 0, 6, 'cat']]],
  ['letters that grow in lower case', ['İİ İzmir', 'İ'], 'zmi', accent, [[0, 4, 0, 7, 'zmi']]],
  ['a letter that grew itself', ['x İ', 'y'], 'i', accent, [[0, 2, 1, 0, 'İ']]],
  ['nothing to search', [], 'a', undefined, []],
])('%s', (_, texts, query, options, expected) => {
  expect(found(texts, query, options)).toEqual(expected)
})

test('a language tag that the platform rejects is searched as English', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // `en_US` has an underscore, which Intl rejects with an error. Both sensitivities are tried, as
  // they are searched in different ways.
  for (const sensitivity of ['accent', 'base'] as const) {
    expect(found(['One'], 'one', { locales: 'en_US', sensitivity })).toHaveLength(1)
  }
})

test('an excerpt holds up to 50 units on each side and never half a character', () => {
  // The 50th unit on either side falls into the middle of the fox, which takes two units, so the
  // excerpt stops at 49 letters.
  const before = `${'a'.repeat(9)}🦊${'b'.repeat(49)}`
  const after = `${'c'.repeat(49)}🦊`
  const [result] = search([`${before}word${after}`], 'word')
  expect(result?.excerpt).toEqual({
    pre: `…${'b'.repeat(49)}`,
    match: 'word',
    post: `${'c'.repeat(49)}…`,
  })
  const [short] = search(['  a \n b word c '], 'word')
  // Runs of blanks shrink to one and the outer ends are trimmed. Nothing was cut off, so there is
  // no ellipsis.
  expect(short?.excerpt).toEqual({ pre: 'a b ', match: 'word', post: ' c' })
})
