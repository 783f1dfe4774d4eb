/*
 * Taps a word in a book and compares the sentence rectangle that the page reports with boxes
 * measured from the text itself. The words carry the name of their sentence, so its twenty words
 * can be found again one by one. Chapters lie in frames and the report is in fractions of the
 * window, so the helpers bring both to pixels of the page before they are compared. Places are
 * measured only once the text is at rest.
 */
import { expect, test } from 'vitest'
import { buildEpub } from '../../../../../tests/fixtures/epub'
import { openInFrame, type ReaderFrame, turnPage } from '../../../../../tests/fixtures/readerFrame'
import { finger } from '../../../paginator/__tests__/finger'
import type { PageTurnStyle } from '../../../protocol'
import { findText, placeOf, textAtRest } from './textOnPage'

/** Sentences of numbered words. */
const text = (name: string, sentences: number) =>
  Array.from(
    { length: sentences },
    (_, s) => `${Array.from({ length: 20 }, (_, w) => `${name}${s}w${w}`).join(' ')}.`,
  ).join(' ')

/**
 * Code and a raised number give a line boxes of different heights, and the quotation is indented.
 * The last paragraph has 40 sentences, enough to go on over several pages.
 */
const chapter = (name: string) => ({
  title: name,
  body: `<h1>${name}</h1><p>${text(`${name}a`, 3).replace(/(\S+w[57]) /g, '<code>$1</code> ')}</p>
    <blockquote><p>${text(`${name}q`, 1).replace(/(\S+w4)/, '$1<sup>7</sup>')}</p></blockquote>
    <p>${text(`${name}b`, 40)}</p>`,
})
const book = new Blob([buildEpub({ chapters: ['One', 'Two'].map(chapter) })])

interface Box {
  left: number
  right: number
  top: number
  bottom: number
}

/** In pixels of the page; nothing for what is on another one. */
function boxesOnPage(range: Range): Box[] {
  const frame = range.startContainer.ownerDocument!.defaultView!.frameElement!
  // Boxes in a chapter count from its frame. With the frame at -800, a box at 850 stands at 50 on
  // the page.
  const offset = frame.getBoundingClientRect()
  return [...range.getClientRects()]
    .map((box) => ({
      left: box.left + offset.left,
      right: box.right + offset.left,
      top: box.top + offset.top,
      bottom: box.bottom + offset.top,
    }))
    .filter(({ left, right, top, bottom }) => {
      // The middle decides, so a box that the edge of the screen cuts still counts while its
      // middle is seen.
      const [x, y] = [(left + right) / 2, (top + bottom) / 2]
      return right > left && x > 0 && x < innerWidth && y > 0 && y < innerHeight
    })
}

/** Left and right edge of the text. */
function columnOnPage(reader: ReaderFrame): number[] {
  // A body that is broken into columns has a box for each; the one that lies wholly within the
  // window is taken.
  const { body, defaultView } = reader.chapter().doc
  const offset = defaultView!.frameElement!.getBoundingClientRect().left
  return [...body.getClientRects()]
    .map(({ left, right }) => [left + offset, right + offset])
    .find(([left, right]) => left! >= 0 && right! <= innerWidth)!
}

function allTextOnPage(reader: ReaderFrame): Box[] {
  return reader
    .view()
    .renderer.getContents()
    .flatMap(({ doc }) => {
      // Goes by text nodes, so that the boxes are those of letters and not of the blocks around
      // them. Scrolled text may show two chapters, and the lines of both count.
      const walker = doc.createTreeWalker(doc.body, NodeFilter.SHOW_TEXT)
      const boxes: Box[] = []
      while (walker.nextNode()) {
        const range = doc.createRange()
        range.selectNodeContents(walker.currentNode)
        boxes.push(...boxesOnPage(range))
      }
      return boxes
    })
}

async function lookUp(reader: ReaderFrame, word: string) {
  await finger.tap(placeOf(reader, word))
  const { sentenceRect, text } = await reader.next('onSelectionEnd')
  // Makes sure that the tap has hit the word that was meant.
  expect(text).toBe(word)
  reader.send('setCardVisible', false)
  const { left, right, top, bottom, gap, lineBounds = [] } = sentenceRect!
  // The reported rectangle reaches `gap` pixels beyond the lines above and below, which is taken
  // off here. Edges outside the window are dropped, since nothing on the screen can end there.
  return {
    left: left * innerWidth,
    right: right * innerWidth,
    top: top * innerHeight + gap,
    bottom: bottom * innerHeight - gap,
    edges: lineBounds.map((y) => y * innerHeight).filter((y) => y > 0 && y < innerHeight),
  }
}

test.each<[string, PageTurnStyle, string, (reader: ReaderFrame) => unknown]>([
  ['in a paragraph', 'slide', 'Onea1', () => undefined],
  ['in an indented quotation', 'slide', 'Oneq0', () => undefined],
  ['that began on the page before', 'slide', '', turnThreePages],
  ['with the next chapter in sight', 'scroll', 'Oneb39', (reader) => scrollToBorder(reader, 0.7)],
  ['with the chapter before in sight', 'scroll', 'Twoa0', (reader) => scrollToBorder(reader, 0.3)],
])('a sentence %s is measured with the lines around it', async (_, pageTurnStyle, name, move) => {
  const reader = await openInFrame(book, { style: { pageTurnStyle, topMargin: 30 } })
  await move(reader)
  await textAtRest(reader)
  // Without a name, the sentence is that of the first whole word on the page, which may have begun
  // on the page before.
  const place = name || /(Oneb\d+)w\d+\D/.exec(reader.view().lastLocation!.range!.toString())![1]!
  const words = Array.from({ length: 20 }, (_, w) => findText(reader, `${place}w${w}`))
  const own = words.flatMap(boxesOnPage)
  // The last word of the sentence that is on this page, as the sentence may also go on to another.
  const word = words.findLast((range) => boxesOnPage(range).length > 0)!.toString()

  const { left, right, top, bottom, edges } = await lookUp(reader, word)
  expect(top).toBeCloseTo(Math.min(...own.map((box) => box.top)), 0)
  expect(bottom).toBeCloseTo(Math.max(...own.map((box) => box.bottom)), 0)
  const boxes = allTextOnPage(reader)
  // The sides are those of the column, however short the lines of the sentence are.
  expect([left, right].map(Math.round)).toEqual(columnOnPage(reader).map(Math.round))

  // A panel that ends at any of the edges cuts no letters, and none is missing where one could end.
  const cut = boxes.filter((box) => edges.some((y) => y > box.top + 0.5 && y < box.bottom - 0.5))
  expect(cut).toEqual([])
  // A line that the screen's end cuts needs no edge, even if some of its boxes are seen whole.
  const cutLineTop = Math.min(
    ...boxes.filter((box) => box.bottom >= innerHeight).map((box) => box.top),
  )
  // Each line below the sentence needs an edge close under it: a box that ends at 300 needs one
  // from 299.5 to just under 309. If no line is cut, the limit is infinite and none is left out.
  for (const box of boxes.filter((other) => other.bottom <= cutLineTop)) {
    if (box.top < bottom) continue
    expect(edges.some((y) => y >= box.bottom - 0.5 && y < box.bottom + 9)).toBe(true)
  }
})

test('a sentence longer than a page is measured on the page of the word', async () => {
  // With commas for full stops, the 400 words become one sentence.
  const body = `<p>${text('Long', 20).replaceAll('.', ',')}</p>`
  const reader = await openInFrame(new Blob([buildEpub({ chapters: [{ title: 'One', body }] })]))
  await reader.view().next()
  await expect.poll(() => reader.view().lastLocation!.chapterLocation.current).toBe(2)
  const word = reader
    .view()
    .lastLocation!.range!.toString()
    .match(/Long\w+9\b/g)![1]!
  const [x] = placeOf(reader, word)
  // The rectangle has to lie around the word; one measured on another page would be off to the
  // side.
  const { left, right } = await lookUp(reader, word)
  expect(left).toBeLessThan(x)
  expect(right).toBeGreaterThan(x)
})

async function turnThreePages(reader: ReaderFrame): Promise<void> {
  for (const _ of [1, 2, 3]) await turnPage(reader, 'nextPage')
}

/** Brings the end of the first chapter to a place on the screen. */
async function scrollToBorder(reader: ReaderFrame, place: number): Promise<void> {
  // The border can be placed only when both chapters are loaded.
  await expect.poll(() => reader.view().renderer.getContents()).toHaveLength(2)
  await textAtRest(reader)
  const frame = reader.chapter().doc.defaultView!.frameElement!
  // With the border at 2000 in a window 800 high, a place of 0.7 scrolls by 1440 and leaves it at
  // 560.
  reader.view().renderer.scrollBy(0, frame.getBoundingClientRect().bottom - innerHeight * place)
}
