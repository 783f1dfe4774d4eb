/*
 * Opens small books in a frame of a real browser, selects text in them and checks what the page
 * reports and whether it turns. Each test calls `pretend` before it opens its book, because a
 * chapter takes its system from the browser as it opens. Text is then selected either by `select`,
 * which sets the selection as the system would, or by `mouse`, which drags with real input. Waits
 * in real time stand where nothing may happen, since only time can show that an event stays away.
 */
import { expect, onTestFinished, test } from 'vitest'
import { buildEpub } from '../../../../../tests/fixtures/epub'
import { openInFrame, type ReaderFrame, turnPage } from '../../../../../tests/fixtures/readerFrame'
import { inputPlace, tellBrowser } from '../../../../../tests/fixtures/tellBrowser'
import { getScrollContainer } from '../scrollLock'
import { findText, type Point, placeOf, textAtRest } from './textOnPage'

/**
 * The words name their own place: P1w2 is the third word of the second paragraph.
 */
const body = Array.from(
  { length: 60 },
  (_, p) => `<p>${Array.from({ length: 12 }, (_, w) => `P${p}w${w}`).join(' ')}.</p>`,
).join('')
const book = new Blob([buildEpub({ chapters: [{ title: 'One', body }] })])

/** Chapters that open from now on believe that they run on another system. */
async function pretend(platform: string, userAgent = navigator.userAgent): Promise<void> {
  const set = (values: object) => tellBrowser('Emulation.setUserAgentOverride', values)
  // Read before the override is sent, so that the values put back after the test are those it
  // began with.
  const original = { userAgent: navigator.userAgent, platform: navigator.platform }
  await set({ userAgent, platform })
  onTestFinished(async () => {
    await set(original)
  })
}

/** Selects as the system does, between two words. */
function select(reader: ReaderFrame, from: string, to: string): Selection {
  const { doc } = reader.chapter()
  const [start, end] = [findText(reader, from), findText(reader, to)]
  const selection = doc.getSelection()!
  // The anchor goes before `from` and the focus behind `to`, also when `to` comes first in the
  // text. From P1w5 to P1w2 this selects backwards, and only what lies between the two words.
  selection.setBaseAndExtent(
    start.startContainer,
    start.startOffset,
    end.endContainer,
    end.endOffset,
  )
  // The object is live, so a test can keep it and read later what is still selected.
  return selection
}

/**
 * The bit for the Control key in the modifiers of the browser's input events.
 */
const CONTROL = 2

/** A real mouse with its left button. */
function mouse(
  type: 'mousePressed' | 'mouseMoved' | 'mouseReleased',
  point: Point,
  modifiers?: typeof CONTROL,
) {
  // The button is named for moves too, so that they count as a drag.
  const event = { type, ...inputPlace(point), button: 'left', clickCount: 1, modifiers }
  return tellBrowser('Input.dispatchMouseEvent', event)
}

const texts = (reader: ReaderFrame) => reader.all('onSelectionEnd').map(({ text }) => text)
const rest = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

// The last column tells whether a selection is reported even while a card is visible. Where the
// user agent is undefined, the browser keeps its own.
test.each([
  ['Windows', 'Win32', undefined, false],
  ['a Mac', 'MacIntel', undefined, false],
  ['an iPad', 'iPad', undefined, false],
  ['OpenHarmony', 'Linux armv8l', 'Mozilla/5.0 (Phone; OpenHarmony 5.0) Chrome/114.0', true],
])('on %s a selection is reported when it rests', async (_, platform, userAgent, underCard) => {
  await pretend(platform, userAgent)
  const reader = await openInFrame(book)
  expect(getComputedStyle(reader.chapter().doc.body).userSelect).toBe('text')
  select(reader, 'P1w2', 'P1w3')
  // Too short to count as a rest: the next report has to be that of the longer selection.
  await rest(200)
  select(reader, 'P1w2', 'P1w4')
  expect(await reader.next('onSelectionEnd')).toMatchObject({
    text: 'P1w2 P1w3 P1w4',
    source: 'drag',
  })
  // The bar of the former words goes at once.
  select(reader, 'P1w2', 'P1w5')
  await reader.next('onSelectionCleared')
  // The clearing arrives before the new words are reported, so the first report is still the only
  // one.
  expect(reader.all('onSelectionEnd')).toHaveLength(1)
  reader.send('setCardVisible', false)
  expect((await reader.next('onSelectionEnd')).text).toBe('P1w2 P1w3 P1w4 P1w5')
  reader.send('clearSelection')
  await reader.next('onSelectionCleared')

  reader.send('setCardVisible', true)
  await reader.caughtUp()
  // The browser fires `selectionchange` in a later task, so a listener added after this call still
  // hears it.
  select(reader, 'P2w2', 'P2w2')
  // The page counts the rest from this event.
  await new Promise((resolve) => reader.chapter().doc.addEventListener('selectionchange', resolve))
  await rest(800)
  await reader.caughtUp()
  expect(texts(reader).includes('P2w2')).toBe(underCard)
  // One came when the words changed and one from `clearSelection`. The selection made under the
  // card adds none.
  expect(reader.all('onSelectionCleared')).toHaveLength(2)
})

// Without a line end in the source, no character at all stands between the two paragraphs.
test.each([
  ['nothing', ''],
  ['a line end', '\n'],
])('paragraphs with %s between their tags are reported apart', async (_, between) => {
  await pretend('Win32')
  const paragraphs = ['They met on rare occasions.', 'The road<br/>was long. It rained.']
  const body = `<div>${paragraphs.map((text) => `<p>${text}</p>`).join(between)}</div>`
  const reader = await openInFrame(new Blob([buildEpub({ chapters: [{ title: 'One', body }] })]))
  select(reader, 'occasions', 'was')
  const { text, contextText, snapshotText, sentenceRect } = await reader.next('onSelectionEnd')
  // The border of the paragraphs becomes a line break, while the `<br/>` inside the second becomes
  // a space.
  expect(text).toBe('occasions.\nThe road was')
  // The context is the sentence in which the selection begins, though the selection runs on into
  // the next paragraph.
  expect(contextText).toBe('They met on rare occasions.')
  expect(snapshotText).toContain('They met on rare occasions. The road was long. It rained.')
  // The rectangle is given in fractions of the window, so it is scaled to pixels before it is
  // compared with a place.
  expect(sentenceRect!.bottom * window.innerHeight).toBeLessThan(placeOf(reader, 'road')[1])
})

test('a mouse that selects in another chapter ends the former selection at once', async () => {
  await pretend('Win32')
  // Chapters of one line each, so that scrolled text shows both at once.
  const chapters = ['ferry', 'kettle'].map((word) => ({ title: word, body: `<p>One ${word}.</p>` }))
  const reader = await openInFrame(new Blob([buildEpub({ chapters })]), {
    style: { pageTurnStyle: 'scroll' },
  })
  await textAtRest(reader)
  const former = select(reader, 'ferry', 'ferry')
  expect((await reader.next('onSelectionEnd')).text).toBe('ferry')

  const [x, y] = placeOf(reader, 'kettle')
  await mouse('mousePressed', [x, y])
  // Nothing has moved yet, so the clearing must come from the press alone.
  await reader.caughtUp()
  expect(reader.all('onSelectionCleared')).toHaveLength(1)
  // Each chapter is a document with its own selection, so a new one elsewhere does not by itself
  // empty this one.
  expect(former.toString()).toBe('')
  reader.send('setCardVisible', false)
  await mouse('mouseMoved', [x + 100, y])
  // The press was in the middle of the word, so the text starts there and runs to the full stop.
  // The report comes while the button is still down.
  expect((await reader.next('onSelectionEnd')).text).toMatch(/tle\.$/)
  await mouse('mouseReleased', [x + 100, y])
})

test('a selection stays for the context menu that a Mac opens with Control', async () => {
  await pretend('MacIntel')
  const reader = await openInFrame(book)
  await textAtRest(reader)
  const selection = select(reader, 'P1w2', 'P1w4')
  await reader.next('onSelectionEnd')
  // Inside the selection, where an ordinary press would normally collapse it.
  const point = placeOf(reader, 'P1w3')
  await mouse('mousePressed', point, CONTROL)
  await reader.caughtUp()
  expect(selection.toString()).toBe('P1w2 P1w3 P1w4')
  await mouse('mouseReleased', point, CONTROL)
})

test('a selection stays when the words in it are marked', async () => {
  await pretend('Win32')
  const reader = await openInFrame(book)
  // Selected backwards: the anchor is before P1w5 and the focus behind P1w2, so both ends touch
  // words that are about to be marked.
  const selection = select(reader, 'P1w5', 'P1w2')
  await reader.next('onSelectionEnd')
  reader.send('markWords', { words: ['P1w2', 'P1w5'].map((word) => ({ word })) })
  const { doc } = reader.chapter()
  await expect.poll(() => doc.querySelectorAll('.wlm-1').length).toBe(2)
  await rest(100)
  expect(selection.toString()).toBe(' P1w3 P1w4 ')
  // Made from its end to its start, and so it goes on.
  expect(selection.anchorOffset).toBeGreaterThan(selection.focusOffset)
  // Marking changes the nodes around the selection, which must not be taken for its end.
  expect(reader.all('onSelectionCleared')).toEqual([])
})

// The numbers are distances in pixels from the press that the mouse has covered before the words
// are marked.
test.each([
  ['before the mouse moves', []],
  ['before a letter is selected', [1]],
  ['in the middle of the drag', [1, 30]],
])('a drag keeps its start when words are marked %s', async (_, moves) => {
  await pretend('Win32')
  const reader = await openInFrame(book)
  const { doc } = reader.chapter()
  // Gives a point one pixel inside the left edge of a word for side -1, or the right edge for 1.
  // In a word 40 pixels wide it lies 19 from the middle.
  const edgeOf = (word: string, side: number): Point => {
    const [x, y] = placeOf(reader, word)
    return [x + side * (findText(reader, word).getBoundingClientRect().width / 2 - 1), y]
  }
  const [[x, y], end] = [edgeOf('P1w2', -1), edgeOf('P1w4', 1)]
  await mouse('mousePressed', [x, y])
  for (const distance of moves) await mouse('mouseMoved', [x + distance, y])
  // This word stands just before the start of the drag in the same paragraph, so marking it
  // disturbs the text that the browser counts from.
  reader.send('markWords', { words: [{ word: 'P1w1' }] })
  // P1w10 and P1w11 begin with the same letters but are not to be marked.
  await expect.poll(() => doc.querySelectorAll('.wlm-1').length).toBe(1)
  for (const point of [[x + 40, y], end] as Point[]) await mouse('mouseMoved', point)
  await mouse('mouseReleased', end)
  expect(doc.getSelection()!.toString()).toBe('P1w2 P1w3 P1w4')
})

test('the page turns once under a selection that rests at its end', async () => {
  await pretend('Win32')
  const reader = await openInFrame(book)
  const page = () => reader.view().lastLocation!.chapterLocation.current
  const selectToPageEnd = () => {
    // Read anew on each call, because the end of the visible text is another one after a turn.
    const { endContainer, endOffset } = reader.view().lastLocation!.range!
    select(reader, 'P1w2', 'P1w2').extend(endContainer, endOffset)
  }
  select(reader, 'P1w2', 'P2w3')
  // The selection ends before the end of the page, so even a long rest turns nothing.
  await rest(1300)
  expect(page()).toBe(1)
  selectToPageEnd()
  // The turn needs a longer rest than this.
  await rest(700)
  expect(page()).toBe(1)
  await expect.poll(page).toBe(2)
  // The selection still ends where the former page did, which must not turn a second page.
  await rest(2500)
  expect(page()).toBe(2)
  selectToPageEnd()
  await expect.poll(page).toBe(3)
})

test('a selection that leaves the end of the page turns it no more', async () => {
  await pretend('Win32')
  const reader = await openInFrame(book, { style: { pageTurnStyle: 'noAnimation' } })
  const view = reader.view()
  const selectToPageEnd = () => {
    const { endContainer, endOffset } = view.lastLocation!.range!
    select(reader, 'P1w2', 'P1w2').extend(endContainer, endOffset)
  }
  const page = () => view.lastLocation!.chapterLocation.current
  selectToPageEnd()
  // Polled at short intervals to select again as soon as the new page is reported.
  await expect.poll(page, { interval: 10 }).toBe(2)
  // The turn itself is not over yet.
  selectToPageEnd()
  // Shorter than the rest that turns a page, so the selection leaves the end while a turn could
  // still be pending.
  await rest(500)
  select(reader, 'P1w2', 'P2w3')
  await rest(1000)
  expect(page()).toBe(2)
})

test('pages turn again after a finger has selected where the page begins', async () => {
  await pretend('iPad')
  // One paragraph over many pages, so that a page begins in the middle of a text node.
  const words = Array.from({ length: 2000 }, (_, w) => `w${w}`).join(' ')
  const long = buildEpub({ chapters: [{ title: 'One', body: `<p>${words}</p>` }] })
  const reader = await openInFrame(new Blob([long]))
  const page = () => reader.view().lastLocation!.chapterLocation.current
  await turnPage(reader, 'nextPage')
  await expect.poll(page).toBe(2)
  await textAtRest(reader)
  const { startContainer, startOffset } = reader.view().lastLocation!.range!
  const selection = reader.chapter().doc.getSelection()!
  // Adding 20 to the offset stays within the node, as the whole chapter is a single text.
  selection.setBaseAndExtent(startContainer, startOffset, startContainer, startOffset + 20)
  await reader.next('onSelectionEnd')
  await turnPage(reader, 'nextPage')
  // The new page is reported before the text could be pulled back.
  await textAtRest(reader)
  await expect.poll(page).toBe(3)
})

test('a mouse that selects into the margin leaves the page where it is', async () => {
  await pretend('Win32')
  const reader = await openInFrame(book)
  const { renderer } = reader.view()
  const { start } = renderer
  const [, y] = placeOf(reader, 'P1w3')
  await mouse('mousePressed', placeOf(reader, 'P3w2'))
  // Goes step by step to the left edge, where browsers tend to scroll a container by themselves
  // during a drag.
  for (const x of [200, 100, 4, 2]) await mouse('mouseMoved', [x, y])
  await reader.next('onSelectionEnd')
  await mouse('mouseReleased', [2, y])
  expect(renderer.start).toBe(start)
  // Once the button is released, the container has to be scrollable.
  expect(getComputedStyle(getScrollContainer(reader.view())!).overflowX).toBe('auto')
})
