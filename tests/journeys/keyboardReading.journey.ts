/*
 * Drives the reader with the keyboard alone: moving the text cursor, selecting and looking up
 * words, turning pages and getting the keys back after a panel or another page. Some tests go
 * through the whole app, starting from the shelf. The two about the cursor's path load the reader
 * page by itself and hold a handle to its renderer, so that they can ask for the page number after
 * a key. Focus is the state that matters throughout: a key does its work only if the text, and not
 * a button outside it, receives it.
 */
import { expect, type Page, test } from '@playwright/test'
import type { View } from '../../engine/src/view'
import { findChromium } from '../../scripts/chromium.mjs'
import type { StagedWord } from '../../src/db/records'
import { afterPaint } from '../fixtures/afterPaint'
import { buildEpub } from '../fixtures/epub'
import { READER_STYLE, readerUrl } from '../fixtures/readerStyle'
import { readRecords } from '../fixtures/storedRecords'
import { button } from './steps/locators'
import { lookupPanel } from './steps/lookup'
import {
  leaveBook,
  openFromShelf,
  pressTurnKey,
  showControls,
  startReading,
  textHasKeys,
  turnPage,
  visibleLabels,
  visibleText,
} from './steps/reading'

test.use({
  launchOptions: {
    executablePath: findChromium(),
    // What F7 switches on.
    args: ['--blink-settings=caretBrowsingEnabled=true'],
  },
})

for (const mode of ['paginated', 'scrolled']) {
  test(`a word is looked up and kept with keys alone, ${mode}`, async ({ page }) => {
    await startReading(page, 'epub', { epub_reading_mode: mode })
    await page.keyboard.press('Tab')
    await expect(button(page, '显示控制')).toBeFocused()
    // Sets the cursor before the first letter of the chapter, from where it has to come along.
    await page.keyboard.press('Shift+Tab')
    // Two page turns leave the cursor behind at the start of the chapter, so the next arrow key
    // has to fetch it to the page on screen.
    await pressTurnKey(page, 'Space')
    await pressTurnKey(page, 'PageDown')
    const shown = await visibleText(page)
    // The first key brings the cursor to this page, Home puts it at the start of the line, the
    // third key jumps over one word and the last selects the following one.
    for (const key of ['ArrowDown', 'Home', 'Control+ArrowRight', 'Control+Shift+ArrowRight']) {
      await page.keyboard.press(key)
    }
    await button(page, '查词').waitFor()
    // Moving the cursor and selecting must not have turned or scrolled the text.
    expect(await visibleText(page)).toBe(shown)
    await page.keyboard.press('Tab')
    await page.keyboard.press('Enter')
    await lookupPanel(page).waitFor()
    await button(page, '加入学习').press('Enter')
    await button(page, '撤销本次添加').waitFor()
    const [kept] = await readRecords<StagedWord>(page, 'stagedWords')
    expect(shown).toContain(kept!.word)

    await page.keyboard.press('Escape')
    await expect(lookupPanel(page)).toBeHidden()
    // The next word is selected from there, once the text has the keys again.
    await expect.poll(() => textHasKeys(page)).toBe(true)
    await afterPaint(page)
    await page.keyboard.press('Control+ArrowRight')
    await page.keyboard.press('Control+Shift+ArrowRight')
    expect(await selectedText(page)).not.toBe('')
    // Before the app has heard of the word.
    await page.keyboard.press('Escape')
    expect(await selectedText(page)).toBe('')
    await page.keyboard.press('Control+Shift+ArrowRight')
    await button(page, '查词').waitFor()
    // With a word still selected, Space must turn the page all the same.
    await pressTurnKey(page, 'Space')
    expect(await visibleText(page)).not.toBe(shown)
  })
}

test('the text cursor goes through a chapter line by line, and the pages with it', async ({
  page,
}) => {
  // The first paragraph has 50 lines with 49 empty ones between them, and 50 paragraphs of one
  // line follow, which makes 149 lines.
  const lines = Array.from({ length: 50 }, (_, at) => `Line ${at}`)
  const text = `<p>${lines.join('<br/><br/>')}</p><p>${lines.join('</p><p>')}</p>`
  // Going up must end there, and not in the chapter before.
  const hiddenHeading = '<h2 style="position: absolute; left: -999em">Poem</h2>'
  const chapter = { title: 'Poem', body: hiddenHeading + text }
  const renderer = await openReaderPage(page, [chapter, chapter])
  await renderer.evaluate((shown) => shown!.goTo({ index: 1 }))
  // The renderer counts one page more at either end, so the text has the numbers 1 to pages - 2.
  // With a count of 8 these are 1 to 6.
  const count = await renderer.evaluate((shown) => shown!.pages! - 2)
  const pages = Array.from({ length: count }, (_, at) => at + 1)
  // Notes a page only when it differs from the one before, so a jump back or a skipped page shows
  // up in the list. The 150 presses are enough for 149 lines, with one key for fetching the
  // cursor.
  const pagesOnTheWay = async (key: string) => {
    const seen: number[] = []
    for (let line = 0; line < 3 * lines.length; line++) {
      await page.keyboard.press(key)
      await afterPaint(page)
      const shown = await renderer.evaluate((shown) => shown!.page!)
      if (shown !== seen.at(-1)) seen.push(shown)
    }
    return seen
  }
  expect(await pagesOnTheWay('ArrowDown')).toEqual(pages)
  // The first key only fetches the cursor. Up from the first line of a page it comes to the end of a line,
  // behind which that page begins.
  await renderer.evaluate((shown) => shown!.prev())
  // The page before the last is the starting point now. With four pages the way is 3, 2, 1.
  expect(await pagesOnTheWay('ArrowUp')).toEqual(pages.toReversed().slice(1))
})

test('the text cursor keeps a page that begins in the middle of a paragraph', async ({ page }) => {
  // One paragraph much longer than a page, so the pages after the first begin in its middle.
  const body = `<p>${Array.from({ length: 2000 }, (_, at) => `w${at}`).join(' ')}</p>`
  const renderer = await openReaderPage(page, [{ title: 'One', body }])
  const shownPage = () => renderer.evaluate((shown) => shown!.page!)
  // Gives the text the keys.
  await page.keyboard.press('ArrowDown')
  // Both keys act right at the page's beginning, where the same text position also ends the page
  // before. Neither may turn back to it.
  for (const key of ['Home', 'Shift+ArrowRight']) {
    await renderer.evaluate((shown) => shown!.next())
    const before = await shownPage()
    // The first key fetches the cursor.
    for (const pressed of ['ArrowDown', key]) {
      await page.keyboard.press(pressed)
      await afterPaint(page)
    }
    expect(await shownPage(), key).toBe(before)
    // Drops the selection that Shift+ArrowRight has made before the next round begins.
    await page.keyboard.press('Escape')
  }
})

test('a book that is opened again hears every key', async ({ page }) => {
  await startReading(page, 'epub', { epub_reading_mode: 'scrolled' })
  await turnPage(page)
  await leaveBook(page)
  // Only a page that is built anew shows the book later than its place is known.
  await page.reload()
  await openFromShelf(page)
  await expect.poll(() => textHasKeys(page)).toBe(true)
})

test('the shelf opens books again after a key that came too late for it', async ({ page }) => {
  await startReading(page, 'epub')
  await leaveBook(page)
  await page.evaluate(() => {
    // Stands for a second press on the cover that arrives while the book is already opening.
    // Opening changes the shelf's inert attribute, and the observer then clicks once. A click from
    // script still reaches an inert element, which a real one would not.
    const shelf = document.querySelector('[data-tab-page="/bookshelf"]')!
    const pressCover = (_: unknown, observer: MutationObserver) => {
      // Disconnected before the click, so that later changes of the attribute do not press the
      // cover again.
      observer.disconnect()
      shelf.querySelector<HTMLElement>('.book-tile-open')!.click()
    }
    new MutationObserver(pressCover).observe(shelf, { attributeFilter: ['inert'] })
  })
  await openFromShelf(page)
  await leaveBook(page)
  await openFromShelf(page)
})

test('Space turns the page after a click on a button, and does not press it again', async ({
  page,
}) => {
  await startReading(page, 'epub', { epub_reading_mode: 'paginated' })
  await showControls(page)
  await button(page, '加书签').click()
  await button(page, '取消本页书签').waitFor()
  // The bookmark button was clicked last and would take Space as another press, which would remove
  // the bookmark. The one record left shows that it did not.
  await pressTurnKey(page, 'Space')
  expect(await readRecords(page, 'epubBookmarks')).toHaveLength(1)

  await button(page, '目录').click()
  await page.getByRole('button', { name: /^Chapter 2/ }).click()
  await expect.poll(() => visibleLabels(page)).toContain('P2x01')
  // The same after a jump from the table of contents: if the keys still went to its button, Space
  // would open the contents again.
  await pressTurnKey(page, 'Space')
  await pressTurnKey(page, 'PageDown')
  await expect(page.getByRole('dialog', { name: '目录' })).toBeHidden()
})

function selectedText(page: Page): Promise<string> {
  return page.evaluate(() => {
    // The text lies in documents within the reader's own frame, so the selection of the outer page
    // knows nothing of it. Without a selection the result is an empty string.
    const frame = document.querySelector<HTMLIFrameElement>('.reader-engine iframe')!
    const { reader } = frame.contentWindow as Window & { reader?: { view?: View } }
    return reader!
      .view!.renderer.getContents()
      .map(({ doc }) => doc.getSelection())
      .join('')
  })
}

/** Opens a book in the reader page alone. */
async function openReaderPage(page: Page, chapters: { title: string; body: string }[]) {
  const body = Buffer.from(buildEpub({ chapters }))
  // Has to be set before the page loads, since no server knows this address.
  await page.route('**/alone.epub', (route) =>
    route.fulfill({ body, contentType: 'application/epub+zip' }),
  )
  await page.goto(readerUrl({ bookUrl: '/alone.epub', style: READER_STYLE }))
  // Waits until the book has reported a place, and returns a handle to the renderer in the page.
  // The tests call its methods through evaluate.
  return page.waitForFunction(() => {
    const { view } = (window as Window & { reader?: { view?: View } }).reader ?? {}
    return view?.lastLocation && view.renderer
  })
}
