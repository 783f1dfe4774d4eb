/*
 * Drives card mode with real touches: quick flicks, swipes from the edge, stopped turns and the
 * pull that leads into the next chapter. A test acts, waits until the gesture is no longer busy
 * and the book has settled, and only then compares page, position and reports. Cards are copies
 * that live inside the chapter's document, so they are looked up there, while the ring of the pull
 * is in the paginator's shadow root.
 */
import { expect, test } from 'vitest'
import { finger } from './finger'
import { type OpenBook, openBook, prose, settled } from './openBook'

const WIDTH = 380
const cardMode = { 'card-gesture-active': '' }

test('cards turn every page once, as fast as fingers go', async () => {
  const book = openBook([prose('a', 10)], { width: WIDTH, attributes: cardMode })
  const { paginator, reports } = book
  await paginator.goTo({ index: 0 })
  await settled(book)
  // The flicks follow each other without a wait, so a new one may begin while the last card is
  // still moving.
  for (let swipe = 0; swipe < 4; swipe++) await flick('next')
  await idle(book)
  expect(paginator.page).toBe(5)
  await flick('prev')
  await idle(book)
  expect(paginator.page).toBe(4)
  // Page 0 lies before the text, so page 1 starts at one width and page 4 at four.
  expect(paginator.start).toBe(4 * WIDTH)
  const pages = reports.filter(({ reason }) => reason === 'page').map(pageOf)
  expect(pages).toEqual([2, 3, 4, 5, 4])
  expect(shownCards(book)).toEqual([])

  function pageOf({ fraction }: { fraction?: number }): number {
    // Turns a reported fraction back into a page: with 12 pages, 10 of them text, 0.4 gives 4 + 1
    // = 5.
    return Math.round(fraction! * (paginator.pages - 2)) + 1
  }
})

test('a swipe may begin at the very edge of the second page', async () => {
  const book = openBook([prose('a', 10)], { width: WIDTH, attributes: cardMode })
  const { paginator } = book
  await paginator.goTo({ index: 0 })
  // Only where something can be tapped does the browser move touches.
  paginator.getContents()[0]!.doc.addEventListener('click', () => {})
  await paginator.next()
  await settled(book)
  await finger.down([2, 300])
  await finger.drag([2, 300], [200, 300])
  expect(paginator.cardGestureBusy).toBe(true)
  await finger.up()
  await idle(book)
  expect(paginator.start).toBe(WIDTH)
})

test('a finger that stops a page turn and lets go again has the place reported', async () => {
  const attributes = { ...cardMode, animated: 'true' }
  const book = openBook([prose('a', 10)], { width: WIDTH, attributes })
  const { paginator, reports } = book
  // Starts in the middle of the chapter, so that there is a page to turn back to.
  await paginator.goTo({ index: 0, anchor: 0.5 })
  await settled(book)
  const { page } = paginator
  void paginator.prev()
  // Polls quickly to catch the turn while it is still running, as the finger has to come down on a
  // moving page.
  await expect.poll(() => paginator.page, { interval: 5 }).toBe(page - 1)
  await finger.down([200, 300])
  // Resting before the release takes the speed out of it, so that it is no flick.
  await finger.drag([200, 300], [180, 300], { rest: true })
  await finger.up()
  await idle(book)
  const { fraction } = reports.at(-1)!
  expect(Math.round(fraction! * (paginator.pages - 2)) + 1).toBe(paginator.page)
})

test('every chapter that is opened gets its cards in advance', async () => {
  const { paginator } = openBook([prose('a', 5), prose('b', 5)], { attributes: cardMode })
  const cards = () => paginator.getContents()[0]!.doc.querySelectorAll('.nuvik-page').length
  for (const index of [0, 1]) {
    await paginator.goTo({ index })
    // The cards are made after the chapter has opened, not as a part of opening it; hence none at
    // first and one soon after.
    expect(cards()).toBe(0)
    await expect.poll(cards).toBe(1)
  }
})

test('a full pull at the edge of a chapter jumps, a short one springs back', async () => {
  const book = openBook([prose('a', 3), prose('b', 3)], { width: WIDTH, attributes: cardMode })
  const { paginator, reports } = book
  await paginator.goTo({ index: 0, anchor: 1 })
  await settled(book)
  const { page } = paginator
  const ring = paginator.shadowRoot!.getElementById('pull-ring')!

  await finger.down([350, 300])
  // Only 70 pixels: enough to show the ring but not to commit the jump.
  await finger.drag([350, 300], [280, 300], { steps: 3 })
  expect([ring.hidden, ring.hasAttribute('committed')]).toEqual([false, false])
  expect(paginator.cardGestureBusy).toBe(true)
  await finger.up()
  await idle(book)
  expect([reports.at(-1)!.index, paginator.page, ring.hidden]).toEqual([0, page, true])

  await finger.down([370, 300])
  // Now 350 of the 380 pixels, which commits it while the finger is still down.
  await finger.drag([370, 300], [20, 300])
  expect(ring.hasAttribute('committed')).toBe(true)
  await finger.up()
  await expect.poll(() => reports.at(-1)!.index).toBe(1)
  await idle(book)
  expect([paginator.page, ring.hidden]).toEqual([1, true])

  await finger.down([20, 300])
  await finger.drag([20, 300], [370, 300])
  await finger.up()
  await expect.poll(() => reports.at(-1)!.index).toBe(0)
  await idle(book)
  // Pulling backwards must end on the last page of the earlier chapter, where the test began, and
  // not on its first.
  expect(paginator.page).toBe(page)
})

test.each([
  ['gets past a damaged chapter', [prose('c', 1)], 2],
  ['springs back before a damaged last chapter', [], 0],
])('a full pull %s', async (_, rest, index) => {
  const book = openBook([prose('a', 1), { body: '', broken: true }, ...rest], {
    width: WIDTH,
    attributes: cardMode,
  })
  const { paginator, reports } = book
  await paginator.goTo({ index: 0 })
  await finger.down([370, 300])
  await finger.drag([370, 300], [20, 300])
  await finger.up()
  await idle(book)
  const { style } = paginator.shadowRoot!.getElementById('container')!
  // A transform left on the container would keep the page shifted after the spring back.
  expect([reports.at(-1)!.index, paginator.page, style.transform]).toEqual([index, 1, ''])
})

test('the card of a wide page carries both columns', async () => {
  const book = openBook([prose('a', 20)], { width: 800, attributes: cardMode })
  const { paginator } = book
  await paginator.goTo({ index: 0 })
  await settled(book)
  // Compares letters only, since spaces may differ between a range over the text and a copied
  // card.
  const letters = (text: string) => text.replace(/\s+/g, '')
  const page = letters(paginator.getExposureRange()!.range.toString())
  await finger.down([330, 300])
  // The finger stays down, because the cards are visible only during the gesture.
  await finger.drag([330, 300], [100, 300], { steps: 2 })
  expect(shownCards(book).map((card) => letters(card.textContent!))).toContain(page)
  await finger.up()
  await idle(book)
  expect(paginator.page).toBe(2)
})

test('cards leave chapters alone that run the other way', async () => {
  const arabic = { body: prose('b', 6), root: 'dir="rtl"' }
  const book = openBook([prose('a', 6), arabic], { width: WIDTH, attributes: cardMode })
  const { paginator } = book
  await paginator.goTo({ index: 0 })
  await settled(book)
  await flick('next')
  await idle(book)
  await paginator.goTo({ index: 1 })
  await settled(book)
  await finger.down([60, 300])
  // In a chapter that runs from right to left, a finger moving right turns forward.
  await finger.drag([60, 300], [260, 300])
  // Checked before the finger lifts: the view itself must have moved with it, where a card would
  // have moved in its place.
  expect(paginator.start).toBeGreaterThan(WIDTH + 100)
  await finger.up()
  await idle(book)
  expect(paginator.page).toBe(2)
})

function shownCards({ paginator }: OpenBook): Element[] {
  // Cards that are not in use stay in the document but hidden, so finding them is not enough.
  const cards = paginator.getContents()[0]!.doc.querySelectorAll('.nuvik-page')
  return [...cards].filter((card) => getComputedStyle(card).visibility === 'visible')
}

async function flick(direction: 'next' | 'prev'): Promise<void> {
  const [from, to] = direction === 'next' ? [330, 100] : [100, 330]
  await finger.down([from, 300])
  await finger.drag([from, 300], [to, 300], { steps: 2 })
  await finger.up()
}

/**
 * The order matters: settling says little while a gesture is still running.
 */
async function idle(book: OpenBook): Promise<void> {
  await expect.poll(() => book.paginator.cardGestureBusy).toBe(false)
  await settled(book, 20)
}
