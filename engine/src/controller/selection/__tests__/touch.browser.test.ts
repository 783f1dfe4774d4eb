/*
 * Puts a finger on the text of a small book and checks what the reader reports to the app:
 * lookups, selections, clicks and moves. Texts are found by their words, and `placeOf` gives the
 * point that the finger touches. A test then waits with `reader.next` for the report that answers
 * the gesture, or looks with `reader.all` at the reports so far. `press` leaves the finger down,
 * so a test has to lift it before the next gesture.
 */
import { expect, test } from 'vitest'
import { buildEpub } from '../../../../../tests/fixtures/epub'
import { openInFrame, type ReaderFrame } from '../../../../../tests/fixtures/readerFrame'
import { finger } from '../../../paginator/__tests__/finger'
import type { PageTurnStyle, ScreenPoint } from '../../../protocol'
import { findText, type Point, placeOf } from './textOnPage'

/** Every word is there once, so that it can be found and told from all others. */
const sentence = (p: number, s: number) =>
  `So ${Array.from({ length: 8 }, (_, w) => `w${p}x${s}x${w}`).join(' ')}.`
const paragraph = (p: number) => Array.from({ length: 4 }, (_, s) => sentence(p, s)).join(' ')
/**
 * Both chapters get this body, so a word is unique only within its chapter; `findText` takes the
 * first chapter on screen that has it.
 */
const body = Array.from({ length: 30 }, (_, p) => `<p>${paragraph(p)}</p>`).join('')
const book = new Blob([buildEpub({ chapters: ['One', 'Two'].map((title) => ({ title, body })) })])

/**
 * The wait for a press that may select nothing, where there is no report to wait for.
 */
const PRESS_MS = 600

/** Puts a finger on a word and keeps it there until the word is selected. */
async function press(reader: ReaderFrame, point: Point): Promise<void> {
  // Counted before the touch, since earlier selections are still in the list and would end the
  // wait at once.
  const before = reader.all('onSelectionEnd').length
  await finger.down(point)
  await expect.poll(() => reader.all('onSelectionEnd')).toHaveLength(before + 1)
}

/** Leaves out what a busy Chromium can leave out of a touch that follows a long press. */
function losePointerEvents(...windows: Window[]): void {
  for (const target of windows) {
    for (const type of ['pointerdown', 'pointerup']) {
      // Capturing on the window comes before the listeners of the document, so those get no press
      // from the pointer. Touch events still pass, and `touchstart` has to do the work alone.
      target.addEventListener(type, (event) => event.stopImmediatePropagation(), true)
    }
  }
}

/**
 * Reports give places as shares of the window: x 0.5 in a window 800 wide is 400. This holds as
 * long as the reader fills the window of the test.
 */
const onPage = ({ x, y }: ScreenPoint): Point => [x * window.innerWidth, y * window.innerHeight]

const lastSelection = (reader: ReaderFrame) => reader.all('onSelectionEnd').at(-1)!

/** What the reader sees must stay where it is while text is selected. */
const scrollPlace = (reader: ReaderFrame) => reader.view().renderer.start

test('a tap looks a word up with its sentence, and the next one only closes the card', async () => {
  const reader = await openInFrame(book)
  await finger.tap(placeOf(reader, 'w1x2x4'))
  const selection = await reader.next('onSelectionEnd')
  expect(selection).toMatchObject({
    text: 'w1x2x4',
    source: 'tap',
    contextText: sentence(1, 2),
    snapshotText: [0, 1, 2, 3].map(paragraph).join('\n\n'),
    footnote: false,
  })
  const { snapshotText = '', hlStart, hlEnd } = selection
  // The offsets count within the snapshot. A paragraph here has 239 characters, so after paragraph
  // 0 and two line ends the highlight goes from 241 to 480.
  expect(snapshotText.slice(hlStart, hlEnd)).toBe(paragraph(1))
  // No handles are drawn for which the app would have to let touches through.
  expect(selection.pos).not.toHaveProperty('endAnchor')
  // A lookup must not leave the word selected in the browser.
  expect(reader.chapter().doc.getSelection()!.isCollapsed).toBe(true)

  // The lookup has opened the card, so this tap comes back as a plain click. Only when the app has
  // reported the card closed does a tap on the same word look it up.
  await finger.tap(placeOf(reader, 'w0x0x1'))
  await reader.next('onClick')
  reader.send('setCardVisible', false)
  await finger.tap(placeOf(reader, 'w0x0x1'))
  expect((await reader.next('onSelectionEnd')).text).toBe('w0x0x1')
})

test('the numbers of notes and lines are no part of what is kept with a word', async () => {
  const raised = '<a href="#note-1" style="vertical-align: super">1</a>'
  const line = '<span class="linenum">I. 2. 135</span>'
  // Four kinds of number: a line number by its class, a bare note mark, a link in brackets and a
  // raised link. The brackets must go with their link, and one space must remain between "sails"
  // and "home".
  const body = `<p>${line} A ship[^1] sails [<a href="#note-2">2</a>] home.${raised} Gulls cry.</p>`
  const chapter = { title: 'One', body, notes: ['One.', 'Two.'] }
  const reader = await openInFrame(new Blob([buildEpub({ chapters: [chapter] })]))
  await finger.tap(placeOf(reader, 'ship'))
  const { contextText, snapshotText = '' } = await reader.next('onSelectionEnd')
  expect(contextText).toBe('A ship sails home.')
  expect(snapshotText).toMatch(/^A ship sails home. Gulls cry./)
})

// A line end in the source of a <p> is shown as a space, so the sentence runs on, as it does over
// a <br/>. In a <pre> the line end is shown and bounds the sentence. The <i> bounds it nowhere.
test.each([
  ['p', '\n', 'They sail to the ship at dawn.'],
  ['pre', '\n', 'to the ship at dawn.'],
  ['p', '<br/>', 'They sail to the ship at dawn.'],
])('the sentence in a <%s> goes as far as it is shown', async (tag, lineEnd, contextText) => {
  const body = `<${tag}>Hush.${lineEnd}They <i>sail</i>${lineEnd}to the ship at dawn.</${tag}>`
  const reader = await openInFrame(new Blob([buildEpub({ chapters: [{ title: 'One', body }] })]))
  await finger.tap(placeOf(reader, 'ship'))
  expect(await reader.next('onSelectionEnd')).toMatchObject({ text: 'ship', contextText })
})

test('words on pages of a fixed size are found where they are shown', async () => {
  const words = `<p style="position: absolute; left: 400px; top: 700px">${sentence(1, 1)}</p>`
  const page = { width: 1000, height: 1500 }
  const fixed = new Blob([buildEpub({ page, chapters: [{ title: 'One', body: words }] })])
  const reader = await openInFrame(fixed)
  const [x, y] = placeOf(reader, 'w1x1x3')
  await finger.tap([x, y])
  const { text, pos } = await reader.next('onSelectionEnd')
  expect(text).toBe('w1x1x3')
  // The middle of the reported box, turned from a share into pixels, may miss the touched point by
  // less than one pixel.
  expect(Math.abs(((pos.left + pos.right) / 2) * innerWidth - x)).toBeLessThan(1)
  expect(Math.abs(((pos.top + pos.bottom) / 2) * innerHeight - y)).toBeLessThan(1)

  // This tap only closes the card of the first one, so that the press starts afresh.
  await finger.tap([x, y])
  await press(reader, [x, y])
  const { highlights } = reader.chapter().doc.defaultView!.CSS
  // A chapter without an annotation layer gets its selection as a tint. Each highlight is a set of
  // ranges, and a range as a string is its text.
  const tinted = () => [...highlights.values()].flatMap((highlight) => [...highlight].map(String))
  expect(tinted()).toEqual(['w1x1x3'])
  await finger.up()
  reader.send('clearSelection')
  await reader.caughtUp()
  expect(tinted()).toEqual([])
})

test.each<PageTurnStyle>(['slide', 'card', 'scroll', 'noAnimation'])(
  'text is selected with a long press and with handles, %s',
  async (pageTurnStyle) => {
    const reader = await openInFrame(book, { style: { pageTurnStyle } })
    const start = scrollPlace(reader)
    const word = placeOf(reader, 'w1x1x3')
    await press(reader, word)
    expect(await reader.next('onSelectionEnd')).toMatchObject({ text: 'w1x1x3', source: 'drag' })

    const goal = placeOf(reader, 'w1x2x7')
    await finger.drag(word, goal)
    await finger.up()
    // The finger stops in the middle of its goal, so the last word may be cut: half of "w1x2x7" is
    // "w1x". The pattern allows a few letters more or less, but not the whole word.
    expect((await reader.next('onSelectionEnd')).text).toMatch(/^w1x1x3 .* w1x2x6 w1x?2?x?$/)

    // The handle hangs below its line; the text under the finger itself does not count.
    const grip = onPage(lastSelection(reader).pos.endAnchor!)
    // The finger holds the handle below the line, so it moves by the distance between the two
    // lines and not to the word itself.
    const down = placeOf(reader, 'w1x3x2')[1] - placeOf(reader, 'w1x2x7')[1]
    await finger.down(grip)
    await finger.drag(grip, [placeOf(reader, 'w1x3x2')[0], grip[1] + down])
    await finger.up()
    expect((await reader.next('onSelectionEnd')).text).toMatch(/^w1x1x3 .* w1x3x1 w1x?3?x?$/)

    // Past the start, the same finger goes on selecting backwards.
    const back = onPage(lastSelection(reader).pos.endAnchor!)
    const up = placeOf(reader, 'w1x0x4')[1] - placeOf(reader, 'w1x3x2')[1]
    await finger.down(back)
    await finger.drag(back, [placeOf(reader, 'w1x0x4')[0], back[1] + up], { steps: 20 })
    await finger.up()
    // The start of "w1x1x3" stays fixed and is now the end, so the text stops with the space
    // before it. In front, "w1x0x4" may be cut.
    expect((await reader.next('onSelectionEnd')).text).toMatch(/^\w*x4 w1x0x5 .* w1x1x2 $/)
    expect(scrollPlace(reader)).toBe(start)
    expect(reader.all('onSelectionCleared')).toEqual([])

    await finger.tap(placeOf(reader, 'w0x0x1'))
    await reader.next('onSelectionCleared')
    expect(reader.chapter().doc.querySelectorAll('.nuvik-handle, .nuvik-catcher')).toHaveLength(0)
    // One report from the press and one from each of the three lifts after a drag; the tap that
    // ended the selection has looked nothing up.
    expect(reader.all('onSelectionEnd')).toHaveLength(4)
  },
)

test('each handle of a short word moves its own end', async () => {
  const reader = await openInFrame(book)
  await press(reader, placeOf(reader, 'So'))
  await finger.up()
  const grip = onPage(lastSelection(reader).pos.endAnchor!)
  await finger.down(grip)
  // Were the start handle taken instead, the selection would no longer begin with "So".
  await finger.drag(grip, [grip[0] + 100, grip[1]])
  await finger.up()
  // Lifting the finger after the press can report the bare word again, so the latest report is
  // polled rather than the next one taken.
  await expect.poll(() => lastSelection(reader).text).toMatch(/^So w0x0x0/)
})

test.each([
  ['', false],
  [' without its pointer events', true],
])(
  'the tap that ends a selection%s does nothing else, and the next one counts at once',
  async (_, isBusy) => {
    const reader = await openInFrame(book)
    const highlighted = findText(reader, 'w0x1x1')
    // The tap below lands on this highlight, which would answer with `onAnnotationClick` if the
    // tap got through.
    reader.send('addHighlight', { cfi: reader.view().getCFI(0, highlighted) })
    await press(reader, placeOf(reader, 'w1x1x3'))
    await finger.up()
    // Only now, since the long press before it still needs its pointer events.
    if (isBusy) losePointerEvents(reader.chapter().doc.defaultView!)
    await finger.tap(placeOf(reader, 'w0x1x1'))
    await reader.next('onSelectionCleared')
    await reader.next('onClick')
    expect(reader.all('onAnnotationClick')).toEqual([])
    // As from a link on which Enter is pressed.
    const click = new MouseEvent('click', { bubbles: true, cancelable: true })
    // `dispatchEvent` returns false when a listener has prevented the default. This click has
    // detail 0 and must pass, although the last press did end a selection.
    expect(reader.chapter().doc.body.dispatchEvent(click)).toBe(true)
    expect(lastSelection(reader)).toMatchObject({ text: 'w1x1x3', source: 'drag' })
    reader.send('setCardVisible', false)
    await reader.caughtUp()
    await finger.tap(placeOf(reader, 'w0x0x1'))
    await expect.poll(() => lastSelection(reader)).toMatchObject({ text: 'w0x0x1', source: 'tap' })
  },
)

test('a tap on the margin ends a selection too, and the next one counts at once', async () => {
  const reader = await openInFrame(book, { style: { pageTurnStyle: 'scroll', topMargin: 90 } })
  await press(reader, placeOf(reader, 'w1x1x3'))
  await finger.up()
  // The point at 30 lies within the top margin of 90, beside the chapters, so the page's own
  // window gets the tap.
  losePointerEvents(reader.window)
  await finger.tap([200, 30])
  await reader.next('onSelectionCleared')
  await reader.next('onClick')
  await finger.tap([200, 30])
  await reader.next('onClick')
})

test('a handle in the corner of the page selects to its end, not on the next one', async () => {
  const reader = await openInFrame(book)
  await press(reader, placeOf(reader, 'w1x1x3'))
  await finger.up()
  const grip = onPage(lastSelection(reader).pos.endAnchor!)
  // Held 20 pixels left of its tip, the handle keeps that distance: with the finger in the corner,
  // the tip is beyond the edge of the window.
  await finger.down([grip[0] - 20, grip[1]])
  await finger.drag(grip, [window.innerWidth - 1, window.innerHeight - 1])
  await finger.up()
  // The press, its lift and the lift after the drag report once each.
  await expect.poll(() => reader.all('onSelectionEnd')).toHaveLength(3)
  const visible = reader.view().lastLocation!.range!.toString()
  // The book itself has no line ends between its paragraphs.
  const selected = lastSelection(reader).text.replaceAll('\n', '')
  // The selection must be the tail of what is visible; a single word from the next page would
  // break this.
  expect(visible.trimEnd().endsWith(selected)).toBe(true)
})

// The limit for a finger that still counts as resting lies between these two distances in pixels.
test.each([
  ['a trembling finger selects', 8, true],
  ['a straying finger does not select', 20, false],
])('%s', async (_, distance, selects) => {
  const reader = await openInFrame(book)
  const [x, y] = placeOf(reader, 'w1x1x3')
  await finger.downAndMove([x, y], [x + distance, y])
  await new Promise((resolve) => setTimeout(resolve, PRESS_MS))
  await finger.up()
  await reader.caughtUp()
  expect(reader.all('onSelectionEnd').length > 0).toBe(selects)
})

test('the handles stay with their text until the app ends the selection', async () => {
  const reader = await openInFrame(book)
  await press(reader, placeOf(reader, 'w1x1x3'))
  await finger.up()
  const { doc } = reader.chapter()
  /** From the end of the word to the tip of its handle. */
  const distance = () => {
    const handle = doc.querySelector('.nuvik-handle-end')!.getBoundingClientRect()
    const word = findText(reader, 'w1x1x3').getBoundingClientRect()
    return [(handle.left + handle.right) / 2 - word.right, handle.top - word.bottom].map(Math.round)
  }
  const { top } = findText(reader, 'w1x1x3').getBoundingClientRect()
  reader.send('changeStyle', { fontSize: 1.5 })
  // The new font size takes effect later. Measured before the text has moved, the handle would fit
  // its old place and prove nothing.
  await expect.poll(() => findText(reader, 'w1x1x3').getBoundingClientRect().top).not.toBe(top)
  await expect.poll(distance).toEqual([0, -4])

  reader.send('clearNativeSelection')
  // This request has no report of its own, so the location is asked for after it and awaited
  // instead.
  reader.send('getCurrentLocation')
  await reader.next('onCurrentLocation')
  await reader.next('onCurrentLocation')
  expect(distance()).toEqual([0, -4])
  reader.send('clearSelection')
  await expect.poll(() => doc.querySelector('.nuvik-handle')).toBeNull()
  // The app has ended this selection itself and is not told about it.
  expect(reader.all('onSelectionCleared')).toEqual([])
})

test.each([
  ['slide', 0],
  ['slide', -1],
  ['scroll', 0],
] as const)('the app learns where a word is on a turned screen, %s %i', async (style, at) => {
  const reader = await openInFrame(book, { style: { pageTurnStyle: style } })
  // The pattern finds words of the first ten paragraphs only, which is enough for the first page.
  // The last word there is the likeliest to be pushed elsewhere when the screen turns.
  const word = String(reader.view().lastLocation!.range)
    .match(/w\dx\dx\d/g)!
    .at(at)!
  await finger.tap(placeOf(reader, word))
  await reader.next('onSelectionEnd')
  // From here on the reader no longer fills the window, so shares are multiplied by 900 and 360.
  Object.assign(reader.frame.style, { width: '900px', height: '360px' })
  const distance = () => {
    const { left, right, top, bottom } = reader.all('onSelectionMoved').at(-1)!.pos
    const [x, y] = placeOf(reader, word)
    return Math.hypot(((left + right) / 2) * 900 - x, ((top + bottom) / 2) * 360 - y)
  }
  await reader.next('onSelectionMoved')
  await expect.poll(distance).toBeLessThan(1)
  reader.send('nextPage')
  // Once its page is left, the word has no place on screen, and null says so.
  await expect.poll(() => reader.all('onSelectionMoved').at(-1)).toBeNull()
})

test('a chapter that is left under the finger leaves no selection behind', async () => {
  const reader = await openInFrame(book)
  await press(reader, placeOf(reader, 'w1x1x3'))
  // The second chapter, index 1, replaces the one in which the finger still rests, so the lift may
  // never reach the old document.
  reader.send('goToCfi', 'epubcfi(/6/4!/4/2/1:0)')
  await expect.poll(() => reader.chapter().index).toBe(1)
  await finger.up()
  await expect.poll(() => reader.view().lastLocation!.chapterLocation.current).toBe(1)
  // A selection still active would keep the renderer from turning pages, so this swipe shows that
  // it has ended.
  await finger.downAndMove([300, 500], [270, 500])
  await finger.drag([270, 500], [60, 500])
  await finger.up()
  await expect.poll(() => reader.view().lastLocation!.chapterLocation.current).toBe(2)
  expect(reader.all('onSelectionCleared')).toHaveLength(1)
})
