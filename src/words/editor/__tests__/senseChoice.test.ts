/*
 * Checks how remembered senses are stored, restored and pruned, and how the lists of senses and
 * parts of speech are built. Each test starts with a fresh storage stub. The tests of restoring
 * put a draft there, through `saveCardifyDraft` or as raw text, and then call `reopen`, which
 * loads it and builds the choice as an editor does at its start.
 */
import { beforeEach, expect, test } from 'vitest'
import { stubLocalStorage } from '../../../../tests/fixtures/localStorage'
import {
  CARDIFY_DRAFT_MAX_AGE_MS,
  type CardifyDraft,
  type ChosenSense,
  loadCardifyDraft,
  pruneCardifyDrafts,
  saveCardifyDraft,
} from '../cardifyDrafts'
import { posChoices } from '../posChoices'
import { buildCardifyState, definitionsOfStagedWord, flattenSenses } from '../senseChoice'

const KEY = 'cardify_drafts_v1'
const EMPTY: CardifyDraft = { basket: [], customItems: [], customPos: '', customText: '' }
/**
 * `flattenSenses` gives these the keys "dict:0" and "dict:1". They have no examples, so "Mine." in
 * a result must come from a remembered sense.
 */
const groups = [{ pos: 'v.', posLabel: '动词 verb', definitions: ['跑', 'Run off'], examples: [] }]

const sense = (pos: string, text: string, custom = false) => ({
  pos,
  text,
  exampleEn: 'Mine.',
  exampleZh: '',
  custom,
})

function reopen(carriedItems: ChosenSense[] | null = null) {
  let count = 0
  return buildCardifyState({
    draft: loadCardifyDraft('Emma', 'run'),
    carriedItems,
    flatDefs: flattenSenses(groups),
    // Counts from 0 at each reopening, which makes the keys predictable.
    nextCustomKey: () => `custom:${count++}`,
  })
}

let storage: Map<string, string>
beforeEach(() => {
  storage = stubLocalStorage()
})

test('a draft comes back, and a sense that the dictionary lost becomes an own one', () => {
  const own = sense('n.', '一局', true)
  saveCardifyDraft('Emma', 'run', {
    basket: [own, sense('v.', ' run  OFF'), sense('vt.', '跑'), own],
    customItems: [sense('', '未选', true), own, own],
    customPos: 'n.',
    customText: '半',
  })
  // The own senses take custom:0 to custom:2 first. The first `own` in the basket then finds
  // custom:1, and the second leads to the same key and is dropped. The "v." sense matches "Run
  // off" despite its spaces and capitals, but "vt." does not match the "v." of 跑, so that sense
  // becomes custom:3. The carried sense is ignored because the draft is not empty.
  const choice = reopen([sense('v.', '跑')])
  expect(choice.basket).toEqual([
    { ...own, key: 'custom:1' },
    { ...sense('v.', 'Run off'), key: 'dict:1' },
    { ...sense('vt.', '跑', true), key: 'custom:3' },
  ])
  expect(choice.customItems).toHaveLength(4)
  expect(choice).toMatchObject({ customPos: 'n.', customText: '半' })
})

// An unusable draft loads as null. In the last case the null entry is filtered out instead, which
// leaves an empty draft; both lead to the carried senses.
test.each([
  ['damaged text', '{'],
  ['another version', JSON.stringify({ 'Emma\0run': { ...EMPTY, v: 2, customText: 'x' } })],
  ['no lists', JSON.stringify({ 'Emma\0run': { v: 1, basket: {}, customItems: [] } })],
  [
    'no senses in the lists',
    JSON.stringify({ 'Emma\0run': { v: 1, basket: [null], customItems: [] } }),
  ],
])('with %s stored, the senses of the last card are chosen', (_, stored) => {
  storage.set(KEY, stored)
  expect(reopen([sense('v.', '跑')]).basket).toMatchObject([{ key: 'dict:0', exampleEn: 'Mine.' }])
})

test('drafts end when they are emptied or too old', () => {
  saveCardifyDraft('Emma', 'run', { ...EMPTY, customText: 'x' })
  // A part of speech alone does not keep a draft, and blank text counts as none.
  saveCardifyDraft('Emma', 'run', { ...EMPTY, customPos: 'n.', customText: ' ' })
  expect(storage.get(KEY)).toBe('{}')

  const drafts = {
    kept: { updatedAt: 1 },
    old: { updatedAt: 0 },
    text: { updatedAt: '1' },
    no: null,
  }
  storage.set(KEY, JSON.stringify(drafts))
  // "kept" is then exactly as old as allowed and stays, while "old" is 1 ms over. A time that is
  // not a number ends a draft too.
  pruneCardifyDrafts(CARDIFY_DRAFT_MAX_AGE_MS + 1)
  expect(JSON.parse(storage.get(KEY)!)).toEqual({ kept: drafts.kept })
})

test('a word that the dictionary lacks offers its stored senses', () => {
  const definition = '[{"pos":"n.","text":"a"},{"text":"b"},{"pos":"n.","text":"c"},7]'
  // Senses with the same part of speech join one group even when they are not adjacent. A missing
  // one becomes an empty string, and the 7 is skipped.
  expect(definitionsOfStagedWord({ definition }, [])).toMatchObject([
    { pos: 'n.', posLabel: '名词 noun', definitions: ['a', 'c'] },
    { pos: '', definitions: ['b'] },
  ])
  expect(definitionsOfStagedWord({ definition: 'n. plain' })).toEqual([])
})

test('every part of speech is offered once, an unusual current one first', () => {
  const { dictItems, extraItems } = posChoices(groups, 'intj.')
  expect(dictItems).toEqual([{ key: 'v.', short: '动词' }])
  // "intj." is not in the fixed list, so it is put in front. "v." is left out between "n." and
  // "vt." because the dictionary already offers it.
  expect(extraItems.slice(0, 3).map(({ short }) => short)).toEqual(['感叹词', '名词', '及物动词'])
})
