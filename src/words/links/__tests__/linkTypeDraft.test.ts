/*
 * Checks which palette place a new link type starts on, and when a draft counts as changed.
 */
import { expect, test } from 'vitest'
import { CUSTOM_LINK_PALETTE } from '../../../db/words/linkTypes'
import { isLinkTypeDraftDirty, nextFreePaletteIndex } from '../linkTypeDraft'

test('a new link type gets the first free colour and is worth saving once named', () => {
  const used = (...places: number[]) => places.map((place) => CUSTOM_LINK_PALETTE[place]!)
  // With places 0 and 2 taken, 1 is free. A full palette has no free place, and the -1 of the
  // search becomes 0.
  expect([used(0, 2), [...CUSTOM_LINK_PALETTE], []].map(nextFreePaletteIndex)).toEqual([1, 0, 0])
  const draft = { label: ' ', initLabel: '', colorIdx: 3, initColorIdx: 0 }
  const known = { id: 'c_1', label: ' a ', initLabel: 'a', colorIdx: 0, initColorIdx: 0 }
  const drafts = [draft, { ...draft, label: 'a' }, known, { ...known, colorIdx: 1 }]
  // Labels are compared trimmed: ' ' is still no name, and ' a ' equals 'a'. A new type's colour
  // alone doesn't count.
  expect(drafts.map(isLinkTypeDraftDirty)).toEqual([false, true, false, true])
})
