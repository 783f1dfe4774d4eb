import { beforeAll, expect, test } from 'vitest'
import { loadNodeSqlite } from '../../../../scripts/nodeSqlite'
import { smallDictionary } from '../../../../tests/fixtures/dictionary'
import { lookupEntries, sectionLemmas } from '../lookup'
import { type DictionaryQueries, prepareQueries } from '../queries'

const WORDS = `hat hate star stare hop cub cube dam dame gentleman bus workshop good|night sum th s re ve
  resume résumé crepe 'cause cause round i've`
let queries: DictionaryQueries

beforeAll(async () => {
  const sqlite = await loadNodeSqlite()
  const words = WORDS.split(/\s+/).map((word) => ({ word: word.replace('|', ' '), t: 'n. 一' }))
  const entries = [...words, { word: 'tv', spelling: 'TV', t: 'n. 电视' }]
  queries = prepareQueries(sqlite.openBytes(smallDictionary(sqlite, entries)))
})

test.each([
  ['hated', ['hate']],
  ['staring', ['stare']],
  ['hopped', ['hop']],
  ['cubed', ['cube']],
  ['dames', ['dame']],
  ['buses', ['bus']],
  ['gentlemen', ['gentleman']],
  ['work-shop', ['workshop']],
  ['good-night', ['good night']],
  ['résumé', ['résumé']],
  ['crêpes', ['crepe']],
  ['tv', ['TV']],
  ['’cause', ["'cause"]],
  ['’round', []],
  ["'round", ['round']],
  ['30th', []],
  ['1870s', []],
])('a tap on "%s" finds %j', (word, headwords) => {
  expect(lookupEntries(queries, word).allEntries.map(({ headword }) => headword)).toEqual(headwords)
})

test('a text is cut into words as print writes them', () => {
  const text = '‘I’ve my mother’s résumé,’ said the dames’ star—we’re in 30th hats'
  expect(sectionLemmas(queries, text)).toEqual(["i've", 'mother', 'résumé', 'dame', 'star', 'hat'])
})
