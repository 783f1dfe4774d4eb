/*
 * Checks that the reader stays at the same text while the layout changes around it: font, margins,
 * screen shape, flow, hiding, and gestures under way. A test goes to a place, lets the book
 * settle, makes a change and lets it settle again. It then compares the pixel offset, the text of
 * the reported range, or the position of a known paragraph on screen. Waiting with `settled`
 * between steps matters, because reports and layout follow a change only after some frames. `ways`
 * crosses three writing directions with two flows, and some tests use the flows alone.
 */
import { expect, test } from 'vitest'
import type { Paginator } from '../element'
import { finger } from './finger'
import { type Chapter, type OpenBook, openBook, prose, resize, restyle, settled } from './openBook'

const writings: [string, Partial<Chapter>][] = [
  ['horizontal', {}],
  ['right to left', { root: 'dir="rtl"' }],
  ['vertical', { css: 'html { writing-mode: vertical-rl }' }],
]
const flows = ['paginated', 'scrolled']
/**
 * Three writings in two flows give six cases. The flow stands in the title and again as an
 * argument of its own, as the test has to set it.
 */
const ways = writings.flatMap(([name, chapter]) =>
  flows.map((flow) => [`${name}, ${flow}`, chapter, flow] as const),
)

const otherFlow: Record<string, string> = { paginated: 'scrolled', scrolled: 'paginated' }

test.each(ways)('a place outlasts every change of the layout, %s', async (_, chapter, flow) => {
  const body = prose('a', 40)
  const book = openBook([{ ...chapter, body }], { attributes: { flow } })
  const { paginator } = book
  await paginator.goTo({ index: 0, anchor: (doc) => doc.getElementById('a17') })
  await settled(book)
  // The element is kept through all the changes below. It can be measured only while its document
  // stays in a frame, so this also relies on the chapter not being loaded anew.
  const paragraph = paginator.getContents()[0]!.doc.getElementById('a17')!
  const before = paginator.start

  const changes: [string, () => void][] = [
    ['a larger font', () => restyle(book, 'body { font-size: 23px }')],
    ['wider lines', () => restyle(book, 'body { line-height: 2.2 }')],
    ['side margins', () => paginator.setAttribute('gap', '20%')],
    ['top margin', () => paginator.setAttribute('top-margin', '50px')],
    ['rotation', () => resize(book, 600, 400)],
    ['the other flow', () => paginator.setAttribute('flow', otherFlow[flow]!)],
  ]
  // The changes pile up: the rotation, for example, meets large letters, wide lines and new
  // margins. During them the paragraph only has to stay visible, as page boundaries move.
  for (const [change, apply] of changes) {
    apply()
    await settled(book)
    expect(isOnScreen(book, paragraph), change).toBe(true)
  }
  // Undoes every change, the flow included. The offset must then be exactly the one from before,
  // which shows that the place itself was kept and not replaced by the start of some page in
  // between.
  paginator.setAttribute('flow', flow)
  resize(book, 400, 600)
  paginator.setAttribute('top-margin', '20px')
  paginator.setAttribute('gap', '10%')
  restyle(book, '')
  await settled(book)
  expect(paginator.start).toBe(before)
})

test('a heading that the book keeps out of sight leads to its own chapter', async () => {
  // At 999 px to the left the heading lies more than two 400 px screens before its chapter. Taken
  // literally, that position would lead out of chapter 1, so the test expects its first page.
  const css = 'h1 { position: absolute; left: -999px }'
  const hidden = { body: `<h1>Imprint</h1>${prose('b', 20)}`, css }
  const book = openBook([prose('a', 1), hidden])
  await book.paginator.goTo({ index: 1, anchor: (doc) => doc.querySelector('h1') })
  await settled(book)
  expect(book.paginator.page).toBe(1)
  expect(book.reports.at(-1)).toMatchObject({ index: 1 })
})

/** The beginning of an element lies within the viewport. */
function isOnScreen({ paginator }: OpenBook, element: Element): boolean {
  // A box inside a chapter is measured from the corner of its frame, so the offset of the frame is
  // added before comparing with the paginator. The first child has to be text, for the range from
  // 0 to 1 to cover one letter. Only that letter counts, because a paragraph can run over several
  // pages and its whole box would span them.
  const frame = element.ownerDocument.defaultView!.frameElement!.getBoundingClientRect()
  const screen = paginator.getBoundingClientRect()
  const range = element.ownerDocument.createRange()
  range.setStart(element.firstChild!, 0)
  range.setEnd(element.firstChild!, 1)
  const box = range.getBoundingClientRect()
  const x = frame.left + box.left
  const y = frame.top + box.top
  // The right and bottom edges are excluded: on a screen from 0 to 400, a letter at x = 400 begins
  // the next page. The width test rejects text without layout, whose empty box would otherwise
  // count as lying at the corner of the frame.
  return (
    x >= screen.left && x < screen.right && y >= screen.top && y < screen.bottom && box.width > 0
  )
}

/**
 * Moves 230 px to the left and leaves the finger down. Whoever calls this has to lift it, or the
 * gesture runs on into the next test.
 */
const stroke = async () => {
  await finger.down([330, 300])
  await finger.drag([330, 300], [100, 300], { steps: 2 })
}

/** Resolves as the finger lifts: by the time the browser answers, the card may have arrived. */
async function strokeAndLift(paginator: Paginator): Promise<void> {
  await stroke()
  // The listener is in place before `finger.up()` is called in the next line, so the event cannot
  // be missed.
  const lifted = new Promise((resolve) => paginator.addEventListener('doctouchend', resolve))
  await Promise.race([lifted, finger.up()])
}

// Each case gives the attributes, a `move` that starts a motion, and an `end` that finishes it.
// The styles change between the two. `void` hides the promise of the page turn, so awaiting `move`
// does not wait for the turn to finish. Where the motion ends by itself, `end` does nothing.
test.each<[string, Record<string, string>, (paginator: Paginator) => unknown, () => unknown]>([
  ['a page turn', { animated: 'true' }, (paginator) => void paginator.next(), () => undefined],
  ['a stroke', {}, stroke, finger.up],
  ['a stroke with a card', { 'card-gesture-active': '' }, stroke, finger.up],
  ['the turn of a card', { 'card-gesture-active': '' }, strokeAndLift, () => undefined],
])('a place outlasts smaller letters during %s', async (_, attributes, move, end) => {
  const book = openBook([prose('a', 40)], { attributes, styles: 'body { font-size: 22px }' })
  const { paginator, reports } = book
  await paginator.goTo({ index: 0, anchor: 0.9 })
  await paginator.next()
  await settled(book)
  // Ten letters are enough to identify the spot, as words carry the numbers of their paragraph and
  // position. Smaller letters put more text on a page, so the old beginning may end up in the
  // middle of it; hence `toContain` below.
  const text = reports.at(-1)!.range!.toString().trim().slice(0, 10)
  await move(paginator)
  restyle(book, 'body { font-size: 12px }')
  await new Promise((resolve) => setTimeout(resolve, 200))
  await end()
  await settled(book, 40)
  expect(paginator.getExposureRange()!.range.toString()).toContain(text)
  expect(reports.at(-1)!.range!.toString()).toContain(text)
})

test.each([
  ['pages', {}],
  ['cards', { 'card-gesture-active': '' }],
])('a tap while the screen is turned leaves the place as it is, %s', async (_, attributes) => {
  const book = openBook([prose('a', 60)], { attributes })
  const { paginator, reports } = book
  // Four paragraphs, because a page of the narrow screen can fall on different parts of a page of
  // the wide one.
  for (const paragraph of ['a7', 'a20', 'a33', 'a46']) {
    await paginator.goTo({ index: 0, anchor: (doc) => doc.getElementById(paragraph) })
    await paginator.next()
    await settled(book)
    const before = paginator.start
    resize(book, 900, 500)
    await settled(book)
    await finger.tap([100, 100])
    // The report with the reason `snap` shows that the tap has been dealt with. If it had made the
    // beginning of the wide page the new place, going back to 400 by 600 could end on an earlier
    // page.
    await expect.poll(() => reports.at(-1)!.reason).toBe('snap')
    resize(book, 400, 600)
    await settled(book)
    expect(paginator.start, paragraph).toBe(before)
  }
})

test('text read on the last page, entered from the next chapter, stays in view', async () => {
  const book = openBook([prose('a', 31), prose('b', 9)])
  const { paginator, reports } = book
  const changes = [
    () => resize(book, 900, 250),
    () => paginator.setAttribute('gap', '20%'),
    () => restyle(book, 'body { font-size: 30px }'),
    () => paginator.setAttribute('flow', 'scrolled'),
  ]
  for (const change of changes) {
    await paginator.goTo({ index: 1, anchor: 0 })
    // Going back from the start of chapter 1 enters chapter 0 at its end, so the place is reached
    // from behind and not through an anchor.
    await paginator.prev()
    await settled(book)
    const text = String(reports.at(-1)!.range).trim().slice(0, 20)
    change()
    await settled(book)
    expect(paginator.getExposureRange()!.range.toString()).toContain(text)
    // Only size and styles are reset. The margin of the second change stays for the two after it,
    // and the change of flow comes last.
    resize(book, 400, 600)
    restyle(book, '')
    await settled(book)
  }
})

test('a place that is opened on pages of changing shapes stays where it is', async () => {
  const book = openBook([prose('a', 60)])
  const { paginator, reports } = book
  await paginator.goTo({ index: 0, anchor: (doc) => doc.getElementById('a33') })
  await paginator.next()
  await settled(book)
  const shapes = [
    [900, 500],
    [400, 600],
    [700, 450],
  ] as const
  const text = () => String(reports.at(-1)!.place).slice(0, 40)
  const before = text()
  // Runs through the three shapes twice, and each visit starts from the place that the one before
  // reported. A shift of a single word per visit would therefore show in the compared 40 letters.
  for (const [width, height] of [...shapes, ...shapes]) {
    resize(book, width, height)
    await settled(book)
    await paginator.goTo({ index: 0, anchor: reports.at(-1)!.place!.cloneRange() })
    expect(text()).toBe(before)
  }
})

test.each(flows)('a reported place leads back to itself, %s', async (flow) => {
  const book = openBook([prose('a', 30), prose('b', 9)], { attributes: { flow } })
  const { paginator, reports } = book
  await paginator.goTo({ index: 0, anchor: 0.4 })
  for (let turn = 0; turn < 2; turn++) await paginator.next()
  await settled(book)
  const first = paginator.start
  const starts: string[] = []
  // The first of the five texts is taken before any return, the other four after one. The fifth
  // return is checked by its offset alone.
  for (let visit = 0; visit < 5; visit++) {
    const { range } = reports.at(-1)!
    starts.push(range!.toString().trim().slice(0, 20))
    // Leaves the place first, so that the return is a real move.
    await paginator.goTo({ index: 0, anchor: 0 })
    await paginator.goTo({ index: 0, anchor: range! })
    await settled(book)
  }
  expect(new Set(starts).size, starts.join()).toBe(1)
  // 40 px is less than two lines of 24 px in the scrolled flow, and far less than a turn to
  // another page in the paginated one.
  expect(Math.abs(paginator.start - first)).toBeLessThan(40)
})

test('changes of flow, each with a return to the reported place, do not add up', async () => {
  const book = openBook([prose('a', 40)])
  const { paginator, reports } = book
  await paginator.goTo({ index: 0, anchor: (doc) => doc.getElementById('a17') })
  await settled(book)
  const paragraph = paginator.getContents()[0]!.doc.getElementById('a17')!
  // The six rounds switch the flow each time, beginning with scrolled. A reported range begins
  // with the screen, which can be above the paragraph, so returning to it could slip back a little
  // in every round until the paragraph is gone.
  for (const size of [22, 12, 18, 24, 14, 20]) {
    paginator.setAttribute('flow', paginator.scrolled ? 'paginated' : 'scrolled')
    await paginator.goTo({ index: 0, anchor: reports.at(-1)!.range!.cloneRange() })
    restyle(book, `body { font-size: ${size}px }`)
    await settled(book)
    expect(isOnScreen(book, paragraph), `${size} px`).toBe(true)
  }
})

test.each(flows)('a page that was hidden for a while shows the same place, %s', async (flow) => {
  const book = openBook([prose('a', 30)], { attributes: { flow } })
  const { paginator, reports } = book
  await paginator.goTo({ index: 0, anchor: 0.6 })
  await paginator.next()
  await settled(book)
  const before = [paginator.start, reports.length]
  paginator.parentElement!.style.display = 'none'
  await settled(book)
  // While hidden the book has no size, and a report sent then would replace the reader's place
  // with one measured from nothing.
  expect(reports.length).toBe(before[1])
  paginator.parentElement!.style.display = ''
  await settled(book)
  expect(paginator.start).toBe(before[0])
  const range = reports.at(-1)!.range!
  // `before[1]` is the number of reports before hiding, so the index one below it is the last
  // report of that time.
  expect(range.toString()).toBe(reports[before[1]! - 1]!.range!.toString())
})

test.each(ways)('a place asked for out of sight is shown later, %s', async (_, chapter, flow) => {
  // Chapters are parsed as XHTML, where an attribute needs a value: a bare `hidden` would make the
  // whole chapter malformed.
  const body = `${prose('a', 30)}<p id="unseen" hidden="">text</p>`
  const book = openBook(Array(3).fill({ ...chapter, body }), { attributes: { flow } })
  const { paginator, reports } = book
  const { style } = paginator.parentElement!
  // The first chapter, another place in it, and one that has nothing to show.
  for (const [index, id, shown] of [
    [0, 'a17', 'a17'],
    [0, 'a8', 'a8'],
    [2, 'unseen', 'a0'],
  ] as const) {
    style.display = 'none'
    // The call has to resolve even though nothing can be laid out. The place is remembered and
    // applied once the frame is shown; for the hidden paragraph, that is the beginning of its
    // chapter.
    await paginator.goTo({ index, anchor: (doc) => doc.getElementById(id) })
    await settled(book)
    style.display = ''
    await settled(book)
    expect(reports.at(-1)!.index).toBe(index)
    expect(isOnScreen(book, paginator.getContents()[0]!.doc.getElementById(shown)!), id).toBe(true)
  }
})

test('in the blank space at the end of a scrolled chapter the place is that of its last lines', async () => {
  const chapter = { body: prose('a', 12), css: 'body { padding-bottom: 300px }' }
  const book = openBook([chapter, prose('b', 12)], { attributes: { flow: 'scrolled' } })
  const { paginator, reports } = book
  await paginator.goTo({ index: 0, anchor: 0 })
  await settled(book)
  const { doc } = paginator.getContents()[0]!
  // Brings the end of the last paragraph to where the chapter's first 60 px were. Below it come
  // 300 px of padding and then chapter 1, which must not take over the place.
  paginator.scrollBy(0, doc.getElementById('a11')!.getBoundingClientRect().bottom - 60)
  await settled(book)
  expect(reports.at(-1)).toMatchObject({ index: 0 })
  // Twelve paragraphs of 60 words, both counted from 0, end with `a11.59`.
  expect(String(reports.at(-1)!.range)).toMatch(/a11\.59\s*$/)
})

test('an empty anchor leads to the heading behind it, though that begins a new page', async () => {
  const heading = '<h2 id="title" style="break-before: column">Title</h2>'
  // The empty link sits at the end of the text before the heading, and the break moves the heading
  // to the next page. The link's own position would show the page before.
  const book = openBook([`${prose('a', 3)}<p><a id="chapter"></a></p>${heading}${prose('b', 3)}`])
  await book.paginator.goTo({ index: 0, anchor: (doc) => doc.getElementById('chapter') })
  await settled(book)
  const title = book.paginator.getContents()[0]!.doc.getElementById('title')!
  expect(isOnScreen(book, title)).toBe(true)
})

test('a picture alone on its page leads back to itself', async () => {
  // Of the 600 px, margins take 50, so a picture of 500 px leaves no room for a paragraph beside
  // it. The reported range then holds no text and has to lead back by the picture alone.
  const picture = '<p><img style="width: 200px; height: 500px"/></p>'
  const book = openBook([`${prose('a', 5)}${picture}`, prose('b', 5)])
  const { paginator, reports } = book
  await paginator.goTo({ index: 0, anchor: 1 })
  await settled(book)
  const { start } = paginator
  const range = reports.at(-1)!.range!
  await paginator.goTo({ index: 0, anchor: 0 })
  expect(paginator.start).toBeLessThan(start)
  await paginator.goTo({ index: 0, anchor: range })
  expect(paginator.start).toBe(start)
})
