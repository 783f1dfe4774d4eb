/*
 * Checks the pure functions behind the card editor: opening a card, toggling senses and saving.
 * The cases feed the result of one function into the next, so they also pin down that the shapes
 * fit together.
 */
import { expect, test } from 'vitest'
import { makeCard } from '../../../../tests/fixtures/card'
import { buildSummaryHtml } from '../../../db/cards/cardSummary'
import {
  cardToEditState,
  editStateKey,
  flattenDictSenses,
  indexOfDefinition,
  serializeEditedCard,
  toggleDefinition,
} from '../cardEditState'

test('a card opens with its stored definitions, else with those of its back', () => {
  const back = buildSummaryHtml({ word: 'run', definitions: [{ pos: 'n.', text: '赛跑' }] })
  const old = cardToEditState({ back, notes: 'x' })
  expect(old).toEqual({ defs: [{ pos: 'n.', text: '赛跑' }], linkGroups: [], note: 'x' })
  const defs = [{ pos: 'v.', text: '跑', senseNote: 'fast' }]
  const state = cardToEditState({ back, definitions: JSON.stringify(defs) })
  expect(state).toMatchObject({ defs, note: '' })
  // The key depends on content alone, so a copy of the state does not count as an edit.
  expect(editStateKey(state)).toBe(editStateKey({ ...state }))
  expect(editStateKey(state)).not.toBe(editStateKey({ ...state, note: 'typed' }))
})

test('a sense is chosen and given up again, however it is spaced', () => {
  // The double space and the capital are deliberate: matching folds both, so this equals 'a cat'.
  const chosen = [{ pos: 'n.', text: 'A  Cat' }]
  expect(toggleDefinition(chosen, { pos: 'n.', text: 'a cat' })).toEqual([])
  // Two definitions share one example: the first gets 'Cat!' without the empty translation, and
  // the second gets no example field at all.
  const [sense, bare] = flattenDictSenses([
    { pos: 'v.', definitions: ['a cat', 'b'], examples: [{ en: 'Cat!', zh: '' }] },
  ])
  expect(bare).toEqual({ pos: 'v.', text: 'b' })
  // 'v.' differs from 'n.', so the same text is added as a second sense. The added copy loses its
  // `senseNote`.
  const both = toggleDefinition(chosen, { ...sense!, senseNote: 'x' })
  expect(both).toEqual([...chosen, { pos: 'v.', text: 'a cat', example: 'Cat!' }])
  expect(indexOfDefinition(both, sense!)).toBe(1)
})

test('a save rebuilds the back, refreshes link types and clears what is empty', () => {
  const card = makeCard({ id: 1, front: '[sound:run.mp3]run' })
  const group = { label: '旧', fg: 'red', bg: 'white', items: [{ word: 'walk', note: 'slower' }] }
  const renamed = { label: '新', fg: 'blue', bg: 'black' }
  // The fields stand out of order, with an empty example, to show that saving fixes the order and
  // drops blanks.
  const state = {
    defs: [{ senseNote: 'fast', example: '', text: '跑', pos: 'v.' }],
    linkGroups: [
      { type: 'c_1', ...group },
      { type: 'c_gone', ...group },
    ],
    note: '  ',
  }
  // The types hold only `c_1`, so its group takes the new label and colours, while `c_gone` keeps
  // what was stored.
  const saved = serializeEditedCard(state, card, { c_1: renamed })!
  expect(saved.definitions).toBe('[{"pos":"v.","text":"跑","senseNote":"fast"}]')
  expect(saved.back).toContain('data-sound="run.mp3"')
  expect(saved.wordLinks).toBe(
    JSON.stringify([{ type: 'c_1', ...renamed, items: group.items }, state.linkGroups[1]]),
  )
  // The key must be present with the value undefined, which marks the field as one to clear.
  expect(saved).toHaveProperty('notes', undefined)
  expect(serializeEditedCard({ ...state, linkGroups: [] }, card, {})?.wordLinks).toBeUndefined()
  expect(serializeEditedCard({ ...state, defs: [] }, card, {})).toBeNull()
})
