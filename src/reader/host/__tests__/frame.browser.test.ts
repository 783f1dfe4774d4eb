/*
 * Tests in a real browser how the reader's frame is opened, parked and reused, and how the bridge
 * holds commands back until the page is ready. `open` builds a frame with spies for its outcome,
 * and `hear` plays the part of the page by dispatching message events with a chosen source. Some
 * tests fake the page's messages in this way, while others wait for the real page to load and
 * reveal the book.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { READER_STYLE } from '../../../../tests/fixtures/readerStyle'
import { dropBookCaches } from '../../../db/database'
import { putReaderIframe } from '../bookCaches'
import { bookToBlob } from '../bookPayload'
import { ReaderBridge } from '../bridge'
import type { OpenBook } from '../openBook'
import { startFrameAhead } from '../parkedFrames'
import { type OpeningPlace, openReaderFrame } from '../readerFrame'

/**
 * Shared by the tests. The title has spaces around it and 'owl' does not occur in the text, so the
 * payload test can show that the title is trimmed and that a word without hits gets no mark.
 */
const article = {
  meta: { id: 1, title: ' Foxes ', format: 'txt' },
  data: new TextEncoder().encode('Fox met two foxes.\n\nA foxglove stood by the fox.').buffer,
  kind: 'article',
  article: { wordCount: 10, targetCount: 2, targetWords: ['Fox', 'owl'] },
} as OpenBook

// Every test uses book 1, so a frame left parked by one of them would otherwise be picked up by
// the next.
afterEach(() => dropBookCaches(1))

function addToPage<Tag extends 'div' | 'iframe'>(tag: Tag) {
  const element = document.body.appendChild(document.createElement(tag))
  onTestFinished(() => element.remove())
  return element
}

/**
 * `dispatchEvent` runs the listeners before it returns, so the tests can check the effect on the
 * next line. The source matters, as the bridge tells its own frame by it.
 */
function hear(source: Window, data: object): void {
  window.dispatchEvent(new MessageEvent('message', { source, data }))
}

function open(place: OpeningPlace) {
  const events = { onReveal: vi.fn(), onLost: vi.fn() }
  const frame = openReaderFrame({
    container: addToPage('div'),
    book: article,
    place,
    style: READER_STYLE,
    bridge: new ReaderBridge(),
    listeners: () => [],
    ...events,
  })
  return { ...frame, ...events }
}

test('commands wait for the page, and only its own frame can release them', () => {
  const frame = addToPage('iframe')
  const posted = vi.spyOn(frame.contentWindow!, 'postMessage')
  const bridge = new ReaderBridge()
  const sent = () => posted.mock.calls.map(([{ type }]) => type)
  // Sent before any frame is connected, this command is dropped and not queued: it is missing from
  // both expected lists.
  bridge.prevPage()
  bridge.connect(frame, () => [{ onReaderReady: bridge.ttsHere }])
  onTestFinished(() => bridge.disconnect())
  bridge.nextPage()
  bridge.getCurrentLocation()
  // A ready message from another window must release nothing. Neither may a different message from
  // the right frame, such as the one that follows.
  hear(window, { type: 'readerReady' })
  hear(frame.contentWindow!, { type: 'onRelocated', data: {} })
  // The location request goes out at once, while `nextPage` waits for the ready message.
  expect(sent()).toEqual(['getCurrentLocation'])
  hear(frame.contentWindow!, { type: 'readerReady' })
  // The waiting command leaves before the one that the `onReaderReady` listener sends, so the
  // queue is emptied first.
  expect(sent()).toEqual(['getCurrentLocation', 'nextPage', 'ttsHere'])
})

test("an article's payload names the forms of its target words", async () => {
  expect(JSON.parse(await bookToBlob(article).text())).toMatchObject({
    title: 'Foxes',
    layout: 'article',
    articleEnd: { targetCount: 2, targetMarks: [{ word: 'fox', hits: ['Fox', 'foxes', 'fox'] }] },
  })
})

test('a parked frame serves only the place that it shows', () => {
  const first = open({})
  // Gives the frame a known place and a finished load before `close` parks it. The second `open`
  // asks for this same place and gets the same element.
  hear(first.element.contentWindow!, { type: 'onRelocated', data: { cfi: 'read up to here' } })
  hear(first.element.contentWindow!, { type: 'onLoadEnd' })
  first.close()
  const second = open({ cfi: 'read up to here' })
  expect(second.element).toBe(first.element)
  second.close()
  const third = open({ cfi: 'a sentence elsewhere' })
  // Asking for another place does not just pass over the parked frame but removes it from the
  // document.
  expect(first.element.isConnected).toBe(false)
  third.close()
})

test('a parked frame that stays silent is given up', async () => {
  const iframe = addToPage('iframe')
  // Puts a blank iframe into the cache as if it had been parked for book 1. It never answers, so
  // `onLost` has to fire without a reveal.
  putReaderIframe(1, { iframe, toc: null })
  const frame = open({})
  await expect.poll(() => frame.onLost.mock.calls.length).toBe(1)
  frame.close()
  expect(frame.onReveal).not.toHaveBeenCalled()
  expect(iframe.isConnected).toBe(false)
})

async function startAhead(): Promise<HTMLIFrameElement> {
  const waiting = startFrameAhead()!
  // The flag appears once the page's own script has run, so polling for it waits until the page
  // can take a book.
  await expect.poll(() => '__readerAwaitsBook' in waiting.contentWindow!).toBe(true)
  return waiting
}

test('a page that was started ahead opens the first book without a step in the history', async () => {
  const waiting = await startAhead()
  // Counted after the page has loaded, so that only a step added by opening the book would show.
  const steps = history.length
  const frame = open({})
  expect(frame.element).toBe(waiting)
  await expect.poll(() => frame.onReveal.mock.calls.length).toBeGreaterThan(0)
  expect(history.length).toBe(steps)
  frame.close()
})

test('an old page that the browser kept over an update is not given the book', async () => {
  const waiting = await startAhead()
  // Without the flag the waiting page looks like one that does not know this handover. It must be
  // removed, and a fresh frame must still reveal the book.
  Reflect.deleteProperty(waiting.contentWindow!, '__readerAwaitsBook')
  const frame = open({})
  expect(frame.element).not.toBe(waiting)
  expect(waiting.isConnected).toBe(false)
  await expect.poll(() => frame.onReveal.mock.calls.length).toBeGreaterThan(0)
  frame.close()
})
