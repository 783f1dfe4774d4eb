/*
 * Checks that a malformed changelog still gives usable entries, and which entry counts as visible
 * while scrolling.
 */
import { expect, test } from 'vitest'
import { groupChangelogByYear, parseChangelogEntries, visibleEntryIndex } from '../about/changelog'

test('broken entries and notes are dropped one by one, and undated ones are grouped apart', () => {
  // The first two go for lack of a version name; a bad field in the others falls back to an empty
  // or zero value.
  const entries = parseChangelogEntries([
    null,
    { versionName: '' },
    {
      versionName: '2.0',
      publishedAt: '2026-03-07T12:00',
      notes: [{ text: '' }, 7, { type: 1, text: '好' }],
    },
    { versionName: '1.1', versionCode: '9', publishedAt: 'soon', notes: 'none' },
    { versionName: '1.0', publishedAt: '2026-01-07T12:00' },
  ])
  expect(entries.map(({ notes }) => notes)).toEqual([[{ type: '', text: '好' }], [], []])
  expect(entries[1]?.versionCode).toBe(0)
  expect(
    groupChangelogByYear(entries).map(({ year, items }) => [year, items.map(({ index }) => index)]),
  ).toEqual([
    ['2026', [0, 2]],
    ['更早', [1]],
  ])
})

// The last card whose top has reached 8 is chosen, or the first if none has; at the end the last
// card wins.
test.each([
  [[], false, 0],
  [[20, 300], false, 0],
  [[-400, 8, 300], false, 1],
  [[-400, 8, 300], true, 2],
])('cards at %j, at the end: %s', (tops, atEnd, index) => {
  expect(visibleEntryIndex(tops, 8, atEnd)).toBe(index)
})
