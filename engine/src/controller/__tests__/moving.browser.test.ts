/*
 * Sends the reader commands that jump, turn pages or change the style, and compares the place it
 * reports with the one on screen. All tests open the same book of three long chapters, each in a
 * frame of its own. Reports arrive later than the commands, so the tests poll for them, and they
 * wait for the text to rest and fade in before they measure or go on.
 */
import { expect, test } from 'vitest'
import { buildEpub } from '../../../../tests/fixtures/epub'
import { openInFrame, type ReaderFrame, turnPage } from '../../../../tests/fixtures/readerFrame'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import type { Events } from '../../protocol'
import { textAtRest } from '../selection/__tests__/textOnPage'

/**
 * Sixty words in each of thirty paragraphs make a chapter run over several pages, and the label at
 * the start tells the paragraphs apart.
 */
const chapter = (title: string) => ({
  title,
  body: Array.from(
    { length: 30 },
    (_, p) => `<p>${title} ${p}: ${`word${p} `.repeat(60)}</p>`,
  ).join(''),
})
const book = new Blob([buildEpub({ chapters: ['One', 'Two', 'Three'].map(chapter) })])

const lastMove = (reader: ReaderFrame) => reader.all('onRelocated').at(-1)!

/** Waits for a report; others can come in between, for example once the pages are counted. */
async function moved(reader: ReaderFrame, report: Partial<Events['onRelocated']>) {
  // The whole list is searched, so an earlier report can match too: the expected fields must tell
  // the new move from those before it.
  await expect.poll(() => reader.all('onRelocated')).toContainEqual(expect.objectContaining(report))
}

/** Opacity of the text, which fades while it is laid out anew. */
const opacity = (reader: ReaderFrame) => getComputedStyle(reader.chapter().doc.body).opacity

/** After a jump or a new layout. A fade that has yet to begin must not pass for one that is over. */
async function textIsBack(reader: ReaderFrame): Promise<void> {
  await textAtRest(reader)
  await expect.poll(() => opacity(reader)).toBe('1')
}

test('says why the reader is at a new place', async () => {
  const reader = await openInFrame(book)
  const [, two] = await reader.next('onSetToc')
  reader.send('goToHref', two!.href)
  await moved(reader, { origin: 'navigation', chapterTitle: 'Two', sectionIndex: 1 })
  await turnPage(reader, 'nextPage')
  await moved(reader, { origin: 'user', sectionIndex: 1, chapterCurrentPage: 2 })
  // `/6/6` is the third chapter, index 2, while pages within a chapter are counted from 1.
  reader.send('goToCfi', 'epubcfi(/6/6!/4/2/1:0)')
  await moved(reader, { origin: 'navigation', sectionIndex: 2, chapterCurrentPage: 1 })
  await textIsBack(reader)
  // Nothing is reported of a jump to the place on screen, and the next move is the reader's.
  reader.send('goToCfi', 'epubcfi(/6/6!/4/2/1:0)')
  await textIsBack(reader)
  // Not awaited, because the report waited for next is what shows that the turn took place.
  void reader.view().next()
  await moved(reader, { origin: 'user', sectionIndex: 2, chapterCurrentPage: 2 })

  reader.send('getCurrentLocation')
  const { cfi } = lastMove(reader)
  await expect.poll(() => reader.all('onCurrentLocation').at(-1)?.cfi).toBe(cfi)
})

test('pages are counted for the type that is shown, and scrolled text ends at 100 %', async () => {
  const reader = await openInFrame(book)
  const totals: number[] = []
  // Going back to the first size shows whether a count made for the large type lingers: the first
  // and last totals must agree.
  for (const fontSize of [1, 2, 1]) {
    reader.send('changeStyle', { fontSize })
    await textIsBack(reader)
    totals.push(reader.view().lastLocation!.bookTotalPages)
  }
  const [total = 0, withLargeType] = totals
  expect(totals).toEqual([total, withLargeType, total])
  // Letters twice as wide and twice as high leave room for about a quarter of the text, so more
  // than double the pages is a cautious bound.
  expect(withLargeType).toBeGreaterThan(2 * total)

  reader.send('changeStyle', { pageTurnStyle: 'scroll' })
  await textIsBack(reader)
  await reader.view().goToFraction(1)
  await moved(reader, { sectionIndex: 2, percentage: 1 })
})

test.each([
  ['a larger font', { fontSize: 1.5 }],
  ['scrolled text', { pageTurnStyle: 'scroll' }],
  ['cards', { pageTurnStyle: 'card' }],
  ['wider margins', { sideMargin: 20 }],
  ['a dark page', { backgroundColor: '#1a1a1a', fontColor: '#d4d4d4' }],
] as const)('%s: keeps the place', async (_, style) => {
  const reader = await openInFrame(book)
  // In this CFI `/6/4` is the second chapter, index 1, and `/4/30` the fifteenth element of its
  // body, which is `p` number 14 counted from zero below.
  reader.send('goToCfi', 'epubcfi(/6/4!/4/30/1:0)')
  await moved(reader, { sectionIndex: 1 })
  const isInView = () => {
    // Only the first line of the paragraph counts, since the rest may run on to the next page. Its
    // box is relative to the chapter's frame, so the frame's own offset is added before comparing
    // with the reader's window.
    const { top, left, bottom } = reader
      .chapter()
      .doc.querySelectorAll('p')[14]!
      .getClientRects()[0]!
    const frame = reader.chapter().doc.defaultView!.frameElement!.getBoundingClientRect()
    const [x, y] = [left + frame.left, top + frame.top]
    return (
      x >= 0 &&
      x < reader.window.innerWidth &&
      y >= 0 &&
      bottom + frame.top <= reader.window.innerHeight
    )
  }
  await expect.poll(isInView).toBe(true)

  reader.send('changeStyle', style)
  const applied = await reader.next('onStyleApplied')
  // The answer names both settings even when the command changed neither, hence the defaults for
  // the other cases.
  expect(applied).toEqual({
    backgroundColor: 'backgroundColor' in style ? style.backgroundColor : '#ffffff',
    pageTurnStyle: 'pageTurnStyle' in style ? style.pageTurnStyle : 'slide',
  })
  await textIsBack(reader)
  await expect.poll(isInView).toBe(true)
  expect(lastMove(reader).sectionIndex).toBe(1)

  // The app saves what follows a jump less eagerly, and this is none: the reader moves by hand.
  const reports = reader.all('onRelocated').length
  // `reports` was the length before the turn, so that index holds the first report after it.
  void reader.view().next()
  await expect.poll(() => reader.all('onRelocated')[reports]?.origin).toBe('user')
})

test('a change to scrolled text and back is not reported as reading', async () => {
  const reader = await openInFrame(book, { initialCfi: 'epubcfi(/6/4!/4/30/1:0)' })
  for (const style of [
    { pageTurnStyle: 'scroll', topMargin: 0, bottomMargin: 0 },
    { pageTurnStyle: 'slide', topMargin: 90, bottomMargin: 120 },
  ] as const) {
    reader.send('changeStyle', style)
    await reader.next('onStyleApplied')
    await textIsBack(reader)
  }
  const origins = new Set(reader.all('onRelocated').map(({ origin }) => origin))
  // A set keeps the order of first appearance: the opening at a given place comes first, then the
  // moves caused by the new layouts. A single report with the origin `user` would add a third
  // entry.
  expect([...origins]).toEqual(['restore', 'navigation'])
})

test.each([
  ['a jump during a change of style', ['style', 'jump']],
  ['a change of style during a jump', ['jump', 'style']],
])('%s loses neither', async (_, order) => {
  const reader = await openInFrame(book)
  const [, , three] = await reader.next('onSetToc')
  for (const command of order) {
    if (command === 'jump') reader.send('goToHref', three!.href)
    else reader.send('changeStyle', { fontSize: 2, pageTurnStyle: 'scroll' })
    // The second command is sent 60 ms after the first without waiting for the first to finish.
    await new Promise((resolve) => setTimeout(resolve, 60))
  }
  await expect.poll(() => lastMove(reader).chapterTitle).toBe('Three')
  // A late effect of either command could still move the text or undo the style, so the end state
  // is checked only after a second, and all parts of it together.
  await new Promise((resolve) => setTimeout(resolve, 1000))
  await waitFor(() => {
    expect(lastMove(reader)).toMatchObject({ chapterTitle: 'Three', scrollTop: 0 })
    const { doc } = reader.chapter()
    expect(getComputedStyle(doc.documentElement).fontSize).toBe('32px')
    expect(reader.view().renderer.scrolled).toBe(true)
    expect(opacity(reader)).toBe('1')
  })
})

test('reports what has been read: pages once the reader rests on them', async () => {
  const reader = await openInFrame(book)
  const first = await reader.next('onVisibleText')
  // Paragraphs are numbered from zero, so the second line of the page begins with "One 1".
  expect(first.text.split('\n')[1]).toMatch(/^One 1/)
  expect(first.unitKey).toBe(`0::${first.startCfi}`)
  reader.send('getSectionText')
  expect(await reader.next('onSectionText')).toMatchObject({ href: first.href })

  await turnPage(reader, 'nextPage')
  const second = await reader.next('onVisibleText')
  await turnPage(reader, 'prevPage')
  // Leaves time for a further report: the page the reader has come back to must not be reported a
  // second time.
  await new Promise((resolve) => setTimeout(resolve, 800))
  expect(reader.all('onVisibleText')).toEqual([first, second])
})
