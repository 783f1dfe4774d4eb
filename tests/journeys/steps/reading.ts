import { expect, type Page } from '@playwright/test'
import type { View } from '../../../engine/src/view'
import { afterPaint } from '../../fixtures/afterPaint'
import { buildEpub } from '../../fixtures/epub'
import { buildMobi } from '../../fixtures/mobi'
import { putRecords } from '../../fixtures/storedRecords'

type BookKind = 'epub' | 'mobi' | 'txt'

type ReaderWindow = Window & { reader?: { view?: View } }

export const BOOK_TITLE = 'The Lighthouse'

/** Every paragraph begins with its own label: "P2x07" is the seventh of the second chapter. */
export const CHAPTERS = [1, 2, 3].map((chapter) => ({
  title: `Chapter ${chapter}`,
  paragraphs: Array.from(
    { length: 40 },
    (_, at) =>
      `P${chapter}x${String(at + 1).padStart(2, '0')} the keeper climbed the stairs and trimmed the lantern. ` +
      'A melancholy wind went round the tower all night, and the ships passed far out at sea.',
  ),
}))

export function bookBytes(kind: BookKind): Uint8Array {
  const chapters = CHAPTERS.map(({ title, paragraphs }) => ({
    title,
    body: `<h1>${title}</h1><p>${paragraphs.join('</p><p>')}</p>`,
  }))
  if (kind === 'epub') return buildEpub({ title: BOOK_TITLE, chapters })
  if (kind === 'mobi')
    return buildMobi({ title: BOOK_TITLE, chapters: chapters.map(({ body }) => body) })
  return Buffer.from(
    CHAPTERS.flatMap(({ title, paragraphs }) => [title, ...paragraphs]).join('\n\n'),
  )
}

/** Imports a book on the shelf, with these rows in the settings table, and opens it. */
export async function startReading(
  page: Page,
  kind: BookKind,
  settings: Record<string, string> = {},
) {
  await page.goto('/#/bookshelf')
  await page.locator('[data-tab-page="/bookshelf"] input[type=file]').setInputFiles({
    name: `${BOOK_TITLE}.${kind}`,
    mimeType: 'application/octet-stream',
    buffer: Buffer.from(bookBytes(kind)),
  })
  await shelfTile(page).waitFor()
  const rows = Object.entries({ epub_lookup_auto_speak: 'false', ...settings })
  await putRecords(page, { settings: rows.map(([key, value]) => ({ key, value })) })
  await openFromShelf(page)
}

export async function openFromShelf(page: Page): Promise<void> {
  await shelfTile(page).click()
  await bookIsShown(page)
}

export async function bookIsShown(page: Page): Promise<void> {
  await page.locator('.reader-veil[data-lowered]').waitFor({ state: 'attached' })
  await expect.poll(() => visibleText(page)).not.toBe('')
  await afterPaint(page)
}

export async function showControls(page: Page): Promise<void> {
  await page.getByRole('button', { name: '显示控制' }).click()
}

export async function leaveBook(page: Page): Promise<void> {
  await showControls(page)
  await page.getByRole('button', { name: '返回', exact: true }).click()
  await expect(page.locator('.reader-screen')).toHaveCount(0)
  // The place and the reading time are written by the screen's clean-up.
  await afterPaint(page)
}

export function visibleText(page: Page): Promise<string> {
  return page.evaluate(() => {
    const frame = document.querySelector<HTMLIFrameElement>('.reader-engine iframe')
    const view = (frame?.contentWindow as ReaderWindow | undefined)?.reader?.view
    return view?.renderer?.getExposureRange?.()?.range.toString() ?? ''
  })
}

/** Whether keys reach the chapter that is read. */
export function textHasKeys(page: Page): Promise<boolean> {
  return page.evaluate(() => {
    const frame = document.querySelector<HTMLIFrameElement>('.reader-engine iframe')
    const view = (frame?.contentWindow as ReaderWindow | undefined)?.reader?.view
    return !!view?.renderer.getContents().some(({ doc }) => doc.hasFocus())
  })
}

/** The labels of the paragraphs that begin on the screen. */
export async function visibleLabels(page: Page): Promise<string[]> {
  return (await visibleText(page)).match(/P\dx\d\d/g) ?? []
}

/** Goes to the next page of a book with labelled paragraphs. */
export async function turnPage(page: Page): Promise<void> {
  const [before] = await visibleLabels(page)
  await pressTurnKey(page, 'ArrowRight')
  await expect.poll(async () => (await visibleLabels(page))[0]).not.toBe(before)
}

/** Returns when the turn has ended and the app has heard of the new place. */
export async function pressTurnKey(page: Page, key: string): Promise<void> {
  await page.evaluate(() => {
    const { dataset } = document.body
    delete dataset.turned
    window.addEventListener('message', ({ data }) => {
      if (data.type === 'onRelocated' && data.data.origin === 'user') dataset.turned = ''
    })
  })
  await finishTurn(page, () => page.keyboard.press(key))
  await expect(page.locator('body[data-turned]')).toBeAttached()
}

/**
 * Starts a page turn and returns at its end. Until then the engine drops other turns and jumps, and at
 * a chapter's edge that is later than the new page shows.
 */
export async function finishTurn(page: Page, startTurn: () => Promise<void>): Promise<void> {
  const turn = await page.evaluateHandle(() => {
    const frame = document.querySelector<HTMLIFrameElement>('.reader-engine iframe')!
    const view = (frame.contentWindow as ReaderWindow).reader!.view!
    const original = { prev: view.prev, next: view.next }
    const ended = new Promise<void>((resolve) => {
      for (const name of ['prev', 'next'] as const) {
        view[name] = (distance) => Object.assign(view, original)[name](distance).finally(resolve)
      }
    })
    return { ended }
  })
  await startTurn()
  await turn.evaluate(({ ended }) => ended)
}

/** Where a word of the paragraph with this label stands, once nothing moves or covers it. */
export async function wordBox(page: Page, label: string, word: string) {
  let box = await measureWord(page, label, word)
  await expect
    .poll(async () => {
      const before = box
      await afterPaint(page)
      box = await measureWord(page, label, word)
      return box.isFree && box.x === before.x && box.y === before.y
    })
    .toBe(true)
  return box
}

function measureWord(page: Page, label: string, word: string) {
  return page.evaluate(
    async ({ label, word }) => {
      const frame = document.querySelector<HTMLIFrameElement>('.reader-engine iframe')!
      const { renderer } = (frame.contentWindow as ReaderWindow).reader!.view!
      const { doc } = renderer.getContents()[0]!
      await doc.fonts.ready
      const paragraph = [...doc.querySelectorAll('p')].find((p) => p.textContent.includes(label))!
      const texts = doc.createTreeWalker(paragraph, NodeFilter.SHOW_TEXT)
      while (texts.nextNode() && !texts.currentNode.textContent!.includes(word));
      const start = texts.currentNode.textContent!.indexOf(word)
      const range = doc.createRange()
      range.setStart(texts.currentNode, start)
      range.setEnd(texts.currentNode, start + word.length)
      const box = range.getBoundingClientRect()
      const chapter = doc.defaultView!.frameElement!.getBoundingClientRect()
      const left = box.left + chapter.left
      const [x, y] = [left + box.width / 2, chapter.top + box.top + box.height / 2]
      const isStill = frame.getBoundingClientRect().width === frame.offsetWidth
      const isFree = isStill && document.elementFromPoint(x, y) === frame
      return { left, right: left + box.width, x, y, isFree }
    },
    { label, word },
  )
}

export async function clickWord(page: Page, label: string, word: string): Promise<void> {
  const { x, y } = await wordBox(page, label, word)
  await page.mouse.click(x, y)
}

/** Selects a word with the mouse. */
export async function dragOver(page: Page, label: string, word: string): Promise<void> {
  // What lies over the text gives way to a mouse once it moves.
  await page.mouse.move(200, 780)
  const { left, right, y } = await wordBox(page, label, word)
  await page.mouse.move(left + 1, y)
  await page.mouse.down()
  await page.mouse.move(right - 1, y, { steps: 4 })
  await page.mouse.up()
}

/** How many elements of the shown chapters match. */
export function countInChapters(page: Page, selector: string): Promise<number> {
  return page.evaluate((selector) => {
    const frame = document.querySelector<HTMLIFrameElement>('.reader-engine iframe')!
    const chapters = (frame.contentWindow as ReaderWindow).reader!.view!.renderer.getContents()
    return chapters.reduce((sum, { doc }) => sum + doc.querySelectorAll(selector).length, 0)
  }, selector)
}

function shelfTile(page: Page) {
  return page.getByRole('button', { name: BOOK_TITLE, exact: true })
}
