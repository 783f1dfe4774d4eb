/*
 * Checks links between staged words, the notes on words and on pairs, and the link types that a
 * user makes. A link belongs to one staged word and names the other by text, with `toId` set if
 * that one is known; reading shows it from both ends. The tests follow what happens to links and
 * notes when an end, a link or a type is removed.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, test } from 'vitest'
import { makeStagedWord } from '../../../../tests/fixtures/stagedWord'
import {
  addCustomLinkType,
  addStagedWord,
  addWordLink,
  buildCardLinkInfo,
  db,
  deleteCustomLinkType,
  deleteStagedWord,
  getCustomLinkTypes,
  getWordLinks,
  getWordLinksMap,
  getWordNote,
  getWordPairNotesMap,
  MAX_CUSTOM_LINK_TYPES,
  pairKeyString,
  removeIncomingWordLinks,
  removeWordLink,
  saveWordNote,
  saveWordPairNote,
  setSetting,
  updateCustomLinkType,
  validateCustomLinkLabel,
} from '../../database'

/**
 * Read anew before each test, since clearing a table does not start its ids over.
 */
let run = 0
let dash = 0

beforeEach(async () => {
  await Promise.all(db.tables.map((table) => table.clear()))
  run = await addStagedWord(makeStagedWord({ word: 'run' }))
  dash = await addStagedWord(makeStagedWord({ word: 'dash' }))
})

/**
 * Asks for the pair one way round and reads it the other way, so it also checks that the key
 * ignores the order.
 */
const noteOn = async (type: string) =>
  (await getWordPairNotesMap([{ a: 'run', b: 'dash', type }])).get(
    pairKeyString('dash', 'run', type),
  )

test('a linked name keeps its capital', async () => {
  const monday = await addStagedWord(makeStagedWord({ word: 'Monday' }))
  await addWordLink(run, 'Monday', 'synonym', monday)
  expect(await getWordLinks(run)).toEqual({ synonym: [{ word: 'Monday', toId: monday }] })
  await removeWordLink(run, 'Monday', 'synonym')
  expect(await getWordLinks(run)).toEqual({})
})

// A result built carelessly on a plain object would find the inherited `constructor` instead of an
// empty place.
test('a link type may have the name of what every object has', async () => {
  await addWordLink(run, 'dash', 'constructor', dash)
  expect(Object.entries(await getWordLinks(run))).toEqual([
    ['constructor', [{ word: 'dash', toId: dash }]],
  ])
})

test('a link shows at both ends', async () => {
  // Trimmed and in lower case this equals the next link, so the two show as one.
  await addWordLink(run, ' Dash ', 'synonym', dash)
  await addWordLink(run, 'dash', 'synonym', dash)
  await addWordLink(run, 'walk', 'antonym')
  expect(await getWordLinks(run)).toEqual({
    synonym: [{ word: 'dash', toId: dash }],
    antonym: [{ word: 'walk', toId: null }],
  })
  // A repeated id gives one entry and -1 none, while 99, which has no links, gets an empty one.
  expect(await getWordLinksMap([dash, dash, -1, 99])).toEqual(
    new Map([
      [dash, { synonym: [{ word: 'run', toId: run }] }],
      [99, {}],
    ]),
  )
  // Former versions could leave such a link behind.
  await db.stagedWords.delete(run)
  expect(await getWordLinks(dash)).toEqual({})
  // The word itself is already gone, but deleting it again still clears the links it left.
  await deleteStagedWord(run)
  expect(await db.wordLinkItems.count()).toBe(0)
})

test.each(['run', 'dash'])(
  'the other end of a link keeps %s when that is deleted',
  async (word) => {
    await addWordLink(run, 'dash', 'synonym', dash)
    await addWordLink(run, 'walk', 'antonym')
    // The link was saved on "run". Deleting "run" must therefore keep it for "dash", and deleting
    // "dash" must just loosen its target; either way the name stays and `toId` is null.
    const [deleted, kept] = word === 'run' ? [run, dash] : [dash, run]
    await deleteStagedWord(deleted)
    expect(await getWordLinks(kept)).toMatchObject({ synonym: [{ word, toId: null }] })
    await deleteStagedWord(kept)
    expect(await db.wordLinkItems.count()).toBe(0)
  },
)

test('the note on a pair stays as long as a link joins it, from either side', async () => {
  // Three links join the pair: two from "run", with and without a target, and one back from
  // "dash".
  await addWordLink(run, 'dash', 'synonym', dash)
  await addWordLink(run, 'dash', 'synonym')
  await addWordLink(dash, 'run', 'synonym', run)
  await saveWordPairNote('Dash', 'run', 'synonym', ' both are quick ')
  await saveWordPairNote('run', 'dash', 'family', '  ')

  // An explicit null removes just the link without a target; the call below, with no fourth
  // argument, removes the one that has it.
  await removeWordLink(run, 'dash', 'synonym', null)
  expect(await getWordLinks(run)).toEqual({ synonym: [{ word: 'dash', toId: dash }] })
  await removeWordLink(run, 'dash', 'synonym')
  expect(await noteOn('synonym')).toBe(' both are quick ')
  // No link from "other" exists, so the note must survive this call. It goes with the last link of
  // the pair, which the next removal takes away.
  await removeIncomingWordLinks(run, 'other', 'synonym')
  expect(await noteOn('synonym')).toBe(' both are quick ')
  await removeIncomingWordLinks(run, 'dash', 'synonym')
  expect(await noteOn('synonym')).toBeUndefined()
  // A blank note is not kept, so this pair never had one.
  expect(await noteOn('family')).toBeUndefined()
})

test("a new card takes over its word's links in order, with both kinds of notes", async () => {
  const { id } = await addCustomLinkType({ label: ' 押韵 ', fg: 'red', bg: 'pink' })
  // Added in the reverse of the order expected: built-in types lead, the user's own follow, and a
  // type that nobody knows comes last, under its id and in quiet colours.
  await addWordLink(run, 'constructor', 'gone')
  await addWordLink(run, 'fun', id)
  await addWordLink(run, 'dash', 'synonym', dash)
  // The second link to "dash" has no target, and the card still lists the word once.
  await addWordLink(run, 'dash', 'synonym')
  await saveWordPairNote('dash', 'run', 'synonym', 'quick')
  await saveWordNote(run, ' irregular ')
  expect(await buildCardLinkInfo({ id: run, word: 'run' })).toEqual({
    note: 'irregular',
    groups: [
      {
        type: 'synonym',
        label: '近义',
        fg: 'var(--emerald)',
        bg: 'var(--emerald-bg)',
        items: [{ word: 'dash', note: 'quick' }],
      },
      { type: id, label: '押韵', fg: 'red', bg: 'pink', items: [{ word: 'fun' }] },
      {
        type: 'gone',
        label: 'gone',
        fg: 'var(--text-sec)',
        bg: 'var(--surface)',
        items: [{ word: 'constructor' }],
      },
    ],
  })
  await saveWordNote(run, ' ')
  expect(await getWordNote(run)).toBe('')
})

test('a link type goes with its links and notes, and there are ten at most', async () => {
  const colours = { fg: 'red', bg: 'pink' }
  const first = await addCustomLinkType({ label: 'a', ...colours })
  await addWordLink(run, 'dash', first.id, dash)
  await addWordLink(run, 'dash', 'synonym', dash)
  await saveWordPairNote('run', 'dash', first.id, 'rhyme')
  // A change of the label alone leaves id, colours and order as they were.
  await updateCustomLinkType(first.id, { label: ' b ' })
  expect(await getCustomLinkTypes()).toEqual([{ ...first, label: 'b' }])

  await deleteCustomLinkType(first.id)
  expect(await getCustomLinkTypes()).toEqual([])
  expect(await getWordLinks(run)).toEqual({ synonym: [{ word: 'dash', toId: dash }] })
  // The pair is still joined by "synonym", yet the note belonged to the deleted type and goes with
  // it.
  expect(await noteOn(first.id)).toBeUndefined()

  const labels = Array.from({ length: MAX_CUSTOM_LINK_TYPES }, (_, i) => `${i}`)
  for (const label of labels) await addCustomLinkType({ label, ...colours })
  await expect(addCustomLinkType({ label: 'x', ...colours })).rejects.toThrow(
    '自定义关联类型最多 10 个',
  )
  expect((await getCustomLinkTypes()).map(({ label }) => label)).toEqual(labels)
  await setSetting('custom_link_types', '[null')
  expect(await getCustomLinkTypes()).toEqual([])
})

// Length is counted in code points after trimming. The astronaut emoji is three of them, so the
// last label has 5 and passes, though its `length` is 7.
test.each([
  [' ', '名称不能为空'],
  ['一二三四五六七', '名称最长 6 个字符'],
  [' 近义 ', '该名称已存在'],
  ['👩‍🚀押韵', null],
])('the label "%s" gives %s', (label, message) => {
  expect(validateCustomLinkLabel(label, ['近义'])).toBe(message)
})
