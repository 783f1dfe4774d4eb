/*
 * Draws highlights, bookmarks and lookup marks over real chapters and checks where they lie, how
 * they look and how they react to a tap. The app's commands go in through `send`; the drawn shapes
 * are then found in the chapter's overlay by their fill colour and compared with the boxes of the
 * text they belong to. Places in the text are named by unique words, which `cfiOf` turns into the
 * CFIs that the commands need. For colours, a screenshot of the page is counted pixel by pixel.
 * Drawing takes time after a command, so most comparisons poll.
 */
import { expect, test } from 'vitest'
import { buildEpub } from '../../../../../tests/fixtures/epub'
import { openInFrame, type ReaderFrame } from '../../../../../tests/fixtures/readerFrame'
import { inputPlace, tellBrowser } from '../../../../../tests/fixtures/tellBrowser'
import { finger } from '../../../paginator/__tests__/finger'
import { findText, placeOf } from '../../selection/__tests__/textOnPage'

/**
 * Names each word after its chapter, sentence and position: "One1w5" is word 5 of sentence 1 in
 * chapter "One". The "w" keeps sentence 1 apart from sentence 11.
 */
const sentence = (name: string) =>
  `${Array.from({ length: 12 }, (_, w) => `${name}w${w}`).join(' ')}.`
const chapter = (title: string) => ({
  title,
  body: Array.from({ length: 40 }, (_, s) => `<p>${sentence(`${title}${s}`)}</p>`).join(''),
})
const book = new Blob([buildEpub({ chapters: ['One', 'Two'].map(chapter) })])

/** The CFI of a stretch of text on screen. */
function cfiOf(reader: ReaderFrame, from: string, to = from): string {
  // Starts at the first word and moves the end to that of the last one, so `to` must not come
  // before `from` in the text.
  const range = findText(reader, from)
  const end = findText(reader, to)
  range.setEnd(end.endContainer, end.endOffset)
  return reader.view().getCFI(reader.chapter().index!, range)
}

/** Shapes drawn over the current chapter, by their fill. */
function shapes(reader: ReaderFrame, fill: string): Element[] {
  // The fill may sit on a group with several shapes, such as one per line, or on a single shape.
  // Both come out as a flat list of shapes.
  const groups = reader.chapter().overlayer!.element.querySelectorAll(`[fill="${fill}"]`)
  return [...groups].flatMap((group) => (group.children.length ? [...group.children] : [group]))
}

const BLUE = 'rgba(59, 130, 246, 0.35)'
const AMBER = 'rgba(212, 160, 23, 0.40)'
const ROSE = 'rgba(244, 63, 94, 0.35)'
const RIBBON = '#3b82f6'

/**
 * Stands for "not drawn yet". Without it, the minimum and maximum of an empty list would be
 * infinite.
 */
const NOTHING = { left: 0, right: 0, top: 0, bottom: 0 }

/** The box around some shapes in the chapter's coordinates, to be compared with that of their text. */
function boxAround(reader: ReaderFrame, parts: Element[]) {
  if (parts.length === 0) return NOTHING
  // Subtracting the overlay's corner gives the coordinates of the chapter's own document, in which
  // `boxOf` measures text. Both round to whole pixels, since their fractions can differ slightly.
  const { left, top } = reader.chapter().overlayer!.element.getBoundingClientRect()
  const boxes = parts.map((part) => part.getBoundingClientRect())
  return {
    left: Math.round(Math.min(...boxes.map((box) => box.left)) - left),
    right: Math.round(Math.max(...boxes.map((box) => box.right)) - left),
    top: Math.round(Math.min(...boxes.map((box) => box.top)) - top),
    bottom: Math.round(Math.max(...boxes.map((box) => box.bottom)) - top),
  }
}

function boxOf(range: Range) {
  const { left, right, top, bottom } = range.getBoundingClientRect()
  return {
    left: Math.round(left),
    right: Math.round(right),
    top: Math.round(top),
    bottom: Math.round(bottom),
  }
}

async function goToChapter(reader: ReaderFrame, index: number): Promise<void> {
  await reader.view().goTo(index)
  await expect.poll(() => reader.chapter().index).toBe(index)
}

test('highlights follow the app and come back with their chapter', async () => {
  const reader = await openInFrame(book)
  const first = cfiOf(reader, 'One1w2', 'One1w9')
  const second = cfiOf(reader, 'One2w0')
  const third = cfiOf(reader, 'One3w0')
  // The second CFI leads to a chapter far beyond the two of the book and must not keep the others
  // from being drawn. "constructor" is no colour but a name that every plain object inherits; it
  // has to fall back to blue.
  reader.send('loadHighlights', [
    { cfi: first, color: 'amber' },
    { cfi: 'epubcfi(/6/998!/4/2/1:0)', color: 'blue' },
    { cfi: second, color: 'constructor' },
  ])
  const area = () => boxAround(reader, shapes(reader, AMBER))
  // Only the top is compared for this highlight, because it runs over several words and this box
  // covers just the first.
  const text = boxOf(findText(reader, 'One1w2'))
  await expect.poll(area).toMatchObject({ top: text.top })
  await expect
    .poll(() => boxAround(reader, shapes(reader, BLUE)))
    .toEqual(boxOf(findText(reader, 'One2w0')))

  await finger.tap(placeOf(reader, 'One1w5'))
  expect(await reader.next('onAnnotationClick')).toMatchObject({
    cfi: first,
    color: 'amber',
    word: 'One1w5',
    contextText: Array.from({ length: 8 }, (_, w) => `One1w${w + 2}`).join(' '),
  })

  // Adding a highlight at a CFI that has one changes its colour. After both commands the two have
  // swapped colours, and leaving the chapter and coming back shows that the new ones were kept.
  reader.send('addHighlight', { cfi: first, color: 'blue' })
  reader.send('updateHighlightColor', { cfi: second, color: 'amber' })
  await goToChapter(reader, 1)
  await goToChapter(reader, 0)
  await expect.poll(area).toEqual(boxOf(findText(reader, 'One2w0')))
  await expect.poll(() => boxAround(reader, shapes(reader, BLUE))).toMatchObject({ top: text.top })
  // After a change of translations everything is drawn anew.
  await reader.view().setTranslationMode('off')
  reader.send('removeHighlight', { cfi: first })
  // Loading replaces the whole list. The amber one is never removed by name, yet it must be gone
  // at the end, just like the blue one.
  reader.send('loadHighlights', [{ cfi: third, color: 'rose' }])
  // Makes sure that the commands have been handled before the chapter is left.
  await reader.caughtUp()
  await goToChapter(reader, 1)
  await goToChapter(reader, 0)
  await expect.poll(() => shapes(reader, ROSE)).toHaveLength(1)
  expect([...shapes(reader, BLUE), ...shapes(reader, AMBER)]).toEqual([])
})

test.each([
  ['#ffffff', '#000000'],
  ['#f4ecd8', '#5b4636'],
  ['#1a1a1a', '#d4d4d4'],
])('highlights on a page of %s are plain to see and easy to read', async (paper, ink) => {
  // Letters so thick that most of their pixels have the full colour of the ink.
  const style = { backgroundColor: paper, fontColor: ink, fontSize: 4, fontWeight: 700 }
  const reader = await openInFrame(book, { style: { ...style, pageTurnStyle: 'card' } })
  const cfi = cfiOf(reader, 'One0w1')
  const [x, y] = placeOf(reader, 'One0w1')
  // The bare page is measured before the first highlight, as the ground to compare with.
  const [page] = await colorsAt([x, y])
  for (const color of ['blue', 'amber', 'green', 'rose'] as const) {
    reader.send('addHighlight', { cfi, color })
    await reader.caughtUp()
    const [ground, letters] = await colorsAt([x, y])
    // The highlight has to stand out from the page, while the letters on it keep at least 4.5, the
    // WCAG minimum for normal text.
    expect(contrast(ground!, page!)).toBeGreaterThan(1.3)
    expect(contrast(letters!, ground!)).toBeGreaterThan(4.5)
  }
  const atRest = await colorsAt([x, y])
  // Drags the card 60 pixels to the left, starting 200 pixels below the word, and does not let go.
  // The same colours must then be found 60 pixels further left, so a highlight looks the same in
  // the middle of a turn.
  await finger.down([x, y + 200])
  await finger.drag([x, y + 200], [x - 60, y + 200])
  await expect.poll(() => colorsAt([x - 60, y])).toEqual(atRest)
  await finger.up()
})

type Color = readonly [red: number, green: number, blue: number]

/** The two most frequent colours around a place on screen: first the ground, then the letters. */
async function colorsAt(place: [number, number]): Promise<Color[]> {
  const { x, y } = inputPlace(place)
  const [width, height] = [60, 30]
  const clip = { x: x - width / 2, y: y - height / 2, width, height, scale: 1 }
  const { data } = await tellBrowser<{ data: string }>('Page.captureScreenshot', { clip })
  const picture = new Image()
  picture.src = `data:image/png;base64,${data}`
  await picture.decode()
  const context = new OffscreenCanvas(width, height).getContext('2d')!
  context.drawImage(picture, 0, 0)
  const pixels = context.getImageData(0, 0, width, height).data
  const counts = new Map<string, number>()
  // Each pixel has four values; the first three make a key such as "255,255,255" and the opacity
  // is left out.
  for (let i = 0; i < pixels.length; i += 4) {
    const color = pixels.slice(i, i + 3).join()
    counts.set(color, (counts.get(color) ?? 0) + 1)
  }
  // The softened edges of letters spread over many shades, so the two largest counts are the plain
  // ground and the full ink. At least two colours must be in the clip.
  const [ground, letters] = [...counts].sort(([, a], [, b]) => b - a)
  return [ground, letters].map((entry) => entry![0].split(',').map(Number) as unknown as Color)
}

function contrast(a: Color, b: Color): number {
  // Sorted so that the lighter one is on top, which makes the order of the arguments irrelevant.
  // Black and white give 1.05 / 0.05 = 21.
  const [light, dark] = [luminance(a), luminance(b)].sort((x, y) => y - x)
  return (light! + 0.05) / (dark! + 0.05)
}

function luminance(color: Color): number {
  const [red, green, blue] = color.map((value) => {
    const share = value / 255
    // Undoes the sRGB curve before weighting, because luminance adds up only in linear light.
    // White gives 1 for each part, and the weights add up to 1.
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!
}

test('bookmarks hang side by side in the order of the text', async () => {
  const reader = await openInFrame(book)
  const [a, b, c] = ['One0w1', 'One1w1', 'One3w1'].map((word) => ({ cfi: cfiOf(reader, word) }))
  const ribbons = () =>
    shapes(reader, RIBBON).map((ribbon) => Math.round(ribbon.getBoundingClientRect().right))
  // The paragraph is measured inside the chapter's frame and the ribbons outside it, so the left
  // side of the frame is added to compare them.
  const rightEdge = () => {
    const frame = reader.chapter().doc.defaultView!.frameElement!.getBoundingClientRect()
    const paragraph = findText(reader, 'One0w1').startContainer.parentElement!
    return Math.round(frame.left + paragraph.getBoundingClientRect().right)
  }
  const distances = () => ribbons().map((right) => rightEdge() - right)
  // Sent out of order on purpose: the ribbons must still hang in text order, each 4 pixels further
  // from the edge than the one before.
  reader.send('loadBookmarks', [c!, a!, b!])
  await expect.poll(distances).toEqual([12, 16, 20])

  // The columns move, and the ribbons with them.
  reader.send('changeStyle', { sideMargin: 30 })
  const before = rightEdge()
  // Waits until the text has really moved. Otherwise the distances could be met by the old layout.
  await expect.poll(rightEdge).not.toBe(before)
  await expect.poll(distances).toEqual([12, 16, 20])
  reader.send('removeBookmark', a!)
  await expect.poll(() => ribbons().length).toBe(2)
})

test('a lookup marks the sentence and its word, but not a whole sentence twice', async () => {
  const reader = await openInFrame(book)
  const marks = () => ({
    outlines: shapes(reader, 'rgb(1, 2, 3)').length,
    bars: shapes(reader, 'rgba(91,156,246,0.95)').length,
  })
  const color = 'rgb(1, 2, 3)'
  reader.send('showLookupHighlight', { cfi: cfiOf(reader, 'One1w3'), color })
  await expect.poll(marks).toEqual({ outlines: 1, bars: 1 })
  const bar = boxAround(reader, shapes(reader, 'rgba(91,156,246,0.95)'))
  const word = boxOf(findText(reader, 'One1w3'))
  // The bar is as wide as the word and lies under it, without covering its letters.
  expect(bar).toMatchObject({ left: word.left, right: word.right })
  expect(bar.top).toBeGreaterThanOrEqual(word.bottom)

  // Words 0 to 11 are the whole sentence, so the outline alone marks it and the bar is left out.
  reader.send('showLookupHighlight', { cfi: cfiOf(reader, 'One2w0', 'One2w11'), color })
  await expect.poll(marks).toEqual({ outlines: 1, bars: 0 })
  // A tap on a lookup mark still selects the word beneath, unlike one on a highlight, which
  // reports `onAnnotationClick`.
  await finger.tap(placeOf(reader, 'One2w4'))
  expect((await reader.next('onSelectionEnd')).text).toBe('One2w4')
  reader.send('hideLookupHighlight')
  await expect.poll(marks).toEqual({ outlines: 0, bars: 0 })
})
