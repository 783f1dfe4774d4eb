/*
 * Takes whole reading sessions through the app: keeping the place, looking up words, making cards,
 * highlights and bookmarks, and changing the layout. Paragraphs carry labels such as P1x01, so a
 * place is known by its first visible label, and a word by its label and its text. A test usually
 * opens a book with chosen settings, acts on the page, and compares labels or stored records. Much
 * of this is polled, since the app saves and redraws after the click has returned. Raw browser
 * events are used where timing or a finger's path matters.
 */
import { expect, type Locator, type Page, test } from '@playwright/test'
import type { Card, EpubHighlight, EpubProgress, StagedWord } from '../../src/db/records'
import { buildEpub } from '../fixtures/epub'
import { becomePhone, pressBack } from '../fixtures/phone'
import { putRecords, readRecords } from '../fixtures/storedRecords'
import { importBook } from './steps/bookshelf'
import { button } from './steps/locators'
import { lookupPanel } from './steps/lookup'
import {
  bookIsShown,
  clickWord,
  countInChapters,
  dragOver,
  leaveBook,
  openFromShelf,
  pressTurnKey,
  showControls,
  startReading,
  turnPage,
  visibleLabels,
  wordBox,
} from './steps/reading'

/**
 * The settings for turning pages, to which some tests add their own.
 */
const PAGES = { epub_reading_mode: 'paginated' }

/**
 * Stands for the reading place. On a page where no label is visible it gives undefined, despite
 * the exclamation mark.
 */
const firstLabel = async (page: Page) => (await visibleLabels(page))[0]!

for (const [kind, mode] of [
  ['epub', 'paginated'],
  ['epub', 'scrolled'],
  ['mobi', 'card'],
  ['txt', 'paginated'],
] as const) {
  test(`${kind}, ${mode}: the place outlasts leaving, and a page killed just after a turn`, async ({
    page,
  }) => {
    await startReading(page, kind, { epub_reading_mode: mode })
    await turnPage(page)
    await turnPage(page)
    const place = await firstLabel(page)
    // The title serves as a mark on the living document. A frame that was loaded anew would have
    // lost it, so finding it after the return shows that the same document was kept.
    await page.locator('.reader-engine iframe').evaluate((frame: HTMLIFrameElement) => {
      frame.contentDocument!.title = 'kept alive'
    })
    await leaveBook(page)
    await openFromShelf(page)
    await expect.poll(() => firstLabel(page)).toBe(place)
    await expect(page.frameLocator('.reader-engine iframe').locator('title')).toHaveJSProperty(
      'text',
      'kept alive',
    )

    await turnPage(page)
    const later = await firstLabel(page)
    // The reload follows the turn at once and the book is never left, so the place must have been
    // saved by the turn itself.
    await page.reload()
    await bookIsShown(page)
    // There is no polling here: as soon as the book is shown it has to stand at the saved place.
    expect(await firstLabel(page)).toBe(later)
  })
}

test.describe('with a finger', () => {
  test.use({ hasTouch: true })

  test('a tapped word becomes a card and is marked, and undo takes both back', async ({ page }) => {
    await startReading(page, 'epub', PAGES)
    const { x, y } = await wordBox(page, 'P1x01', 'lantern')
    await page.touchscreen.tap(x, y)
    await expect(lookupPanel(page)).toContainText('灯笼')
    const savedAt = Date.now()
    // The page's clock stands still from here. However long the two taps really take, the app sees
    // them at the same moment, like the halves of a double tap.
    await page.clock.setFixedTime(savedAt)
    await button(page, '加入学习').tap()
    // The other half of a double tap changes nothing.
    await button(page, '撤销本次添加').tap()
    await expect.poll(() => countInChapters(page, '[class*="wlm-"]')).toBeGreaterThan(0)
    expect(await readRecords<StagedWord>(page, 'stagedWords')).toMatchObject([
      { word: 'lantern', exampleSentence: expect.stringContaining('trimmed the lantern') },
    ])

    // One second later by the page's clock the same button works, and takes back both the card and
    // the marks.
    await page.clock.setFixedTime(savedAt + 1000)
    await button(page, '撤销本次添加').tap()
    await expect.poll(() => readRecords<Card>(page, 'cards')).toEqual([])
    await expect.poll(() => countInChapters(page, '[class*="wlm-"]')).toBe(0)
  })

  test('a selection can be drawn out, and on a turned screen all that is open stands by it', async ({
    page,
  }) => {
    const session = await page.context().newCDPSession(page)
    // Sends a single step of a touch, so that the finger can stay down while the test waits.
    // Without points, as at touchEnd, it is lifted.
    const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...points: [number, number][]) =>
      session.send('Input.dispatchTouchEvent', {
        type,
        touchPoints: points.map(([x, y]) => ({ x, y })),
      })
    // The chapter lies two frames deep: in the reader's frame and then in a frame of its own.
    const chapter = page.frameLocator('.reader-engine iframe').frameLocator('iframe').first()
    const grip = async () => (await chapter.locator('.nuvik-catcher-end').boundingBox())!
    // The opened element may start at most 120 pixels below the grip and end at most 120 above it.
    // With the grip at 300 and a box 40 high at 350, the values are 50 and -90, and both pass. It
    // is tried again until the turned layout has settled.
    const standsByText = (opened: Locator) =>
      expect(async () => {
        const [box, handle] = [(await opened.boundingBox())!, await grip()]
        expect(box.y - handle.y).toBeLessThan(120)
        expect(handle.y - box.y - box.height).toBeLessThan(120)
      }).toPass()

    await startReading(page, 'epub', PAGES)
    const { x, y } = await wordBox(page, 'P1x04', 'keeper')
    // The finger is held until the toolbar appears, which makes this a long press and selects the
    // word.
    await touch('touchStart', [x, y])
    await button(page, '查词').waitFor()
    await touch('touchEnd')
    // Takes hold of the grip half its width in from its top left corner and draws it 60 pixels to
    // the right, which adds words to the selection.
    const { x: left, y: top, width } = await grip()
    await touch('touchStart', [left + width / 2, top + width / 2])
    await touch('touchMove', [left + width / 2 + 60, top + width / 2])
    await touch('touchEnd')
    // Translation is offered now that the selection has grown beyond the one word.
    await button(page, '翻译').waitFor()

    await page.setViewportSize({ width: 844, height: 390 })
    await standsByText(page.getByRole('toolbar', { name: '选中文字' }))
    await button(page, '翻译').tap()
    // The screen is turned once more, this time with the lookup panel open, which has to follow
    // the text as the toolbar did.
    await page.setViewportSize({ width: 390, height: 844 })
    await standsByText(lookupPanel(page))
  })
})

test('a second card is asked about, and an earlier example leads there and back', async ({
  page,
}) => {
  // Looks up the lantern in the given paragraph, unfolds the examples and jumps to the place one
  // of them comes from.
  const visitExample = async (label: string) => {
    await clickWord(page, label, 'lantern')
    await lookupPanel(page).getByText(/^例句/).click()
    await page.locator('.lookup-example-jump').click()
  }
  const returnButton = button(page, '返回原文位置')
  await startReading(page, 'epub', { epub_reading_mode: 'classic' })
  await clickWord(page, 'P1x01', 'lantern')
  await button(page, '加入学习').click()
  // The word already has a card, so the button now leads to a question, and confirming that makes
  // the second.
  await button(page, '已加入学习').click()
  await button(page, '再制一张').click()
  await expect.poll(() => readRecords<Card>(page, 'cards')).toHaveLength(2)
  await button(page, '取消选词').click()

  await turnPage(page)
  // Read after the turn, so that the jump to P1x01 really leaves the page and the way back can be
  // told from standing still.
  const origin = await firstLabel(page)
  await visitExample(origin)
  await expect.poll(() => firstLabel(page)).toBe('P1x01')
  await returnButton.click()
  await expect.poll(() => firstLabel(page)).toBe(origin)
  await expect(returnButton).toBeHidden()

  // An example on the same page moves nothing and reports no location, so nothing tells when its
  // jump has ended: it comes last, where no turn can run into it.
  await pressTurnKey(page, 'ArrowLeft')
  await visitExample('P1x02')
  await returnButton.click()
  await expect(returnButton).toBeHidden()
})

test("a card's sentence is visited in its book, and the reading place stays", async ({ page }) => {
  await startReading(page, 'txt', PAGES)
  await clickWord(page, 'P1x01', 'lantern')
  await button(page, '加入学习').click()
  await expect.poll(() => readRecords<Card>(page, 'cards')).toHaveLength(1)
  await turnPage(page)
  // The turn also puts away the panel that was left open when the card was made.
  await expect(lookupPanel(page)).toBeHidden()
  await turnPage(page)
  const place = await firstLabel(page)
  await leaveBook(page)
  // Taken after the book was left, so it holds the final place. The visit from the card must leave
  // these records exactly as they are.
  const saved = await readRecords<EpubProgress>(page, 'epubProgress')

  // The card offers the reader only for a word whose paragraphs it cannot show itself.
  const [word] = await readRecords<StagedWord>(page, 'stagedWords')
  await putRecords(page, { stagedWords: [{ ...word, snapshotText: undefined }] })
  await page.goto('/#/study')
  await page.getByText(/轻触屏幕查看/).click()
  await button(page, '查看上下文 ›').click()
  await button(page, '在阅读器中查看 ›').click()
  await bookIsShown(page)
  await expect(page.getByText('回看上下文 · 返回后继续学习')).toBeVisible()
  expect(await visibleLabels(page)).toContain('P1x01')
  // Turning a page during the visit would show up in the saved progress if the visit were treated
  // as ordinary reading.
  await turnPage(page)
  await leaveBook(page)
  // A visit that began in studying ends there and not on the shelf.
  await expect(page).toHaveURL(/#\/study/)
  expect(await readRecords<EpubProgress>(page, 'epubProgress')).toEqual(saved)

  await page.goto('/#/bookshelf')
  await openFromShelf(page)
  expect(await firstLabel(page)).toBe(place)
})

test('no highlight is offered on pages of a fixed size, which could not show it', async ({
  page,
}) => {
  const bytes = buildEpub({
    title: 'Plates',
    page: { width: 390, height: 844 },
    chapters: [{ body: '<p>The keeper trimmed the lantern.</p>' }],
  })
  await page.goto('/#/bookshelf')
  await importBook(page, { name: 'plates.epub', bytes }, 'Plates')
  await button(page, 'Plates').click()
  // Presence is enough here, since a lowered veil need not be visible.
  await page.locator('.reader-veil[data-lowered]').waitFor({ state: 'attached' })
  await dragOver(page, 'keeper', 'keeper trimmed')
  // The text of the whole toolbar is compared, so a highlight button beside the translation would
  // fail this.
  await expect(page.getByRole('toolbar', { name: '选中文字' })).toHaveText('翻译')
})

test('a highlight is made, outlasts the page, changes its colour and goes', async ({ page }) => {
  const highlights = () => readRecords<EpubHighlight>(page, 'epubHighlights')
  await startReading(page, 'txt', PAGES)
  // Both closing and turning keys must let a selection go. The drag is repeated because the first
  // key has already cleared it.
  for (const key of ['Escape', 'ArrowLeft']) {
    await dragOver(page, 'P1x02', 'keeper')
    await button(page, '划线').waitFor()
    await page.keyboard.press(key)
    await expect(button(page, '划线')).toBeHidden()
  }
  // Each drag selects anew, whatever is selected already.
  for (const label of ['P1x03', 'P1x04', 'P1x02']) {
    await dragOver(page, label, 'melancholy')
    await button(page, '划线').waitFor()
  }
  await button(page, '划线颜色 green').click()
  await button(page, '划线').click()
  await expect.poll(highlights).toMatchObject([{ text: 'melancholy', color: 'green' }])

  // Picking a colour does not yet make a highlight. If it did, the match with a single record
  // further down would find two.
  await dragOver(page, 'P1x03', 'keeper')
  await button(page, '划线颜色 blue').click()
  await page.keyboard.press('Escape')
  await expect(button(page, '划线')).toBeHidden()
  await dragOver(page, 'P1x03', 'keeper')
  await button(page, '划线').waitFor()
  await page.mouse.move(200, 780)
  // While a selection stands, a click on another word just lets it go and does not look that word
  // up.
  await clickWord(page, 'P1x03', 'wind')
  await expect(button(page, '划线')).toBeHidden()
  await expect(lookupPanel(page)).toBeHidden()

  await page.reload()
  await bookIsShown(page)
  // The highlight is drawn as a shape over the text, so its presence in the reader's frame shows
  // that it has come back from storage.
  await expect(
    page.frameLocator('.reader-engine iframe').locator('svg rect, svg path').first(),
  ).toBeAttached()
  await clickWord(page, 'P1x02', 'melancholy')
  // For a highlight that already exists the colour is changed at once, without pressing the
  // highlight button again.
  await button(page, '划线颜色 rose').click()
  await expect.poll(highlights).toMatchObject([{ color: 'rose' }])
  await button(page, '删除').click()
  await expect.poll(highlights).toEqual([])
})

test('in a picture book, which shows no highlights, none is offered', async ({ page }) => {
  const chapters = [{ title: 'One', body: '<p>A lantern for the night.</p>' }]
  // The pages are as large as the screen, which makes this a book of fixed pages.
  const bytes = buildEpub({ title: 'Pictures', page: page.viewportSize()!, chapters })
  await page.goto('/#/bookshelf')
  await importBook(page, { name: 'pictures.epub', bytes }, 'Pictures')
  await page.goto('/#/epub/1')
  await page.locator('.reader-veil[data-lowered]').waitFor({ state: 'attached' })
  await dragOver(page, 'lantern', 'lantern')
  // The toolbar has to be there first, or the missing highlight button would prove nothing.
  await expect(button(page, '查词')).toBeVisible()
  await expect(button(page, '划线')).toBeHidden()
})

test('words that have just been let go are not highlighted', async ({ page }) => {
  await startReading(page, 'txt', PAGES)
  await dragOver(page, 'P1x02', 'keeper')
  // Remembers where the button stands for the first selection. The click below goes to this spot
  // after another drag has replaced that selection.
  const bar = (await button(page, '划线').boundingBox())!
  const { left, right, y } = await wordBox(page, 'P1x04', 'melancholy')
  const browser = await page.context().newCDPSession(page)
  // Goes straight to the browser, so that several mouse events can be sent off without waiting for
  // the page to deal with each.
  const mouse = (type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', x: number, y: number) =>
    browser.send('Input.dispatchMouseEvent', { type, x, y, button: 'left', clickCount: 1 })
  await page.mouse.move(left + 1, y)
  // A busy page gets the click ahead of what the drag has set off.
  await Promise.all([
    page.evaluate(() => {
      // Keeps the page busy for half a second, during which the drag and the click after it pile
      // up.
      for (const end = performance.now() + 500; performance.now() < end; );
    }),
    mouse('mousePressed', left + 1, y),
    mouse('mouseMoved', right - 1, y),
    mouse('mouseReleased', right - 1, y),
    mouse('mousePressed', bar.x + 9, bar.y + 9),
    mouse('mouseReleased', bar.x + 9, bar.y + 9),
  ])
  // Now a selection is highlighted in the ordinary way. The single record expected below shows
  // that the early click did not store the keeper.
  await dragOver(page, 'P1x04', 'melancholy')
  await button(page, '划线').click()
  await expect
    .poll(() => readRecords<EpubHighlight>(page, 'epubHighlights'))
    .toMatchObject([{ text: 'melancholy' }])
})

test('the contents lead to a chapter, and a bookmark leads back', async ({ page }) => {
  await startReading(page, 'epub', PAGES)
  await turnPage(page)
  const marked = await firstLabel(page)
  await showControls(page)
  await button(page, '加书签').click()
  // The button has changed its name, so the bookmark belongs to this page. In chapter 3 it offers
  // to add one again.
  await expect(button(page, '取消本页书签')).toBeVisible()
  await button(page, '目录').click()
  await page.getByRole('dialog').getByText('Chapter 3').click()
  await expect.poll(() => firstLabel(page)).toBe('P3x01')
  await expect(button(page, '加书签')).toBeVisible()

  // The panel closes after the jump. Opening it again before it has gone could catch the old one.
  await expect(page.getByRole('dialog')).toBeHidden()
  await button(page, '目录').click()
  await page.getByRole('dialog').getByText('书签', { exact: true }).click()
  await page.locator('.toc-bookmark').getByRole('button').first().click()
  await expect.poll(() => firstLabel(page)).toBe(marked)
})

test('type, theme and page mode change around the same sentence', async ({ page }) => {
  await startReading(page, 'epub', PAGES)
  for (let turn = 0; turn < 3; turn++) await turnPage(page)
  const place = await firstLabel(page)
  // The sentence need only be somewhere in view: another type size or mode moves the page breaks,
  // so it may no longer come first.
  const staysInView = () => expect.poll(() => visibleLabels(page)).toContain(place)
  await showControls(page)
  await button(page, '主题').click()
  await button(page, '主题：深色').click()
  await expect(page.locator('.reader-root')).toHaveCSS('background-color', 'rgb(26, 26, 26)')
  await staysInView()
  await button(page, '字号与排版').click()
  await button(page, '减小字号').click()
  await staysInView()
  for (const mode of ['滚动', '经典']) {
    await page.getByRole('dialog').getByText(mode, { exact: true }).click()
    await expect(page.locator('.reader-page')).toHaveAttribute(
      'data-layout',
      mode === '滚动' ? 'scrolled' : 'classic',
    )
    await staysInView()
  }
  await page.reload()
  await bookIsShown(page)
  // This button belongs to the classic mode, the last one chosen, so the choice has outlasted the
  // reload along with the place.
  await expect(button(page, '下一页')).toBeVisible()
  await staysInView()
})

test('colours and glosses come and go with their switches', async ({ page }) => {
  // The colour classes may stay on the words after switching off, so a word counts only while the
  // root lists tier 1 among those that are on.
  const coloured = () => countInChapters(page, ':root[data-tier-on~="1"] .tcl-1')
  const glossed = () => countInChapters(page, ':root[data-wordwise~="1"] [data-g]')
  await startReading(page, 'epub', { ...PAGES, epub_wordwise_density: 'more' })
  await expect.poll(coloured).toBeGreaterThan(0)
  // Colours are on from the start but glosses are not, although a density for them is set.
  expect(await glossed()).toBe(0)
  await showControls(page)
  await button(page, '字号与排版').click()
  await page.getByRole('tab', { name: '标注与查词' }).click()
  await page.getByLabel('开启逐词中文释义').click()
  await expect.poll(glossed).toBeGreaterThan(0)
  // Switching the colours off takes the glosses away too. Switching them on brings both back
  // without touching the gloss switch, so that choice is kept.
  await page.getByLabel('关闭词汇分级标注').click()
  await expect.poll(coloured).toBe(0)
  await expect.poll(glossed).toBe(0)
  await page.getByLabel('开启词汇分级标注').click()
  await expect.poll(coloured).toBeGreaterThan(0)
  await expect.poll(glossed).toBeGreaterThan(0)
})

test('on a phone the back button closes one thing after another, and the bars come back', async ({
  page,
}) => {
  const calls = () => page.evaluate(() => window.phone.calls)
  await becomePhone(page, { 'Preferences.get': { value: null } })
  await startReading(page, 'epub', { ...PAGES, reader_fullscreen: 'true', epub_brightness: '40' })
  // Calls to the device are recorded as plugin, method and arguments in one string, which is
  // compared whole.
  await expect.poll(calls).toContain('Fullscreen.setReaderBars {"statusBarHidden":true}')
  await expect.poll(calls).toContain('Brightness.setBrightness {"brightness":40}')

  await clickWord(page, 'P1x01', 'keeper')
  await expect(lookupPanel(page)).toBeVisible()
  // Each press of the back button undoes one thing: the lookup panel, then the theme panel, then
  // the bars, and the fourth leaves the book.
  await pressBack(page)
  await expect(lookupPanel(page)).toBeHidden()
  await showControls(page)
  await button(page, '主题').click()
  await pressBack(page)
  await expect(page.getByRole('dialog')).toBeHidden()
  await pressBack(page)
  // The button for showing the controls is there only when the bars are away, so this tells that
  // they have closed while the book is still open.
  await expect(button(page, '显示控制')).toBeVisible()
  await pressBack(page)
  await expect(page).toHaveURL(/#\/bookshelf/)
  // The reader changed the phone's own bars and brightness, so leaving the book has to give both
  // back.
  await expect.poll(calls).toContain('Fullscreen.setImmersive {"hidden":false}')
  await expect.poll(calls).toContain('Brightness.resetBrightness')
})

test('a book that is not there offers the way back', async ({ page }) => {
  await page.goto('/#/epub/99')
  // No book was imported, so the address leads nowhere, and the page must say so and still offer a
  // way to the shelf.
  await expect(page.getByText('Book not found')).toBeVisible()
  await button(page, '返回').click()
  await expect(page).toHaveURL(/#\/bookshelf/)
})
