/*
 * Checks the dictionary files as they are built, not a small sample of them, through the same
 * query, look-up and ranking code that the app uses. One database is opened for the whole file
 * after the build step, and the tests only read from it. The last test is apart from this: it
 * writes small databases of its own to compare their bytes.
 */
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { rankZhCandidates } from '../../../src/dictionary/suggestionRanking'
import { wordMeaning } from '../../../src/dictionary/wordMeaning'
import { lookupEntries } from '../../../src/dictionary/worker/lookup'
import { type DictionaryQueries, prepareQueries } from '../../../src/dictionary/worker/queries'
import { zhPrefixCandidates } from '../../../src/dictionary/worker/suggestions'
import type { SqliteDatabase } from '../../../src/utils/sqlite'
import { smallDictionary } from '../../../tests/fixtures/dictionary'
import { loadNodeSqlite } from '../../nodeSqlite'
import { DICTIONARY_FOLDER, prepareDictionaries } from '../../prepare.mjs'
import { readLexicon } from '../lexicon'

const read = (name: string) => readFileSync(join(DICTIONARY_FOLDER, name))
let database: SqliteDatabase

beforeAll(async () => {
  prepareDictionaries()
  // This has to follow the preparation, which sees to it that the file is there to read.
  database = (await loadNodeSqlite()).openBytes(read('dict.sqlite'))
}, 600_000)

// Every stored or published book fingerprint holds this table's digest. If this test fails, undo
// the change to the table: another digest makes all of those fingerprints invalid.
test('the frequency table never changes', () => {
  expect(createHash('sha256').update(read('coca-frequency.json')).digest('hex')).toBe(
    'dc3ab21b0f08aa6c8a0c657c7eed8d06b7f3e7ac9cc00f02d3ed94bd88f89171',
  )
})

/**
 * The word is passed twice: the look-up finds the entries, and the typed spelling then helps to
 * choose among them, as "Turkey" and "turkey" have to end at different headwords.
 */
const meaningOf = (queries: DictionaryQueries, word: string) =>
  wordMeaning(word, lookupEntries(queries, word))

test("a look-up opens with the lexicon's first rendering", () => {
  const queries = prepareQueries(database)
  // Wrong words are collected instead of failing at the first, so that one run names all of them.
  const wrong: string[] = []
  for (const [word, { spelling, formOf, parts }] of readLexicon()) {
    const meaning = meaningOf(queries, spelling)
    // An entry that is a form of another word only has to lead to that word, in upper or lower
    // case. Any other entry must show the first rendering of its first part of speech at the very
    // top.
    const isRight = formOf
      ? meaning?.headword.toLowerCase() === formOf.toLowerCase()
      : meaning?.groups[0]?.definitions[0] === parts[0]?.renderings[0]
    if (!isRight) wrong.push(word)
  }
  expect(wrong).toEqual([])
})

// Each row has the typed word, the headword expected for it, and then the glosses. The first gloss
// must open the explanation, while the others may stand in any later group.
test.each([
  ['run', 'run', 'v. 跑'],
  ['evening', 'evening', 'n. 晚上'],
  ['believably', 'believably', 'adv. 可信地'],
  ['don’t', "don't", 'abbr. do not 的缩写'],
  ['composed', 'compose', 'v. 组成', 'adj. 镇静的'],
  ['pressing', 'press', 'v. 按', 'adj. 紧迫的'],
  ['called', 'call', 'v. 叫'],
  ['liked', 'like', 'v. 喜欢'],
  ['thought', 'think', 'v. 想', 'n. 想法'],
  ['remains', 'remain', 'v. 仍然是', 'n. 遗迹'],
  ['means', 'means', 'n. 方法', 'v. 意思是'],
  ['stables', 'stable', 'n. 马厩'],
  ['gravest', 'grave', 'adj. 严重的'],
  ['longer', 'long', 'adv. 长久地', 'adj. 长的'],
  ['sayings', 'saying', 'n. 谚语'],
  ['US', 'US', 'n. 美国'],
  ['Us', 'us', 'pron. 我们'],
  ['UN’s', 'UN', 'n. 联合国'],
  ['GPS', 'GPS', 'n. 全球定位系统'],
  ['U.N.E.S.C.O.', 'UNESCO', 'n. 联合国教科文组织'],
  ['diy', 'DIY', 'n. 自己动手做'],
  ['ups', 'up', 'adv. 向上'],
  ['Turkey', 'Turkey', 'n. 土耳其'],
  ['turkey', 'turkey', 'n. 火鸡'],
  ['Miss', 'Miss', 'n. 小姐', 'v. 错过'],
  ['Germans', 'German', 'n. 德国人'],
  ['Poles', 'Poles', 'n. 波兰人'],
  ['poles', 'pole', 'n. 杆子'],
  ['Wales', 'Wales', 'n. 威尔士'],
  ['Fed', 'Fed', 'n. 美联储'],
  ['fed', 'feed', 'v. 喂'],
  ['feds', 'Feds', 'n. 联邦探员'],
  ['usd', 'USD', 'n. 美元'],
  ['faculties', 'faculty', 'n. 才能'],
  ['au', 'au', 'prep. （法语）到'],
])('"%s" is explained under "%s" with "%s" first', (word, headword, ...glosses) => {
  const meaning = meaningOf(prepareQueries(database), word)
  // Only the first definition of each part of speech is compared, joined to it as in "n. 方法".
  const firstOfEach = meaning?.groups.map(({ pos, definitions }) => `${pos} ${definitions[0]}`)
  expect(meaning?.headword).toBe(headword)
  expect(firstOfEach?.[0]).toBe(glosses[0])
  // Further groups may exist without failing the test, so a row needs to list only those that
  // matter.
  expect(firstOfEach).toEqual(expect.arrayContaining(glosses))
})

test.each([
  ['习惯', 'habit'],
  ['否则', 'otherwise'],
  ['发现', 'discover'],
  ['生气', 'angry'],
])(
  'a search for %s begins with "%s", not with a commoner word that also means it',
  (term, word) => {
    const found = rankZhCandidates(zhPrefixCandidates(prepareQueries(database), term), term)
    expect(found[0]?.word).toBe(word)
  },
)

test('a fuzzy search can read all headwords of every letter', () => {
  // The largest group comes first, so the first column of the first row is the highest count for
  // any initial character. Phrases with a space are left out of the count.
  const [[largest] = []] = database.query(
    "SELECT count(*) AS n FROM entries WHERE word NOT LIKE '% %' GROUP BY substr(word, 1, 1) ORDER BY n DESC",
  )
  expect(largest).toBeLessThan(20_000)
})

test('the same content gives the same bytes, and the smallest change another size', async () => {
  const sqlite = await loadNodeSqlite()
  const write = (t: string) => Buffer.from(smallDictionary(sqlite, [{ word: 'new', t }]))
  expect(write('新').equals(write('新'))).toBe(true)
  // Both characters take three bytes in UTF-8, so the text itself can't account for the different
  // size.
  expect(write('新').length).not.toBe(write('旧').length)
})
