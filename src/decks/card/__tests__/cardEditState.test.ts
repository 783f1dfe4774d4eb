import { expect, test } from 'vitest'
import { buildSummaryHtml } from '../../../db/cards/cardSummary'
import {
  cardToEditState,
  editStateKey,
  flattenDictSenses,
  indexOfDefinition,
  toggleDefinition,
} from '../cardEditState'

test('a card opens with its stored definitions, else with those of its back', () => {
  const back = buildSummaryHtml({ word: 'run', definitions: [{ pos: 'n.', text: '赛跑' }] })
  const old = cardToEditState({ back, notes: 'x' })
  expect(old).toEqual({ defs: [{ pos: 'n.', text: '赛跑' }], linkGroups: [], note: 'x' })
  const defs = [{ pos: 'v.', text: '跑', senseNote: 'fast' }]
  const state = cardToEditState({ back, definitions: JSON.stringify(defs) })
  expect(state).toMatchObject({ defs, note: '' })
  expect(editStateKey(state, '')).toBe(editStateKey({ ...state, note: 'ignored' }, ''))
  expect(editStateKey(state, '')).not.toBe(editStateKey(state, 'typed'))
})

test('a sense is chosen and given up again, however it is spaced', () => {
  const chosen = [{ pos: 'n.', text: 'A  Cat' }]
  expect(toggleDefinition(chosen, { pos: 'n.', text: 'a cat' })).toEqual([])
  const [sense, bare] = flattenDictSenses([
    { pos: 'v.', definitions: ['a cat', 'b'], examples: [{ en: 'Cat!', zh: '' }] },
  ])
  expect(bare).toEqual({ pos: 'v.', text: 'b' })
  const both = toggleDefinition(chosen, { ...sense!, senseNote: 'x' })
  expect(both).toEqual([...chosen, { pos: 'v.', text: 'a cat', example: 'Cat!' }])
  expect(indexOfDefinition(both, sense!)).toBe(1)
})
