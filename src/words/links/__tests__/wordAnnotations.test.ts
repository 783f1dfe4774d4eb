/*
 * Runs the staging and saving of a word's links and notes against an in-memory IndexedDB. Edits
 * are built with the stage functions, previewed with `applyEdits` and written with `saveEdits`;
 * the tables are then read back and compared. Several tests save twice, since a save that failed
 * halfway is repeated in full. The later tests cover the copy on the word's card, the merging of
 * notes and the colours of stored groups.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, test, vi } from 'vitest'
import { makeCard } from '../../../../tests/fixtures/card'
import { makeStagedWord } from '../../../../tests/fixtures/stagedWord'
import { parseWordLinkGroups } from '../../../cards/back/linkGroups'
import {
  addStagedWord,
  addWordLink,
  db,
  saveWordNote,
  saveWordPairNote,
} from '../../../db/database'
import { mergeNote } from '../cardAnnotations'
import {
  applyEdits,
  NO_EDITS,
  readAnnotations,
  saveEdits,
  stagePairNote,
  stageRemoval,
} from '../wordAnnotations'

// Stands for a dictionary without any entry: an add whose `toId` is null ends up among the skipped
// words.
vi.mock('../../../dictionary/senseCandidates', () => ({
  addStagedWordFromDictionary: async () => null,
}))

const save = async (word: string) => ({ id: await addStagedWord(makeStagedWord({ word })), word })

// The tests share one database, and the counts below hold only when it starts empty. Returning the
// promise makes the runner wait for the clearing.
beforeEach(() => Promise.all(db.tables.map((table) => table.clear())))

test('what is shown before a save is what is stored after it, also when it is repeated', async () => {
  const [run, dash, walk] = [await save('run'), await save('Dash'), await save('walk')]
  await addWordLink(dash.id, 'run', 'synonym', run.id)
  // Written in lower case although the word was saved as 'Dash': the removal below must find this
  // note all the same.
  await saveWordPairNote('run', 'dash', 'synonym', 'goes with its link')
  await saveWordNote(run.id, 'untouched')

  const antonym = { word: 'walk', type: 'antonym' }
  let edits = stageRemoval(NO_EDITS, { word: 'Dash', type: 'synonym' })
  // The add is put in by hand, as the hook does it; the note for the same pair is staged beside it
  // and written after the link exists.
  edits = stagePairNote({ ...edits, adds: [{ ...antonym, toId: walk.id }] }, antonym, 'slower')
  const shown = applyEdits(await readAnnotations(run), edits, 'run')
  await saveEdits(run, edits)
  await saveEdits(run, edits)

  const stored = await readAnnotations(run)
  // The preview keeps an empty list for the type whose last link was removed, whereas the stored
  // links have no entry for it.
  expect({ ...stored, links: { synonym: [], ...stored.links } }).toEqual(shown)
  expect(stored.note).toBe('untouched')
  expect([...stored.pairNotes.values()]).toEqual(['slower'])
  // Read from the other end, the link is there too, and once, though it was saved twice.
  expect((await readAnnotations(walk)).links).toEqual({ antonym: [{ word: 'run', toId: run.id }] })
  // The note on 'dash' went with its link, and the second save wrote over 'slower' instead of
  // adding a row.
  expect(await db.wordPairNotes.count()).toBe(1)
})

test('what changes on the word changes on its card, whose own links and lines stay', async () => {
  const run = await save('run')
  await saveWordNote(run.id, '常用')
  const group = { type: 'synonym', label: '近义', fg: 'red', bg: 'red' }
  const items = [{ word: 'Dash' }, { word: 'sprint', note: '卡片自己的' }]
  const wordLinks = JSON.stringify([{ ...group, items }])
  const cardId = await db.cards.add(makeCard({ id: 1, notes: '卡片上写的\n常用', wordLinks }))
  await db.stagedWords.update(run.id, { cardId })

  // The card spells it 'Dash', so the removal has to look up the card's own spelling first.
  let edits = stageRemoval(NO_EDITS, { word: 'dash', type: 'synonym' })
  // A `toId` that is set bypasses the dictionary, whose mock would have the link skipped.
  edits = { ...edits, adds: [{ word: 'walk', type: 'antonym', toId: 7 }], note: '很常用' }
  edits = stagePairNote(edits, { word: 'walk', type: 'antonym' }, '更慢')
  await saveEdits(run, edits)
  // By now the word's former note equals the new one, so the card's notes are left as they are.
  await saveEdits(run, edits)
  const card = (await db.cards.get(cardId))!
  // The line '常用' is replaced as a whole; the line above it was never in the word's note and
  // stays.
  expect(card.notes).toBe('卡片上写的\n很常用')
  expect(parseWordLinkGroups(card.wordLinks)).toMatchObject([
    { type: 'synonym', items: [{ word: 'sprint', note: '卡片自己的' }] },
    { type: 'antonym', label: '反义', items: [{ word: 'walk', note: '更慢' }] },
  ])
})

// In the second row 'a' occurs within 'banana' but is no line of its own, so 'b' is appended. In
// the last row the note didn't change, and the card isn't given it.
test.each([
  ['a', '', 'new', 'a\nnew'],
  ['banana', 'a', 'b', 'banana\nb'],
  ['one\ntwo', 'one\ntwo', '', ''],
  ['one\ntwo\nthree', 'two', '', 'one\nthree'],
  ['only here', 'same', 'same', 'only here'],
])('a card says %j when its word went from %j to %j', (onCard, before, after, merged) => {
  expect(mergeNote(onCard, before, after)).toBe(merged)
})

test('a word that the dictionary lacks gets neither link nor note', async () => {
  const link = { word: 'zzz', type: 'related' }
  // The note is staged for the same link, so it has to be dropped together with the skipped add.
  const edits = stagePairNote({ ...NO_EDITS, adds: [{ ...link, toId: null }] }, link, 'why')
  expect(await saveEdits(await save('run'), edits)).toEqual(['zzz'])
  expect([await db.wordLinkItems.count(), await db.wordPairNotes.count()]).toEqual([0, 0])
})

test('stored colours that are no colours give way to quiet ones', () => {
  const group = { type: 't', label: '', fg: 'red', bg: 'url(//x.test/a)', items: [{ word: 'a' }] }
  expect(parseWordLinkGroups(JSON.stringify([group]))[0]?.bg).toBe('var(--surface)')
})
