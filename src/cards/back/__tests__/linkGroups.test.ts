/*
 * Takes the link helpers through one chain of edits, where each removal must lead back to an
 * earlier value, and then feeds the parser damaged data. The edits start from a frozen list, and
 * later steps reuse earlier results, so a helper that changed its input would show up.
 */
import { expect, test } from 'vitest'
import type { WordLinkGroup } from '../../../db/schema'
import { pairKeyString } from '../../../db/words/pairNotes'
import {
  addLinkWord,
  collectLinkNotes,
  parseWordLinkGroups,
  removeLinkGroup,
  removeLinkWord,
  setLinkWordNote,
} from '../linkGroups'

const meta = { synonym: { label: '近义', fg: 'green', bg: 'white' } }

test('links are added, noted and removed without touching the list they came from', () => {
  // Pushing to a frozen array throws, so adding has to build a new one.
  const empty: WordLinkGroup[] = Object.freeze([]) as never
  const one = addLinkWord(empty, 'dash', 'synonym', meta)
  expect(one).toEqual([{ type: 'synonym', ...meta.synonym, items: [{ word: 'dash' }] }])
  expect(addLinkWord(one, 'dash', 'synonym', meta)).toEqual(one)
  // Every plain object inherits a property of this name, so a bare lookup in `meta` would find a
  // function instead of falling back to the default colours.
  const two = addLinkWord(one, 'fun', 'constructor', meta)
  expect(two[1]).toMatchObject({
    label: 'constructor',
    fg: 'var(--text-sec)',
    bg: 'var(--surface)',
  })

  const noted = setLinkWordNote(two, 'dash', 'synonym', ' quick ')
  // The key is built with the words swapped and "run" in lower case, so it must not depend on
  // either.
  expect(collectLinkNotes(noted, 'Run')).toEqual(
    new Map([[pairKeyString('dash', 'run', 'synonym'), ' quick ']]),
  )
  // Clearing a note removes the field, which gives back the list from before it.
  expect(setLinkWordNote(noted, 'dash', 'synonym', '  ')).toEqual(two)
  expect(removeLinkWord(two, 'fun', 'constructor')).toEqual(one)
  expect(removeLinkGroup(two, 'constructor')).toEqual(one)
  expect(parseWordLinkGroups(JSON.stringify(noted))).toEqual(noted)
})

test('stored links are read as far as they are whole', () => {
  const group = { type: 'synonym', label: '', fg: 'green', bg: 'white' }
  const items = [{ word: 'dash', note: ' ' }, { word: '' }, null, { word: 'fly', note: 1 }]
  // In turn: no group, no items, no item with a word, and an empty colour. Only the group appended
  // below survives.
  const stored = [null, group, { ...group, items: [{}] }, { ...group, fg: '', items }]
  expect(parseWordLinkGroups(JSON.stringify([...stored, { ...group, items }]))).toEqual([
    { ...group, items: [{ word: 'dash' }, { word: 'fly' }] },
  ])
  expect(['', null, '{}', '[', '[]'].flatMap(parseWordLinkGroups)).toEqual([])
})
