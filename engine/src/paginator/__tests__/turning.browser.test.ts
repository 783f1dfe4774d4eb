/*
 * Turns through whole books by `next` and `prev`, in three writings and two flows, and checks that
 * no text is skipped, no frame is blank and no damaged chapter blocks the way. `turnToEnd`
 * collects what `wordsOnScreen` finds before each turn, and `missing` compares that with the words
 * in the chapters' markup. Other tests watch single frames, focus, fades and competing jumps. Many
 * read `reports` and `events`, which the opened book fills while the paginator works.
 */
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { Paginator } from '../element'
import { type Chapter, type OpenBook, openBook, prose, settled } from './openBook'

/**
 * Spread into each chapter of a test. The order matters: `slice(0, 2)` further down takes the two
 * writings with horizontal lines.
 */
const writings: [string, Partial<Chapter>][] = [
  ['horizontal', {}],
  ['right to left', { root: 'dir="rtl"' }],
  ['vertical', { css: 'html { writing-mode: vertical-rl }' }],
]
/**
 * Three writings times two flows give six cases.
 */
const ways = writings.flatMap(([name, chapter]) =>
  ['paginated', 'scrolled'].map((flow) => [`${name}, ${flow}`, chapter, flow] as const),
)

test.each(ways)('turning leads through the book and back, %s', async (_, mode, flow) => {
  const chapters = ['a', 'b', 'c'].map((name) => ({ ...mode, body: prose(name, 5) }))
  const book = openBook(chapters, { attributes: { flow } })
  const { paginator } = book
  await paginator.goTo({ index: 0 })
  await settled(book)
  // The way back starts where the way forward ended, so each direction must show the whole text by
  // itself.
  expect(missing(await turnToEnd(book, 1), chapters)).toEqual([])
  expect(paginator.atEnd).toBe(true)
  expect(missing(await turnToEnd(book, -1), chapters)).toEqual([])
  expect(paginator.atStart).toBe(true)
})

test('a few lines before a chapter of another direction are no wall to scrolling', async () => {
  const last = { body: prose('c', 3), root: 'dir="rtl"' }
  const chapters = [{ body: prose('a', 5) }, { body: prose('b', 1, 4) }, last]
  const book = openBook(chapters, { attributes: { flow: 'scrolled' } })
  const { paginator } = book
  await paginator.goTo({ index: 0 })
  await settled(book)
  expect(missing(await turnToEnd(book, 1), chapters)).toEqual([])
  expect(missing(await turnToEnd(book, -1), chapters)).toEqual([])
})

test.each(ways)(
  'no frame without text on the way into the next chapter, %s',
  async (_, mode, flow) => {
    const chapters = ['a', 'b'].map((name) => ({ ...mode, body: prose(name, 3) }))
    const book = openBook(chapters, { attributes: { flow, animated: 'true' } })
    const { paginator, reports } = book
    await paginator.goTo({ index: 0, anchor: 1 })
    await settled(book)
    const blank: number[] = []
    let isOver = false
    // Not awaited, so that the loop below can look at every frame while the turn is still running.
    const turned = paginator.next().then(() => settled(book))
    turned.finally(() => {
      isOver = true
    })
    for (let frame = 0; !isOver; frame++) {
      await new Promise(requestAnimationFrame)
      // Keeps the number of the frame, so a failure tells when the screen was blank.
      if (!showsText(paginator)) blank.push(frame)
    }
    expect(blank).toEqual([])
    expect(reports.at(-1)!.index).toBe(1)
  },
)

test.each(['paginated', 'scrolled'])(
  'Tab finds only the links of the chapter being read, %s',
  async (flow) => {
    const linked = ['a', 'b', 'c'].map((name) => `${prose(name, 3)}<a href="#${name}">${name}</a>`)
    const book = openBook(linked, { attributes: { flow } })
    const { paginator } = book
    const [before, after] = [document.createElement('button'), document.createElement('button')]
    paginator.before(before)
    paginator.after(after)
    before.focus()
    // Starts at the second chapter: if the links of the first could be reached, Tab would stop at
    // 'a' before 'b'.
    for (const [index, link] of [
      [1, 'b'],
      [2, 'c'],
    ] as const) {
      await paginator.goTo({ index })
      await settled(book)
      await userEvent.keyboard('{Tab}')
      expect(paginator.getContents()[0]!.doc.activeElement?.textContent).toBe(link)
    }
    // From the last link, focus must leave the paginator altogether instead of stopping in some
    // other frame.
    await userEvent.keyboard('{Tab}')
    expect(document.activeElement).toBe(after)
  },
)

test('the chapter beside the page comes back from a fade with it', async () => {
  const book = openBook([prose('a', 1), prose('b', 1)])
  const { paginator, events } = book
  await paginator.goTo({ index: 0 })
  // The neighbour must be loaded before the fade begins, since the test is about a frame that
  // already exists when the opacity changes.
  await expect.poll(() => events).toContain('preview-load')
  paginator.setContentOpacity('0')
  await paginator.goTo({ index: 1 })
  paginator.setContentOpacity('1')
  const frames = [...paginator.shadowRoot!.querySelectorAll('iframe')]
  expect(frames.map((frame) => frame.contentDocument!.body.style.opacity)).toEqual(['1', '1'])
})

test.each(writings.slice(0, 2))('a long chapter is prepared out of sight, %s', async (_, mode) => {
  // Each paragraph ends its column, which makes about 300 pages. The empty chapter before it keeps
  // the long one from being next to the chapter shown.
  const long = '<p style="break-after: column">text</p>'.repeat(300)
  const { paginator } = openBook([prose('a', 1), '', long].map((body) => ({ ...mode, body })))
  await paginator.goTo({ index: 0 })
  const [shown] = paginator.getContents()
  let onTop: Element | null = null
  // Looks during the event, as the old frame need not be there any more once `goTo` is done.
  paginator.addEventListener('prepare-view', () => {
    onTop = paginator.shadowRoot!.elementFromPoint(200, 300)
  })
  const oldFrame = shown!.doc.defaultView!.frameElement
  await paginator.goTo({ index: 2 })
  expect(onTop).toBe(oldFrame)
})

test('of two jumps into a neighbour that is slow to load the newer wins', async () => {
  const { paginator } = openBook([prose('a', 1), { body: prose('b', 8), delay: 2000 }])
  await paginator.goTo({ index: 0 })
  // Both jumps wait for the same slow chapter. Anchor 1 was asked for last, so the book must end
  // up at its end, and neither promise may reject.
  await Promise.all([0, 1].map((anchor) => paginator.goTo({ index: 1, anchor })))
  expect(paginator.atEnd).toBe(true)
})

test('presses during a turn are dropped and every turn ends on a page', async () => {
  const book = openBook([prose('a', 6), prose('b', 1), prose('c', 6)], {
    attributes: { animated: 'true' },
  })
  const { paginator, reports } = book
  await paginator.goTo({ index: 0 })
  await settled(book)
  const seen: (number | undefined)[] = []
  // Presses once per frame without waiting for the turn. `isConnected` ends the loop when the
  // element is taken out of the page, which would otherwise go on if the end were never reached.
  while (paginator.isConnected && !paginator.atEnd) {
    paginator.next()
    await new Promise(requestAnimationFrame)
  }
  await settled(book, 30)
  for (const { index, fraction, reason } of reports) {
    // One number for the place in the book: chapter 1 at fraction 0.5 gives 150. Sorted order then
    // means that no turn went backward, while equal neighbours are allowed.
    if (reason) seen.push(index * 100 + Math.round(fraction! * 100))
  }
  expect(seen, 'never backward').toEqual([...seen].sort((a, b) => a! - b!))
  expect(paginator.start % paginator.size).toBe(0)
  expect(paginator.atEnd).toBe(true)
})

test.each(writings)('one turn gets past a damaged chapter, %s', async (_, mode) => {
  const book = openBook(
    [false, true, false].map((broken) => ({ ...mode, body: '<p>Text</p>', broken })),
  )
  await book.paginator.goTo({ index: 0 })
  // The text fits on one page, so this single turn has to leave chapter 0 and pass over chapter 1.
  await book.paginator.next()
  expect(book.reports.at(-1)!.index).toBe(2)
})

test.each(ways)('a damaged chapter is no wall, %s', async (_, mode, flow) => {
  const chapters = ['a', 'b', 'c'].map((name) => ({ ...mode, body: prose(name, 2) }))
  const book = openBook([chapters[0]!, { ...chapters[1]!, broken: true }, chapters[2]!], {
    attributes: { flow },
  })
  const { paginator, reports, events, holds } = book
  await paginator.goTo({ index: 0 })
  await settled(book)
  const before = paginator.start
  const last = reports.at(-1)

  // Emptied in place, because the book goes on adding to this same array.
  events.length = 0
  await expect(paginator.goTo({ index: 1 })).rejects.toThrow('damaged')
  expect(events).toEqual(['navigated'])
  // A failed jump leaves both the position and the last report as they were.
  expect([paginator.start, reports.at(-1)]).toEqual([before, last])

  // The number of pages in the first chapter is left open; 12 presses are the limit, so a wall
  // fails the check below instead of looping forever.
  for (let press = 0; press < 12 && reports.at(-1)!.index === 0; press++) {
    await paginator.next()
    await settled(book)
  }
  expect(reports.at(-1)!.index).toBe(2)
  expect(reports.some(({ index }) => index === 1)).toBe(false)
  paginator.destroy()
  await settled(book)
  // Whatever was held must be given back, for the damaged chapter too.
  expect(holds).toEqual([0, 0, 0])
})

/** Turns until the book ends and gathers the words that were on screen. */
async function turnToEnd(book: OpenBook, direction: 1 | -1): Promise<Set<string>> {
  const { paginator } = book
  const shown = new Set<string>()
  for (let turn = 0; turn < 80; turn++) {
    // Collected before the check for the end, or the words of the last page would be left out.
    // After 80 turns it gives up and returns what it has.
    for (const word of wordsOnScreen(book)) shown.add(word)
    if (direction > 0 ? paginator.atEnd : paginator.atStart) break
    await (direction > 0 ? paginator.next() : paginator.prev())
    await settled(book, 3)
  }
  return shown
}

/** Also counts chapters that only show their edge so far. */
function showsText(paginator: Paginator): boolean {
  const screen = paginator.getBoundingClientRect()
  // Asks all frames instead of `getContents`. Text counts only if it reaches more than 40 px into
  // the screen: on one from 0 to 400, a box that starts at 370 does not, as 370 is beyond 360.
  return [...paginator.shadowRoot!.querySelectorAll('iframe')].some((iframe) => {
    const frame = iframe.getBoundingClientRect()
    const texts = iframe.contentDocument?.querySelectorAll('p') ?? []
    // A paragraph that is split between columns has a box in each; a single box around them all
    // would also cover places without its text.
    return [...texts]
      .flatMap((text) => [...text.getClientRects()])
      .some(
        (box) =>
          frame.left + box.right > screen.left + 40 &&
          frame.left + box.left < screen.right - 40 &&
          frame.top + box.bottom > screen.top + 40 &&
          frame.top + box.top < screen.bottom - 40,
      )
  })
}

function wordsOnScreen({ paginator }: OpenBook): string[] {
  const screen = paginator.getBoundingClientRect()
  const words: string[] = []
  for (const { doc } of paginator.getContents()) {
    // Boxes inside a frame are measured from the frame's own corner, so its position is added
    // before comparing with the screen.
    const frame = doc.defaultView!.frameElement!.getBoundingClientRect()
    const range = doc.createRange()
    // Expects each paragraph to begin with a text node and reads no further than that one.
    for (const { firstChild: text } of doc.querySelectorAll('p')) {
      for (const { index, 0: word } of text!.nodeValue!.matchAll(/\S+/g)) {
        range.setStart(text!, index)
        range.setEnd(text!, index + word.length)
        const box = range.getBoundingClientRect()
        // A word that is partly visible counts; one that only touches the edge does not.
        const isInside =
          frame.left + box.right > screen.left &&
          frame.left + box.left < screen.right &&
          frame.top + box.bottom > screen.top &&
          frame.top + box.top < screen.bottom
        if (isInside) words.push(word)
      }
    }
  }
  return words
}

function missing(words: Set<string>, chapters: Chapter[]): string[] {
  // Picks words such as a.12 out of the markup. They are compared whole with pieces split at white
  // space, so punctuation attached to one on screen would make it count as missing.
  const all = chapters.flatMap(({ body }) => body.match(/\b\w+\.\d+/g) ?? [])
  return all.filter((word) => !words.has(word))
}
