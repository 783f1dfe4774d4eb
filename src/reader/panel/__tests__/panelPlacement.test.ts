/*
 * Checks the geometry of the panel and of the overlay's holes with plain numbers, without
 * rendering anything. Selections are written as pixels in a window 800 high and turned into
 * fractions of it. The tables cover the side and the room chosen, the horizontal place, and the
 * final top and height; the last test samples the overlay point by point.
 */
import { expect, test } from 'vitest'
import { mergeHoleRects } from '../handleHoles'
import { computePanelPlacement, fitPanel } from '../panelPlacement'

const box = (top: number, bottom: number) => ({
  left: 0,
  right: 1,
  top: top / 800,
  bottom: bottom / 800,
})
/**
 * `box` gives fractions of the window, while `lineHeight` and `gap` are pixels: the place below
 * the first line of a sentence at 200 is 200 + 30 + 5 = 235.
 */
const sentence = (top: number, bottom: number) => ({
  sentenceRect: { ...box(top, bottom), lineHeight: 30, gap: 5 },
})

test.each([
  ['below a sentence near the top', sentence(200, 300), ['down', 300, 400]],
  ['below whenever that is enough', sentence(400, 450), ['down', 450, 350]],
  ['above a sentence near the bottom', sentence(600, 700), ['up', 600, 400]],
  ['below the first line of a long sentence', sentence(200, 620), ['down', 235, 400]],
  ['on the page when the sentence began before it', sentence(-200, 700), ['down', 0, 400]],
  ['above, clear of the status bar', { ...sentence(400, 700), safeTop: 47 }, ['up', 400, 353]],
  ['on the page, below the status bar', { ...sentence(-200, 700), safeTop: 47 }, ['down', 47, 400]],
  ['in what little room a selection leaves', { pos: box(50, 710) }, ['down', 710, 90]],
  [
    'centred on request',
    { ...sentence(200, 300), placement: 'center' as const },
    ['center', 0, 400],
  ],
])('%s', (_, input, [direction, anchor, maxHeight]) => {
  const placement = computePanelPlacement({ viewportW: 360, viewportH: 800, ...input })
  expect(placement).toEqual({ direction, anchor, maxHeight, left: 16, width: 328 })
})

test.each([
  ['in the left column', 0.25, 110],
  ['in the right column', 0.75, 750],
  ['in a narrow column, without leaving the window', 0.25, 16, 800],
  ['over both columns', undefined, 430],
])('the panel stands by its selection %s', (_, columnCenter, left, viewportW = 1280) => {
  // The panel is centred on the column but stays 16 from the edge: 0.25 of 1280 is 320, less half
  // of 420 gives 110; in a window of 800 that would be -10, so it becomes 16.
  const pos = { ...box(50, 100), columnCenter }
  const placement = computePanelPlacement({ viewportW, viewportH: 800, pos })
  expect(placement).toMatchObject({ left, width: 420 })
})

test.each([
  ['only as high as its content', sentence(200, 300), 100, { top: 300, height: 100 }],
  ['over a selection that leaves no room', { pos: box(50, 710) }, 500, { top: 640, height: 160 }],
  ['over a sentence in an enlarged window', sentence(0, 500), 500, { top: 107, height: 160 }, 267],
])('the panel stands %s', (_, input, contentHeight, expected, viewportH = 800) => {
  // Under a selection that ends at 710 there are 90 left, so the panel moves up over it until 160
  // fit: 800 - 160 = 640.
  const placement = computePanelPlacement({ viewportW: 360, viewportH, ...input })
  expect(fitPanel(placement!, contentHeight, { safeTop: 0, viewportH })).toEqual(expected)
})

test('the overlay covers everything but two overlapping holes', () => {
  const holes = [
    { cx: 20, cy: 100, r: 40 },
    { cx: 70, cy: 120, r: 40 },
  ]
  const rects = mergeHoleRects(holes, 200, 300)
  for (let x = 5; x < 200; x += 10) {
    for (let y = 5; y < 300; y += 10) {
      // The sample points end in 5 and the holes' edges in 0, so no point lies on an edge. Exactly
      // 1 outside the holes also rules out overlapping rectangles.
      const isInHole = holes.some(({ cx, cy, r }) => Math.abs(x - cx) < r && Math.abs(y - cy) < r)
      const covering = rects.filter(
        (r) => x > r.left && x < r.left + r.width && y > r.top && y < r.top + r.height,
      )
      expect(covering).toHaveLength(isInHole ? 0 : 1)
    }
  }
})
