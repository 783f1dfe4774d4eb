import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { db } from '../../db/database'
import { addStagedWordFromDictionary, prefetchCandidates } from '../senseCandidates'

vi.mock('../dictionaryClient', () => ({
  isDictReady: () => true,
  lookupWord: async (word: string) => {
    if (word === 'lost') throw new Error('worker gone')
    return { primary: entries[word] }
  },
}))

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
}

test('the dictionary offers senses with the examples of their part of speech', async () => {
  const progress = vi.fn()
  const words = ['run', 'lost', 'run'].map((word, i) => ({ id: i + 1, word }))
  const candidates = await prefetchCandidates(words, progress)
  expect([...candidates.keys()]).toEqual([1, 3])
  expect(candidates.get(3)).toMatchObject([
    { pos: 'n.', definitions: ['赛跑'], examples: [{ en: 'A long run.' }] },
    { pos: 'v.', definitions: ['跑'], examples: [{ en: 'Run!' }] },
  ])
  expect(progress.mock.calls).toEqual([
    [1, 3],
    [2, 3],
    [3, 3],
  ])
})

test('a dictionary word is saved with its senses, but not a mere form of another word', async () => {
  await addStagedWordFromDictionary(' JOG ')
  expect(await addStagedWordFromDictionary('jogged')).toBeNull()
  expect(await addStagedWordFromDictionary('missing')).toBeNull()
  expect(await db.stagedWords.toArray()).toMatchObject([
    {
      word: 'jog',
      bookId: -1,
      bookTitle: '词典',
      pos: 'n.',
      phonetic: 'dʒɒɡ',
      definition: '[{"pos":"n.","text":"慢跑"},{"pos":"v.","text":"轻推"}]',
      exampleSentence: 'Jog on!',
    },
  ])
})
