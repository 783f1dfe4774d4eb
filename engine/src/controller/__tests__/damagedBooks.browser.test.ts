/*
 * Opens books with torn, empty, oversized or malformed chapters in a reader frame and checks what
 * the reader is left with. The books are built in memory, and one archive of three chapters serves
 * both tests that tear a chapter, chosen by its index from zero. While some chapter can still be
 * read, the tests expect its text; when none can, they expect an error and no end of loading.
 */
import { expect, test } from 'vitest'
import { buildEpub, tearChapter } from '../../../../tests/fixtures/epub'
import { buildMobi } from '../../../../tests/fixtures/mobi'
import { openInFrame, type ReaderFrame, startFrame } from '../../../../tests/fixtures/readerFrame'

const TXT = { type: 'application/x-nuvik-txt' }
const DAMAGED = 'The book file is incomplete or damaged'

/**
 * Titles count from zero but file names from one: index 1 is "Part 1" in `chapter-2.xhtml`.
 */
const archiveOf = (...bodies: string[]) =>
  buildEpub({ chapters: bodies.map((body, i) => ({ title: `Part ${i}`, body })) })
const THREE = archiveOf('<p>One</p>', '<p>Two</p>', '<p>Three</p>')

const shown = (reader: ReaderFrame) => reader.chapter().doc.body.textContent

test('a jump to a torn chapter keeps the place, and a turn gets past it', async () => {
  const reader = await openInFrame(new Blob([tearChapter(THREE, 1)]))
  expect(await reader.view().goTo('OEBPS/text/chapter-2.xhtml')).toBeUndefined()
  expect(shown(reader)).toBe('One')
  expect(reader.all('onRelocated').at(-1)!.chapterTitle).toBe('Part 0')
  // The place is still index 0, so this turn has to pass index 1 and land on 2.
  await reader.view().next()
  expect(shown(reader)).toBe('Three')
})

test('a book whose first chapter is torn opens at the next', async () => {
  expect(shown(await openInFrame(new Blob([tearChapter(THREE, 0)])))).toBe('Two')
})

test.each(['slide', 'scroll'] as const)(
  'empty chapters are passed over: %s',
  async (pageTurnStyle) => {
    // In scrolled text the chapter at the reading point is the current one, so this one must reach it.
    const one = '<p style="height: 600px">One</p>'
    // Only indices 1 and 4 hold text. Opening must pass 0, the jump to 2 must go on over 3 to 4,
    // and the jump to 0 ends at 1.
    const book = new Blob([archiveOf('', one, ' ', '<div><a id="a"/></div>', '<p>Two</p>', '')])
    const reader = await openInFrame(book, { style: { pageTurnStyle } })
    expect(shown(reader)).toBe('One')
    await reader.view().goTo(2)
    expect(
      reader
        .view()
        .renderer.getContents()
        .map(({ index }) => index),
    ).toContain(4)
    await reader.view().goTo(0)
    expect(shown(reader)).toBe('One')
  },
)

test('turning and reading aloud go past an empty chapter', async () => {
  const book = new Blob([archiveOf('<p>One</p>', '', '<p>Two</p>')])
  // Elements have even steps in a CFI, so `/6/6` is the third chapter, index 2.
  const turning = await openInFrame(book, { initialCfi: 'epubcfi(/6/6!/4/2/1:0)' })
  await turning.view().prev()
  expect(shown(turning)).toBe('One')

  const listening = await openInFrame(book)
  listening.send('ttsNextSection')
  expect(await listening.next('onTtsSentence')).toMatchObject({ text: 'Two', sectionIndex: 2 })
})

test.each([
  ['no readable chapter', () => new Blob([tearChapter(archiveOf('<p>One</p>'), 0)]), 'is damaged'],
  ['a chapter that swells', () => new Blob([archiveOf('a '.repeat(9_000_000))]), 'is too large'],
  ['a MOBI without text', () => new Blob([buildMobi({ chapters: [''] })]), 'The book is empty'],
  ['a text cut short', () => new Blob(['{"chapters":[{"ti'], TXT), DAMAGED],
  ['a text of another shape', () => new Blob(['{"chapters":[null]}'], TXT), DAMAGED],
])('%s: the opening ends with a plain error', async (_, build, message) => {
  const reader = startFrame(build())
  expect((await reader.next('onError')).message).toContain(message)
  // An error alone is not enough: the opening must not have been reported as finished before it.
  expect(reader.all('onLoadEnd')).toEqual([])
})
