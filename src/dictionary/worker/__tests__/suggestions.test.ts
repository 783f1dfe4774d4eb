/*
 * Checks which words are suggested for a Chinese term, for a partly typed or misspelt English
 * word, and in what order Chinese candidates are ranked. Each case builds its own small dictionary
 * from a word list, and compares words in order. Prefix and fuzzy suggestions are judged together,
 * while ranking is tested both on queried candidates and on a list written by hand.
 */
import { expect, test } from 'vitest'
import { loadNodeSqlite } from '../../../../scripts/nodeSqlite'
import { smallDictionary } from '../../../../tests/fixtures/dictionary'
import { EVERYDAY_PROMINENCE, GIVEN_PROMINENCE } from '../../chineseText'
import { rankZhCandidates } from '../../suggestionRanking'
import { prepareQueries } from '../queries'
import { fuzzySuggestions, prefixSuggestions, zhPrefixCandidates } from '../suggestions'

const plainWord = (word: string, t: string) => {
  // The term is whatever follows the first space: "n. 油" gives 油. A gloss with a second space
  // would be cut short there.
  const [, term = ''] = t.split(' ')
  return { word, t, chineseTerms: new Map([[term, GIVEN_PROMINENCE]]) }
}

const WORDS = [
  plainWord('badminton', 'n. 羽毛球'),
  plainWord('climb', 'v. 爬'),
  plainWord('glasses', 'n. 眼镜'),
  plainWord('hit', 'v. 打'),
  plainWord('oil', 'n. 油'),
  plainWord('strip', 'n. 条'),
  plainWord('tree', 'n. 树'),
  plainWord('water', 'n. 水'),
  plainWord('wear', 'v. 戴'),
  { word: 'bespectacled', t: 'adj. 戴眼镜的', chineseTerms: new Map([['戴眼镜的', 150]]) },
  { word: 'thundershower', t: 'n. 雷阵雨', chineseTerms: new Map([['雷阵雨', 150]]) },
]

// The parts of a term count only in some cases: 爬树 gives both climb and tree, but 油条 gives neither
// oil nor strip, and 打车 does not give hit. For 戴眼镜, bespectacled is left out although its term
// begins with those characters.
test.each([
  ['a verb and its object', '打羽毛球', ['badminton', 'hit']],
  ['a verb and its object of one character each', '爬树', ['climb', 'tree']],
  ['the parts before a rarity', '戴眼镜', ['glasses', 'wear']],
  ['a rarity that means the term', '雷阵雨', ['thundershower']],
  ['a counted thing', '一杯水', ['water']],
  ['an invitation', '爬吧', ['climb']],
  ['characters that say nothing about the word', '油条', []],
  ['a verb alone for half of a word', '打车', []],
])('a Chinese term finds %s', async (_, term, words) => {
  const sqlite = await loadNodeSqlite()
  const queries = prepareQueries(sqlite.openBytes(smallDictionary(sqlite, WORDS)))
  expect(zhPrefixCandidates(queries, term).map(({ word }) => word)).toEqual(words)
})

// Both "penic" and "pens" are one letter away from the taboo word, by a wrong letter and by a
// missing one. Only the first may bring it up.
test.each([
  ['ponies', ['pony']],
  ['pen', ['pen', 'pencil']],
  ['penic', ['penis', 'pen', 'pencil']],
  ['pens', ['pen']],
])('"%s" is offered %j, and a taboo word only when it was nearly typed', async (typed, words) => {
  const sqlite = await loadNodeSqlite()
  const entries = ['pen', 'pencil', 'penis', 'pony'].map((word) => ({ word, t: 'n. 词' }))
  const queries = prepareQueries(sqlite.openBytes(smallDictionary(sqlite, entries)))
  const found = [...prefixSuggestions(queries, typed), ...fuzzySuggestions(queries, typed)]
  // The set drops words found both ways and keeps the first place of each, so prefix matches stay
  // ahead of fuzzy ones.
  expect([...new Set(found.map(({ word }) => word))]).toEqual(words)
})

test('a word that the team lists for a term precedes one whose gloss is the term', async () => {
  const sqlite = await loadNodeSqlite()
  // The gloss says 拿着, so only the listed term can bring hold up for 举办.
  const hold = {
    word: 'hold',
    t: 'v. 拿着',
    chineseTerms: new Map([
      ['举办', EVERYDAY_PROMINENCE],
      ['举办权', 100],
    ]),
  }
  const words = [plainWord('convene', 'v. 举办'), hold]
  const queries = prepareQueries(sqlite.openBytes(smallDictionary(sqlite, words)))
  const ranked = rankZhCandidates(zhPrefixCandidates(queries, '举办'), '举办')
  expect(ranked.map(({ word }) => word)).toEqual(['hold', 'convene'])
})

test('a gloss that is the whole term comes first, though the platform splits the term', () => {
  // The longer gloss, which merely begins with the term, is put first, so keeping the given order
  // would fail.
  const candidates = [
    { word: 'taxi app', t: 'n. 打车软件' },
    { word: 'take a taxi', t: 'v. 打车' },
  ]
  expect(rankZhCandidates(candidates, '打车')[0]?.word).toBe('take a taxi')
})
