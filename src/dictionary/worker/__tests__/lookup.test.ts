/*
 * Checks which headwords a tapped word leads to, how hyphenated compounds are explained and how a
 * text is cut into lemmas. One small dictionary is built before the tests and shared through
 * `queries`, which the tests only read. Nearly all entries carry the same gloss, so a result is
 * mostly told by its headword, and a bare 一 in an expected gloss shows only that some listed word
 * was reached.
 */
import { beforeAll, expect, test } from 'vitest'
import { loadNodeSqlite } from '../../../../scripts/nodeSqlite'
import { smallDictionary } from '../../../../tests/fixtures/dictionary'
import { lookupEntries, sectionLemmas } from '../lookup'
import { type DictionaryQueries, prepareQueries } from '../queries'

/**
 * Pairs such as hat and hate, star and stare, cub and cube, or dam and dame put both possible
 * stems in the dictionary, so "hated" passes only if hate is preferred over hat. Likewise goe is
 * listed, and "goest" must still give go.
 */
const WORDS = `hat hate star stare hop cub cube dam dame gentleman bus workshop good|night sum th s re ve
  resume résumé crepe 'cause cause round i've whisper kid|glove come think p.m. pm
  goe marry remedy hearty tout`
let queries: DictionaryQueries

beforeAll(async () => {
  const sqlite = await loadNodeSqlite()
  // The list is split at whitespace, so a `|` stands for the space inside a headword: `good|night`
  // becomes "good night". Only the first `|` of a word is replaced.
  const words = WORDS.split(/\s+/).map((word) => ({ word: word.replace('|', ' '), t: 'n. 一' }))
  const lap = { word: 'lap', t: 'core. 大腿\nn. 大腿\nv. 舔' }
  // Here the glosses matter: "brown-eyed" must take the noun sense of eye, 眼睛, although "eyed" has
  // a verb entry of its own.
  const others = [
    { word: 'slim', t: 'adj. 苗条' },
    { word: 'brown', t: 'adj. 棕色' },
    { word: 'eye', t: 'n. 眼睛\nv. 看' },
    { word: 'eyed', t: 'v. 打量' },
  ]
  // This gloss only refers to whisper, so "whisperings" has to be followed on to whisper's own
  // gloss, 一.
  const whispering = { word: 'whispering', t: 'v. whisper的现在分词' }
  const entries = [
    ...words,
    ...others,
    lap,
    whispering,
    { word: 'tv', spelling: 'TV', t: 'n. 电视' },
  ]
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
  ['résumés', ['résumé']],
  ['crêpes', ['crepe']],
  ['kid-gloves', ['kid glove']],
  ['comin', ['come']],
  ['cometh', ['come']],
  ['thinketh', ['think']],
  ['thinkest', ['think']],
  ['comest', ['come']],
  ['goest', ['go']],
  ['hoppeth', ['hop']],
  ['marriest', ['marry']],
  ["think'st", ['think']],
  ['hopp’d', ['hop']],
  ['tv', ['TV']],
  ['TVs', ['TV']],
  ['p.m', ['p.m.']],
  ['r.e', []],
  ['’cause', ["'cause"]],
  ['’round', []],
  ["'round", ['round']],
  ['30th', []],
  ['remedied', ['remedy']],
  ['slimmest', ['slim']],
  ['hearties', ['hearty']],
  ['toutes', []],
  ['touter', []],
  ["dames'll", ['dame']],
  ['1870s', []],
])('a tap on "%s" finds %j', (word, headwords) => {
  expect(lookupEntries(queries, word).allEntries.map(({ headword }) => headword)).toEqual(headwords)
})

// The second word decides the part of speech: "hated" ends in -ed and "went" is a verb form, so
// both compounds become "adj.", while "hats" stays "n.". "re-star" gets nothing although re is
// listed, because `explainCompound` refuses parts shorter than three letters; "star-xyzzy" fails
// for want of a second gloss.
test.each([
  ['whisperings', 'n. 一'],
  ['whisperingly', 'n. 一'],
  ['Star-hats', 'n. star 一 + hats 一'],
  ['star-hated', 'adj. star 一 + hated 一'],
  ['star-went', 'adj. star 一 + went 去'],
  ['brown-eyed', 'adj. brown 棕色 + eyed 眼睛'],
  ['re-star', undefined],
  ['star-xyzzy', undefined],
])('"%s" is explained with "%s"', (word, glosses) => {
  expect(lookupEntries(queries, word).entry?.t).toBe(glosses)
})

test('a plural stays one where only its singular is found', () => {
  expect(lookupEntries(queries, 'Résumés').form).toBe('résumés')
  expect(lookupEntries(queries, "dame's").form).toBe('dame')
})

test('a text is cut into words as print writes them', () => {
  // The closing quote and the apostrophe are the same character here, so "dames’" must still give
  // dame, and the dash must part star from "we’re". The words my, said, the, we’re, in and 30th
  // are absent from the expected list.
  const text = '‘I’ve my mother’s résumé,’ said the dames’ star—we’re in 30th hats'
  expect(sectionLemmas(queries, text)).toEqual(["i've", 'mother', 'résumé', 'dame', 'star', 'hat'])
})
