/*
 * Runs the card layer in a real browser on a chapter laid out in columns. `openChapter` gives it a
 * provider whose scroll position is a plain number and whose callbacks write to a log. A test
 * starts a turn, moves the finger and lets fake time pass, then looks at the column, the log and
 * the cards that are left. Other tests compare places: letters and marks on a card must lie where
 * they lay on the page. Time stands still after `openChapter` unless a test advances it.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { CardGestureLayer, type CardGestureProvider } from '../card-gesture-layer'
import type { TurnDirection } from '../card-turn'
import { getCSS } from '../controller/styles/readingStyles'
import { Overlayer } from '../overlayer'
import { layOutColumns, showChapter, visibleCharacters } from './chapterFrame'

const WIDTH = 390
/**
 * The furthest that a pull at the end of a chapter may go: 85.8 pixels on a page of 390.
 */
const CAP = WIDTH * 0.22
const TEXT = `<p>${'A girl lived beside the sea and read every book that the waves brought. '.repeat(6)}</p>`

afterEach(() => {
  vi.useRealTimers()
})

/** A chapter on a track of pages, with one blank page before it, and a log of what happens to it. */
async function openChapter(column = 1) {
  const doc = await showChapter(TEXT.repeat(8), { css: 'body { font: 18px/1.6 serif }' })
  const count = layOutColumns(doc)
  const frame = doc.defaultView!.frameElement as HTMLElement
  const log: string[] = []
  // The blank page takes the first width, so column 1 starts at 780; `getCurrentColumn` reverses
  // this with 780 / 390 - 1.
  let scroll = (column + 1) * WIDTH
  const overlayer = new Overlayer(doc)
  const provider = {
    getDoc: () => doc,
    getGeometry: () => ({
      pageWidth: WIDTH,
      pageHeight: 600,
      columnWidth: WIDTH - 20,
      gap: 20,
      margins: { top: 30, bottom: 30, side: 0 },
      bg: 'rgb(255, 255, 255)',
    }),
    getCurrentColumn: () => Math.round(scroll / WIDTH) - 1,
    // Leaves the blank page out, which gives the page's left edge in the chapter's own
    // coordinates: 390 for column 1.
    getScreenX: () => scroll - WIDTH,
    // Changes the number and leaves the document where it is, so letters keep their coordinates
    // and a turn can be measured as a shift.
    instantJump: (to) => {
      scroll = (to + 1) * WIDTH
    },
    // Reads the column at the time of the report, so a report sent before the jump would log the
    // old column and fail the test.
    reportRelocate: () => log.push(`column ${provider.getCurrentColumn()}`),
    // There is a chapter after this one but none before it, so both kinds of boundary can be
    // tried.
    hasAdjacent: (direction) => direction === 'next',
    setBoundaryPull: (direction, way, progress) =>
      log.push(`pull ${direction} ${way.toFixed(1)} ${progress.toFixed(2)}`),
    clearBoundaryPull: (animate) => log.push(`rest ${animate}`),
    jumpChapter: (direction) => {
      log.push(`jump ${direction}`)
      return Promise.resolve(true)
    },
    getOverlayer: () => overlayer,
    clipOverlayer: (x) => {
      clip = x
    },
  } satisfies CardGestureProvider
  // Null means that the marks are not clipped. The provider above may name this variable because
  // its method runs only after this line.
  let clip: number | null = null
  // Comes after the chapter is shown, so that loading and layout run in real time.
  vi.useFakeTimers()
  return {
    doc,
    count,
    frame,
    log,
    overlayer,
    provider,
    cards: () => [...doc.querySelectorAll<HTMLElement>('.nuvik-page')],
    /** The card of the turn, not one made in advance. */
    card: () =>
      [...doc.querySelectorAll<HTMLElement>('.nuvik-page')].find(
        ({ style }) => style.visibility !== 'hidden',
      )!,
    clip: () => clip,
  }
}

/**
 * A second passes before each move, so the finger is slow, 0.1 pixels per millisecond for a way of
 * 100, and the distance and not a flick should decide the turn. The second argument of `move` is
 * the whole way since the start.
 */
function drag(layer: CardGestureLayer, direction: TurnDirection, way: number) {
  const begun = layer.begin(direction, 200)
  vi.advanceTimersByTime(1000)
  layer.move(200, 0)
  vi.advanceTimersByTime(1000)
  layer.move(200 + way, way)
  return begun
}

function lettersIn(element: Element) {
  const range = element.ownerDocument.createRange()
  range.selectNodeContents(element)
  return visibleCharacters(range)
}

/** Starts a turn forwards and expects its card to look like the page that was on screen. */
function expectCardLikePage(
  layer: CardGestureLayer,
  { provider, doc, card }: Awaited<ReturnType<typeof openChapter>>,
) {
  // The page has to be read before `begin`, because afterwards the body also holds the letters of
  // the card. Its letters are moved one width to the right: `begin` jumps to the next page at
  // once, and the card lies over that page.
  const left = provider.getScreenX()
  const page = lettersIn(doc.body)
    .filter((letter) => letter.left >= left && letter.left < left + WIDTH)
    .map((letter) => ({ ...letter, left: letter.left + WIDTH }))
  expect(layer.begin('next', 200)).toBe(true)
  expect(provider.getScreenX()).toBe(left + WIDTH)
  const copied = lettersIn(card())
  // Letters are compared in pairs by order, with 0.2 pixels allowed for rounding.
  const off = copied.filter(
    ({ left, top }, i) =>
      Math.abs(left - page[i]!.left) > 0.2 || Math.abs(top - page[i]!.top) > 0.2,
  )
  // The count is compared too, or an empty card would pass with no letter out of place.
  expect([copied.length, off]).toEqual([page.length, []])
}

test('a card lies letter on letter over the page, with the next page beneath it', async () => {
  const chapter = await openChapter(2)
  const layer = new CardGestureLayer(chapter.provider)
  expectCardLikePage(layer, chapter)
  // The right edge of the card: from column 2 the turn jumps to column 3, whose page reaches from
  // 1170 to 1560. After a move of -100 the edge must follow to 1460.
  expect(chapter.clip()).toBe(4 * WIDTH)
  layer.move(100, -100)
  expect(chapter.clip()).toBe(4 * WIDTH - 100)
})

// All rows start in column 1. A way of 100 completes the turn and one of 20 does not, and a turn
// that is undone must report nothing.
test.each<[string, TurnDirection, number, (layer: CardGestureLayer) => unknown, number, string[]]>([
  ['a turn forwards', 'next', -100, (layer) => layer.settleByGesture(), 2, ['column 2']],
  ['a turn back', 'prev', 100, (layer) => layer.settleByGesture(), 0, ['column 0']],
  ['a turn taken back', 'next', -20, (layer) => layer.settleByGesture(), 1, []],
  ['a turn back taken back', 'prev', 20, (layer) => layer.settleByGesture(), 1, []],
  ['a touch during a drag', 'next', -100, (layer) => layer.interrupt(), 1, []],
  [
    'a touch while the page turns',
    'prev',
    100,
    (layer) => {
      // Not awaited, since the animation stands still until the fake time moves on.
      void layer.settleByGesture()
      // Stops in the middle of the animation. A touch now finishes the turn, whereas a touch
      // during the drag takes it back.
      vi.advanceTimersByTime(50)
      layer.interrupt()
    },
    0,
    ['column 0'],
  ],
  [
    'the end of the mode while the page turns',
    'next',
    -100,
    (layer) => {
      void layer.settleByGesture()
      // Ending the mode goes back to column 1, although the turn forwards was already decided.
      layer.destroy()
    },
    1,
    [],
  ],
])('%s ends on the right page, reported once', async (_, direction, way, end, column, reports) => {
  const { provider, log, cards, clip } = await openChapter()
  const layer = new CardGestureLayer(provider)
  expect(drag(layer, direction, way)).toBe(true)
  expect(layer.busy).toBe(true)
  end(layer)
  // Has to outlast the animation, or the rows that settle would be judged halfway.
  vi.advanceTimersByTime(350)
  expect(provider.getCurrentColumn()).toBe(column)
  expect(log).toEqual(reports)
  // No card and no clip may remain, as either would cover or cut the page that is now shown.
  expect([layer.active, clip(), cards().length]).toEqual([false, null, 0])
})

// The pull resists: 100 pixels of drag move the page by 55, which is 0.64 of the cap, and 300
// reach the cap of 85.8, which counts as full. A drag the other way counts as 0.
test.each([
  [
    'springs back when it is not full',
    -100,
    [`pull next -55.0 ${(55 / CAP).toFixed(2)}`, 'rest true'],
  ],
  ['jumps when it is full', -300, [`pull next ${(-CAP).toFixed(1)} 1.00`, 'jump next']],
  ['stays still the other way', 100, ['pull next 0.0 0.00', 'rest true']],
])('a pull at the end of the chapter %s', async (_, way, events) => {
  const { provider, count, log } = await openChapter()
  // The last column has no next page in the chapter, so `begin` starts a pull instead of a card.
  provider.instantJump(count - 1)
  const layer = new CardGestureLayer(provider)
  expect(drag(layer, 'next', way)).toBe(true)
  await layer.settleByGesture()
  // The first entry comes from the move of 0 in `drag` and is left out.
  expect(log.slice(1)).toEqual(events)
  expect(layer.active).toBe(false)
})

test('nothing moves where the book begins', async () => {
  const { provider, log } = await openChapter(0)
  const layer = new CardGestureLayer(provider)
  expect(drag(layer, 'prev', 100)).toBe(false)
  expect([layer.active, log]).toEqual([false, []])
  // A refused start must leave the layer ready for the next one.
  expect(layer.begin('next', 200)).toBe(true)
})

test('cards made in advance serve the next turn, in another layer too, until they are stale', async () => {
  const { provider, doc, cards, card } = await openChapter()
  const first = new CardGestureLayer(provider)
  first.prewarm()
  // Cards are made in advance some time after the call, so time has to pass before they can be
  // found.
  vi.advanceTimersByTime(200)
  const warm = cards()
  expect(warm.map((card) => getComputedStyle(card).visibility)).toEqual(['hidden', 'hidden'])

  // The cache is taken out before `destroy`, so that the cards outlive the first layer.
  const cache = first.takeCache()
  first.destroy()
  const second = new CardGestureLayer(provider, cache)
  second.begin('prev', 200)
  expect(getComputedStyle(warm[1]!).visibility).toBe('visible')
  // The same two elements, so the second layer used a ready card and made no new one.
  expect(cards()).toEqual(warm)
  second.interrupt()
  expect(cards()).toEqual([])

  second.prewarm()
  vi.advanceTimersByTime(200)
  const [stale] = cards()
  // Marks the document as changed, after which a card copied earlier must not be used.
  doc.documentElement.setAttribute('data-nuvik-dom-rev', '1')
  second.begin('next', 200)
  expect(card()).toBeDefined()
  expect(cards()).not.toContain(stale)
})

test('cards made in advance stay out of sight in books that reset what their text inherits', async () => {
  const { provider, doc, cards } = await openChapter()
  const header = doc.querySelector('p')!
  // Text that resets what it inherits becomes visible even inside a hidden card, so computed
  // visibility would prove nothing here. The hit test below asks instead which element lies on
  // top.
  header.style.cssText = 'all: initial; display: block'
  new CardGestureLayer(provider).prewarm()
  vi.advanceTimersByTime(200)
  expect(cards()).toHaveLength(2)
  const { left, top } = header.getClientRects()[0]!
  expect(doc.elementFromPoint(left + 5, top + 5)).toBe(header)
})

test('cards follow a change of spacing that keeps the number of pages', async () => {
  const chapter = await openChapter()
  const layer = new CardGestureLayer(chapter.provider)
  layer.prewarm()
  vi.advanceTimersByTime(200)
  // Moves the lines but may leave the number of columns as it was, so that number is not enough to
  // tell that a card is stale.
  chapter.doc.querySelector('p')!.style.marginTop = '40px'
  expectCardLikePage(layer, chapter)
})

test('cards follow glosses, which are attributes and move nothing', async () => {
  const { provider, doc, card } = await openChapter()
  const layer = new CardGestureLayer(provider)
  layer.prewarm()
  vi.advanceTimersByTime(200)
  // The gloss sits in `data-g` and shifts no letter, so comparing places would miss it; the card
  // must carry the new attribute.
  for (const paragraph of doc.body.querySelectorAll('p')) paragraph.dataset.g = 'gloss'
  layer.begin('next', 200)
  expect(card().querySelector('p')!.dataset.g).toBe('gloss')
})

// Both rows copy column 2: a turn forwards from 2 lifts the page being left, and a turn back from
// 3 brings in the page before. One measurement of the page therefore serves both.
test.each<[TurnDirection, number]>([
  ['next', 2],
  ['prev', 3],
])('marks lie on the card where they lie on the page: %s', async (direction, column) => {
  const { provider, doc, overlayer, cards } = await openChapter(2)
  const text = doc.createRange()
  text.selectNodeContents(doc.body)
  overlayer.add('mark', text, Overlayer.highlight)
  const place = { columnWidth: WIDTH - 20, gap: 20, contentLeft: 10, contentTop: 30, topExtent: 30 }
  const letter = doc.createRange()
  letter.selectNodeContents(doc.querySelectorAll('p')[4]!)
  overlayer.add('ribbon', letter, Overlayer.ribbon, { ...place, __ribbon: true })
  // The marks are drawn outside the chapter's frame and have to be in a document before their
  // boxes can be measured.
  document.body.append(overlayer.element)
  onTestFinished(() => overlayer.element.remove())
  const left = provider.getScreenX()
  // Gives each shape's place relative to the page that starts at `x` and keeps those that start on
  // it: with `x` at 780, a shape at 800 counts as 20.
  const placesIn = (root: Element, x: number) =>
    [...root.querySelectorAll<SVGGraphicsElement>('rect, polygon')]
      .map((shape) => {
        const origin = root.getBoundingClientRect()
        const box = shape.getBoundingClientRect()
        return [
          shape.tagName,
          Math.round(box.left - origin.left - x),
          Math.round(box.top - origin.top),
        ]
      })
      .filter(([, shapeLeft]) => Number(shapeLeft) >= 0 && Number(shapeLeft) < WIDTH)
  const onPage = placesIn(overlayer.element, left)
  provider.instantJump(column)
  new CardGestureLayer(provider).begin(direction, 200)
  // Makes sure that the ribbon is on this page, since two empty lists would be equal as well.
  expect(onPage.map(([shape]) => shape)).toContain('polygon')
  // The card begins at its own left edge, hence 0 where the page needed its offset on the track.
  expect(placesIn(cards()[0]!, 0)).toEqual(onPage)
})

test('marks keep their colour on a page that dims its pictures', async () => {
  const { provider, doc, overlayer, cards } = await openChapter(2)
  // A dark background is what makes the reading styles dim pictures, and the marks on a card are
  // an `svg` inside the chapter, within reach of those styles.
  doc.head.appendChild(doc.createElement('style')).textContent = getCSS({
    backgroundColor: '#1a1a1a',
  })
  const text = doc.createRange()
  text.selectNodeContents(doc.body)
  overlayer.add('mark', text, Overlayer.highlight)
  new CardGestureLayer(provider).begin('next', 200)
  expect(getComputedStyle(cards()[0]!.querySelector('svg')!).filter).toBe('none')
})
