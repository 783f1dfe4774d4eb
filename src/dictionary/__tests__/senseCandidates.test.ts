/*
 * Runs the sense lookup and the saving of words against a small mocked dictionary and an in-memory
 * IndexedDB, whose import stands first so that the database module finds it. The mock answers from
 * two tables, one of base words and one of entries, and the tests follow those answers into
 * ordered candidates, phonetics and saved rows.
 */
import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { db } from '../../db/database'
import {
  addStagedWordFromDictionary,
  lookupWordWithPhonetic,
  prefetchCandidates,
} from '../senseCandidates'

// Vitest hoists this call above the imports. That works because the factory touches the two tables
// below only when lookupWord is called, and by then they are filled.
vi.mock('../dictionaryClient', () => ({
  ensureDictReady: async () => true,
  lookupWord: async (word: string) => {
    if (word === 'lost') throw new Error('worker gone')
    // The word itself comes first, then its bases, without those that have no entry. "went" gives
    // went and go, and the last one, go, becomes primary; "jogs" gives only jog.
    const headwords = [word, ...(lemmas[word] ?? [])].filter((headword) => entries[headword])
    const allEntries = headwords.map((headword) => ({ headword, entry: entries[headword] }))
    return { primary: allEntries.at(-1)?.entry, allEntries, pronByHeadword: { went: 'went' } }
  },
}))

const lemmas: Record<string, string[]> = {
  went: ['go'],
  jogs: ['jog'],
  accounting: ['account'],
}
const entries: Record<string, object> = {
  run: {
    t: 'v. 跑\nn. 赛跑',
    x: [
      { pos: 'n.', en: 'A long run.', zh: '长跑。' },
      { pos: 'v.', en: 'Run!', zh: '跑！' },
    ],
  },
  jog: { p: 'dʒɒɡ', t: 'v. 轻推\nn. 慢跑', x: 'Jog on! 　继续跑！ | He jogs.' },
  jogged: { t: 'v. jog的过去式' },
  go: { p: 'ɡəʊ', t: 'core. 去\nv. 去；走\nn. 尝试', x: [{ pos: 'v.', en: 'Go!', zh: '走！' }] },
  went: { t: 'v. go的过去式' },
  account: { p: 'əˈkaʊnt', t: 'n. 账户' },
  accounting: { p: 'əˈkaʊntɪŋ', t: 'n. 会计\nv. account的现在分词' },
}

test('the dictionary offers senses with the examples of their part of speech', async () => {
  const progress = vi.fn()
  // The middle word makes the lookup throw. It gets no candidates, but progress still counts it,
  // and the word after it is looked up as usual.
  const words = ['run', 'lost', 'run'].map((word, i) => ({ id: i + 1, word, exampleSentence: '' }))
  const candidates = await prefetchCandidates(words, progress)
  expect([...candidates.keys()]).toEqual([1, 3])
  expect(candidates.get(3)).toMatchObject([
    { pos: 'v.', definitions: ['跑'], examples: [{ en: 'Run!' }] },
    { pos: 'n.', definitions: ['赛跑'], examples: [{ en: 'A long run.' }] },
  ])
  expect(progress.mock.calls).toEqual([
    [1, 3],
    [2, 3],
    [3, 3],
  ])
})

// The second and third rows share a sentence that calls for the noun. It counts only where an
// inflection was saved with the word; a typed word keeps the entry's order, verb first.
test.each([
  ['its form', { word: 'jog', inflection: 'jogs' }, '', ['n.', 'v.']],
  ['its sentence', { word: 'run', inflection: 'run' }, 'It was a long run.', ['n.', 'v.']],
  ['no example of a typed word', { word: 'run' }, 'It was a long run.', ['v.', 'n.']],
  ['the word that its card teaches', { word: 'go', inflection: 'went' }, 'The went.', ['v.', 'n.']],
])('the senses of a word from a book are ordered by %s', async (_, saved, sentence, expected) => {
  const candidates = await prefetchCandidates([{ id: 1, ...saved, exampleSentence: sentence }])
  expect(candidates.get(1)?.map(({ pos }) => pos)).toEqual(expected)
})

test('a word has its own senses and sound; a mere form has those of its base that its ending allows', async () => {
  expect(await lookupWordWithPhonetic('accounting')).toMatchObject({
    phonetic: 'əˈkaʊntɪŋ',
    candidates: [{ pos: 'n.', definitions: ['会计'] }],
  })
  // "went" has nothing but a note, so the verb senses of go stand in, without its noun 尝试. The
  // line 去；走 becomes two senses; the single example goes to the first, and {} only asks that the
  // second has a slot. The phonetic is that of went, not of go.
  expect(await lookupWordWithPhonetic('went')).toMatchObject({
    phonetic: 'went',
    candidates: [{ pos: 'v.', definitions: ['去', '走'], examples: [{ en: 'Go!' }, {}] }],
  })
})

test('a dictionary word is saved with its senses, but not a mere form of another word', async () => {
  await addStagedWordFromDictionary(' JOG ')
  expect(await addStagedWordFromDictionary('jogged')).toBeNull()
  expect(await addStagedWordFromDictionary('missing')).toBeNull()
  // Matching an array also checks its length, so this shows that the two refused words left no row
  // behind.
  expect(await db.stagedWords.toArray()).toMatchObject([
    {
      word: 'jog',
      bookId: -1,
      bookTitle: '词典',
      pos: 'v.',
      phonetic: 'dʒɒɡ',
      definition: '[{"pos":"v.","text":"轻推"},{"pos":"n.","text":"慢跑"}]',
      exampleSentence: 'Jog on!',
    },
  ])
})
