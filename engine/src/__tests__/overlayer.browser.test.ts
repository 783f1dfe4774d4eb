/*
 * Checks the layer of marks that is drawn over a chapter: where marks lie, which one a tap hits,
 * and the exact shapes. A mark is added under a key with a range and a draw function; the layer
 * turns the range into boxes and passes them to that function. After the layout changes, redraw
 * has to run before hit tests agree with the text again. The draw functions are also called
 * directly with made-up boxes, which needs no chapter.
 */
import { expect, test, vi } from 'vitest'
import { Overlayer, READ_ALOUD_KEY_PREFIX } from '../overlayer'
import type { AnnotationBox, DrawAnnotation } from '../shared/renderer'
import { showChapter } from './chapterFrame'

const BODY =
  '<p>one</p><ul style="padding: 0"><li>also</li></ul><p>two <b>words</b></p><p>three</p>'

/**
 * Covers the text from the start of `from` to the end of `to`. Each string must lie within a
 * single text node, and its first occurrence in the document is taken.
 */
function rangeOver(doc: Document, from: string, to = from): Range {
  const find = (text: string) => {
    const walker = doc.createTreeWalker(doc.body, NodeFilter.SHOW_TEXT)
    while (walker.nextNode()) {
      const at = (walker.currentNode as Text).data.indexOf(text)
      if (at >= 0) return [walker.currentNode, at] as const
    }
    throw new Error(`no ${text}`)
  }
  const range = doc.createRange()
  range.setStart(...find(from))
  const [node, at] = find(to)
  range.setEnd(node, at + to.length)
  return range
}

const box = (left: number, top: number, width: number, height: number): AnnotationBox => ({
  left,
  top,
  width,
  height,
  right: left + width,
  bottom: top + height,
})

/**
 * Reads the attributes of the first shape in a mark, or gives an empty object when nothing was
 * drawn.
 */
function shapeOf(element: SVGElement): Record<string, string> {
  const shape = element.firstElementChild
  return Object.fromEntries([...(shape?.attributes ?? [])].map(({ name, value }) => [name, value]))
}

test('marks lie over their text, follow it, and the latest one takes the tap', async () => {
  const doc = await showChapter(BODY)
  const layer = new Overlayer(doc)
  document.body.append(layer.element)
  const word = rangeOver(doc, 'words')
  const { left, top, right, bottom } = word.getBoundingClientRect()

  layer.add('low', rangeOver(doc, 'two', 'words'), Overlayer.highlight, { color: 'blue' })
  // A function that returns the range is accepted in place of a range.
  layer.add('high', () => word, Overlayer.underline)
  expect(layer.hitTest({ x: left, y: top })).toEqual(['high', word])
  // The right and bottom edges don't belong to a box, so boxes that touch never both claim a
  // point.
  expect(layer.hitTest({ x: right, y: top })).toEqual([])
  expect(layer.hitTest({ x: left, y: bottom })).toEqual([])
  // Adding under a known key replaces the mark and makes it the latest, so it now wins over
  // 'high'.
  layer.add('low', rangeOver(doc, 'two', 'words'), Overlayer.highlight)
  layer.add(`${READ_ALOUD_KEY_PREFIX}x`, word, Overlayer.highlight)
  // The read-aloud mark is on top but is passed over, so the tap reaches the mark beneath it.
  expect(layer.hitTest({ x: left, y: top })[0]).toBe('low')

  doc.body.style.paddingTop = '100px'
  layer.redraw()
  expect(layer.hitTest({ x: left, y: top })).toEqual([])
  // The rectangle serves as the point, since its x and y are the top left corner of the word.
  expect(layer.hitTest(word.getBoundingClientRect())[0]).toBe('low')
  // The marks let the pointer through to the text, which is why taps are resolved by hitTest.
  for (const mark of layer.element.children) {
    expect(getComputedStyle(mark).pointerEvents).toBe('none')
  }
  layer.remove('low')
  layer.remove('none')
  // Removing an unknown key does no harm. What remains is 'high' and the read-aloud mark.
  expect(layer.element.children).toHaveLength(2)
  layer.element.remove()
})

test('a range over blocks of any kind is marked line by line, without a gap', async () => {
  const doc = await showChapter(BODY)
  const drawn: AnnotationBox[][] = []
  const draw: DrawAnnotation = (boxes) => {
    drawn.push(boxes)
    return Overlayer.highlight(boxes)
  }
  const layer = new Overlayer(doc)
  layer.add('x', rangeOver(doc, 'ne', 'thr'), draw)
  const widths = ['ne', 'also', 'two ', 'words', 'thr'].map(
    (text) => rangeOver(doc, text).getBoundingClientRect().width,
  )
  // A box as wide as the one before it is dropped, so that a piece of text reported twice in a row
  // counts once.
  const boxes = drawn[0]!.filter(({ width }, i, all) => width !== all[i - 1]?.width)
  expect(boxes.map(({ width }) => width)).toEqual(widths)

  const { left, right } = rangeOver(doc, 'words').getBoundingClientRect()
  // The window is a horizontal span. Of all the boxes only that of 'words' reaches into it, so the
  // other boxes of the same mark are left out.
  const exported = layer.exportWindow(right - 1, right + 100)
  expect(exported).toMatchObject([{ draw }])
  expect(exported[0]!.rects.every((rect) => rect.left === left)).toBe(true)
  expect(layer.exportWindow(right + 1, right + 100)).toEqual([])
})

// A line along an edge is centred on it: with the bottom at 60 and 2 px of thickness it starts at
// 59, and with the right edge at 40 and 4 px at 38. The frame grows by its padding on each side,
// from 30 to 34 in width. The wave starts 1 px below the box and rises 3 px per half wave. For the
// ribbon, columns repeat every 300 + 40 = 340 px from 20, so the box at 700 opens the third one.
test.each<[string, SVGElement, Record<string, string>]>([
  [
    'a line below the text',
    Overlayer.underline([box(10, 20, 30, 40)]),
    { x: '10', y: '59', width: '30', height: '2' },
  ],
  [
    'a line beside vertical text',
    Overlayer.underline([box(10, 20, 30, 40)], { writingMode: 'vertical-rl', width: 4 }),
    { x: '38', y: '20', width: '4', height: '40' },
  ],
  [
    'a line through vertical text',
    Overlayer.strikethrough([box(10, 20, 30, 40)], { writingMode: 'vertical-lr' }),
    { x: '25', y: '20', width: '2', height: '40' },
  ],
  [
    'a frame with room',
    Overlayer.outline([box(10, 20, 30, 40)], { padding: 2 }),
    { x: '8', y: '18', width: '34', height: '44', rx: '3' },
  ],
  ['waves', Overlayer.squiggly([box(0, 0, 9, 10)]), { d: 'M0 11l4.5 -3l4.5 3' }],
  [
    'waves beside vertical text',
    Overlayer.squiggly([box(0, 0, 10, 9)], { writingMode: 'vertical-rl' }),
    { d: 'M9 0l3 4.5l-3 4.5' },
  ],
  [
    'the fifth ribbon of the third column',
    Overlayer.ribbon([box(700, 90, 8, 20)], {
      columnWidth: 300,
      gap: 40,
      contentLeft: 20,
      contentTop: 50,
      topExtent: 50,
      stack: 5,
    }),
    { points: '962,0 980,0 980,76 971,70.28 962,76' },
  ],
])('draws %s', (_, mark, shape) => {
  // Compares only the listed attributes; others, such as colours, may be present.
  expect(shapeOf(mark)).toMatchObject(shape)
})

test('a ribbon without a column draws nothing and says so', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // A column width of 0 gives no place to draw at, so the mark stays empty and doesn't throw.
  expect(Overlayer.ribbon([box(0, 0, 1, 1)], { columnWidth: 0 }).childElementCount).toBe(0)
  expect(warn.mock.lastCall?.[0]).toBe('[Bookmark] ribbon draw skipped:')
})
