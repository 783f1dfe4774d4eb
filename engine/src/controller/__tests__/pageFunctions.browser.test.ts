/*
 * Calls the functions that the reader puts on its window, as a page without the app would, and
 * checks their effect. Jumps, search and selection start from these globals, while the results are
 * read from the loaded chapter or from the messages the frame has sent. The book has three
 * chapters of a single short paragraph, so the chapter index alone tells where the reader is.
 */
import { expect, test } from 'vitest'
import { buildEpub } from '../../../../tests/fixtures/epub'
import { openInFrame, type ReaderFrame, startFrame } from '../../../../tests/fixtures/readerFrame'
import type { View } from '../../view'

/** What a page without the app finds on the window. */
interface Globals {
  goToHref(href: string): Promise<void>
  back(): void
  forward(): void
  search(text: string): Promise<void>
  clearSearch(): void
  reader: {
    view: View
    toc: { label: string; href: string }[]
    open(file: File, cfi?: string): Promise<void>
    showContextMenu(): void
    getSelection(): Range | null
    getChapterContent(): string
  }
}

const bodies = ['<p>A boat and a boat.</p>', '<p>Two ships.</p>', '<p>The harbour.</p>']
const chapters = bodies.map((body, i) => ({ title: `Part ${i + 1}`, body }))
const book = new Blob([buildEpub({ chapters })])
const globalsOf = ({ window }: ReaderFrame) => window as unknown as Globals

test('goes back over the jumps and forward again, and says that these are no reading', async () => {
  const reader = await openInFrame(book)
  const page = globalsOf(reader)
  const section = () => reader.chapter().index
  // With no jump made yet there is nothing to go back to. The call must leave the history as it
  // is, or the steps below would be off by one.
  page.back()
  for (const { href } of page.reader.toc.slice(1)) await page.goToHref(href)
  expect(section()).toBe(2)
  // The two jumps went 0, 1, 2. Going back three times stops at 0 instead of failing, and one step
  // forward leads to 1 again.
  for (const [move, index] of [
    [page.back, 1],
    [page.back, 0],
    [page.back, 0],
    [page.forward, 1],
  ] as const) {
    move()
    await expect.poll(section).toBe(index)
  }
  expect(reader.all('onRelocated').at(-1)).toMatchObject({ origin: 'navigation', sectionIndex: 1 })
})

test('takes the outlines of a search away', async () => {
  const reader = await openInFrame(book)
  const page = globalsOf(reader)
  const outlines = () => reader.chapter().overlayer!.element.childElementCount
  await page.search('boat')
  await expect.poll(outlines).toBe(2)
  page.clearSearch()
  await expect.poll(outlines).toBe(0)
})

test('the global reader opens a file at its place and reads and reports its text', async () => {
  // Starts with an empty file and waits for its error, so `open` also has to work in a reader
  // whose first book failed.
  const reader = startFrame(new Blob([]))
  await reader.next('onError')
  const { reader: controller } = globalsOf(reader)
  // In the CFI, `/6/4` names the second chapter, index 1, and `/4/2/1:0` the start of the text in
  // the first paragraph of its body.
  await controller.open(new File([book], 'boats.epub'), 'epubcfi(/6/4!/4/2/1:0)')
  expect(controller.getChapterContent()).toContain('Two ships.')
  expect(controller.getSelection()).toBeNull()

  const { doc } = reader.chapter()
  doc.getSelection()!.selectAllChildren(doc.querySelector('p')!)
  expect(controller.getSelection()?.toString()).toBe('Two ships.')
  controller.showContextMenu()
  expect(await reader.next('onSelectionEnd')).toMatchObject({ text: 'Two ships.', index: 1 })
})
