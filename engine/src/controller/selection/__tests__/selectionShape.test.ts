/*
 * Checks which boxes of words are joined into one block, by the left and right edges of the
 * result.
 */
import { expect, test } from 'vitest'
import { mergeRectsForSelection } from '../selectionShape'

const box = (left: number, top: number, width: number, height = 20) => ({
  left,
  top,
  width,
  height,
  right: left + width,
  bottom: top + height,
})

// A gap of 5 is bridged, one of 17 is not. The line at top 0 comes before the one at 5, though it
// stands further right.
test.each([
  ['marked words make one block', [box(0, 0, 40), box(45, 1, 30, 18)], [[0, 75]]],
  [
    'words far apart make two',
    [box(0, 0, 40), box(57, 0, 30)],
    [
      [0, 40],
      [57, 87],
    ],
  ],
  [
    'the lines of two columns stay apart',
    [box(0, 5, 40), box(45, 5, 55), box(200, 0, 50), box(255, 6, 45), box(0, 35, 100)],
    [
      [200, 300],
      [0, 100],
      [0, 100],
    ],
  ],
])('%s', (_, boxes, blocks) => {
  expect(mergeRectsForSelection(boxes).map(({ left, right }) => [left, right])).toEqual(blocks)
})
