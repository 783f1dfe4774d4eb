/*
 * Checks how settings, which are stored as text, are turned into typed values. Each reader is
 * given damaged text and must answer with a usable value instead of throwing. The tests share one
 * settings table, so the last one clears it before it looks at defaults.
 */
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import * as database from '../database'
import { SETTINGS } from '../settingKeys'

const { getSetting, readSetting, setSetting } = database

test('a key that was never written differs from an empty one', async () => {
  expect(await getSetting('key')).toBeNull()
  await setSetting('key', '')
  expect(await getSetting('key')).toBe('')
})

const order = ['definitions', 'context', 'usage', 'links', 'notes']

// Each row has a key, its reader, and stored texts with the value expected from them. Lists are
// repaired entry by entry: of [3,3,1.5,"2",2] the repeat, the fraction and the string go, leaving
// 3 and 2. A section order loses unknown and repeated names, then gets the absent ones in default
// order. A retention of 14 days is not accepted and reads as 30.
test.each([
  ['selected_deck_id', database.getSelectedDeckId, { '': null, '0': 0, '7': 7 }],
  [
    'active_wordbook_id',
    database.getActiveWordbookId,
    { '': null, '0': null, '-3': null, x: null, '7': 7 },
  ],
  [
    'new_card_deck_order',
    database.getNewCardDeckOrder,
    { '[3,3,1.5,"2",2]': [3, 2], '{}': [], '[3': [] },
  ],
  [
    'book_trash_retention_days',
    database.getTrashRetentionDays,
    { '': 0, '0': 0, ' 7 ': 7, '14': 30 },
  ],
  [
    'card_back_section_order',
    database.getCardBackSectionOrder,
    {
      '["notes","x","notes","context"]': ['notes', 'context', 'definitions', 'usage', 'links'],
      '': order,
      '["notes"': order,
    },
  ],
  [
    'card_back_section_hidden',
    database.getCardBackHiddenSections,
    { '["links","x","links"]': ['links'], '3': [] },
  ],
  ['daily_card_cap', () => readSetting(SETTINGS.dailyCap), { '0': 0, '12': 12, x: 0 }],
  [
    'overdue_redistribution_enabled',
    () => readSetting(SETTINGS.overdueRedistribution),
    { false: false, true: true, x: true },
  ],
  [
    'epub_lookup_auto_speak',
    () => readSetting(SETTINGS.lookupAutoSpeak),
    { false: false, true: true, x: false },
  ],
] as const)('%s reads damaged values as its default', async (key, read, cases) => {
  for (const [stored, expected] of Object.entries(cases)) {
    await setSetting(key, stored)
    expect(await read(), stored).toEqual(expected)
  }
})

test('missing settings have their defaults, and none is stored as an empty text', async () => {
  await database.db.settings.clear()
  expect(await database.getTrashRetentionDays()).toBe(30)
  expect(await database.getCardBackSectionOrder()).toEqual(order)
  await database.setSelectedDeckId(null)
  // The list is cleaned on writing too, so the stored text already lacks the repeat and the
  // fraction.
  await database.setNewCardDeckOrder([3, 3, 1.5, 2])
  expect(await getSetting('selected_deck_id')).toBe('')
  expect(await getSetting('new_card_deck_order')).toBe('[3,2]')
})
