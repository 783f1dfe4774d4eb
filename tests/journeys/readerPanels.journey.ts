/*
 * Works the reader's bars and panels by mouse, wheel, keyboard and finger, and checks that what is
 * meant for them does not reach the book beneath. Visible labels such as P1x01 tell whether a page
 * has turned. Panels lie above the bars, and closing goes from the top down: first the panel, then
 * the bars, and then input reaches the book again. The last test sends raw touch events, because
 * the speed of a pull matters there.
 */
import { expect, type Page, test } from '@playwright/test'
import { button } from './steps/locators'
import {
  finishTurn,
  showControls,
  startReading,
  turnPage,
  visibleLabels,
  visibleText,
} from './steps/reading'

const sheet = (page: Page) => page.locator('.reader-sheet')

test('the slider dims the page and keeps its arrow keys; the book hears its own', async ({
  page,
}) => {
  // Looking up by tap is off, so that the clicks on the page below work the bars and do not open a
  // word.
  await startReading(page, 'epub', { epub_reading_mode: 'paginated', epub_tap_lookup: 'false' })
  const firstPage = await visibleLabels(page)
  await showControls(page)
  await button(page, '主题').click()
  const slider = page.getByRole('slider', { name: '亮度' })
  // The click lands in the middle, at 50, and one ArrowRight makes it 51. The dimmer covers the
  // rest: 1 - 0.51 = 0.49.
  await slider.click()
  await page.keyboard.press('ArrowRight')
  await expect(slider).toHaveAttribute('aria-valuenow', '51')
  await expect(page.locator('.reader-dimmer')).toHaveCSS('opacity', '0.49')
  // Neither the panel itself nor the bar lets Space turn the page beneath.
  for (const place of ['.reader-sheet-handle', '.chrome-bottom']) {
    // A spot right in the corner hits the element itself and none of the controls inside it.
    await page.locator(place).click({ position: { x: 2, y: 2 } })
    await page.keyboard.press('Space')
  }

  // The first tap beside the panel closes only the panel, the second the bars.
  await page.mouse.click(195, 200)
  await expect(sheet(page)).toBeHidden()
  await expect(button(page, '主题')).toBeVisible()
  await page.mouse.click(195, 200)
  await expect(button(page, '主题')).toBeHidden()
  // The same labels as at the start prove that neither the arrow key, nor Space, nor the taps have
  // turned the page.
  expect(await visibleLabels(page)).toEqual(firstPage)

  // With the bars gone a click goes to the book and gives it the focus, so that it hears the keys
  // again.
  await page.mouse.click(195, 300)
  await expect(page.locator('.reader-engine iframe')).toBeFocused()
  await turnPage(page)
})

test('Escape and the wheel put the bars away, and the wheel turns pages', async ({ page }) => {
  await startReading(page, 'epub', { epub_reading_mode: 'paginated' })
  await showControls(page)
  // The bars come back under the panel in which the classic mode is left.
  await button(page, '字号与排版').click()
  await button(page, '经典').click()
  await expect(button(page, '字号与排版')).toBeHidden()
  await button(page, '滑动').click()
  await expect(button(page, '字号与排版')).toBeVisible()
  // Each Escape takes away one layer. The bars must still stand after the first.
  await page.keyboard.press('Escape')
  await expect(sheet(page)).toBeHidden()
  await expect(button(page, '主题')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(button(page, '主题')).toBeHidden()

  await showControls(page)
  await page.mouse.move(195, 300)
  // While the bars are up the wheel puts them away. The next movement of it turns the page.
  await page.mouse.wheel(0, 100)
  await expect(button(page, '主题')).toBeHidden()

  // The browser sends a wheel's turns to one target until the mouse has moved on.
  await page.mouse.move(195, 400)
  await page.mouse.wheel(0, 100)
  // The pattern needs some text as well as the absence of P1x01, so a page that is empty during
  // the turn does not pass.
  await expect.poll(() => visibleText(page)).toMatch(/^(?!.*P1x01).+/s)
})

test('the keyboard never loses its focus among the bars and panels', async ({ page }) => {
  await startReading(page, 'epub')
  // Only after a key does the browser take a focus for the keyboard's.
  await page.keyboard.press('Tab')
  // Opening the bars by key moves the focus to their contents button, which the next Enter then
  // presses.
  await button(page, '显示控制').press('Enter')
  const contents = page.locator('.chrome-bottom').getByRole('button', { name: '目录' })
  await expect(contents).toBeFocused()
  await page.keyboard.press('Enter')
  const bookmarks = sheet(page).getByRole('button', { name: '书签' })
  await bookmarks.press('Enter')
  // The empty list has nothing for Tab, which goes on to the bars but not to the book beneath.
  const back = button(page, '返回')
  // Goes on until the focus reaches the back button and checks after each Tab that the book has
  // not got it. If it never arrived, the timeout of the test would end the loop.
  while (!(await back.evaluate((key) => key === document.activeElement))) {
    await page.keyboard.press('Tab')
    await expect(page.locator('.reader-engine iframe')).not.toBeFocused()
  }
  await bookmarks.focus()
  // Closing the panel returns the focus to the button that opened it, although it was last on a
  // button inside.
  await page.keyboard.press('Escape')
  await expect(contents).toBeFocused()
})

test('glosses hold the line spacing wide and give it back', async ({ page }) => {
  await startReading(page, 'epub', { epub_spacing: '1.5' })
  const chosenSpacing = page
    .getByRole('group', { name: '行距' })
    .getByRole('button', { pressed: true })
  // The switch and the spacing buttons are on different tabs, so each use goes over to the switch
  // and comes back to where chosenSpacing can be read.
  const switchGlosses = async () => {
    await page.getByRole('tab', { name: '标注与查词' }).click()
    await page.getByRole('switch', { name: /逐词中文释义/ }).click()
    await page.getByRole('tab', { name: '排版' }).click()
  }
  await showControls(page)
  await button(page, '字号与排版').click()
  await expect(chosenSpacing).toHaveText('紧凑')
  await switchGlosses()
  // The wide spacing holds only while the glosses are on. The user's own choice has to outlive it,
  // as the last check shows.
  await expect(chosenSpacing).toHaveText('宽松')
  await expect(button(page, '标准（逐词释义开启期间不可选）')).toBeDisabled()
  await expect(page.getByText('逐词释义需要较宽行距')).toBeVisible()
  await switchGlosses()
  await expect(chosenSpacing).toHaveText('紧凑')
})

test('the classic keys take over from the bars with the panel still open', async ({ page }) => {
  await startReading(page, 'epub')
  await showControls(page)
  await button(page, '字号与排版').click()
  await button(page, '经典').click()
  await expect(button(page, '字体')).toHaveAttribute('aria-pressed', 'true')
  await expect(button(page, '字号与排版')).toBeHidden()
  // The bars are gone but the panel is still there, and the contents are now opened from the
  // classic keys.
  await button(page, '目录').click()
  await page.getByRole('button', { name: /^Chapter 2/ }).click()
  await expect.poll(() => visibleLabels(page)).toContain('P2x01')
  await button(page, '返回翻页').click()
  const turnBack = () => finishTurn(page, () => button(page, '上一页').click())
  await turnBack()
  // There is text and P2x01 is not in it, so the turn has led back across the start of chapter 2.
  expect(await visibleText(page)).toMatch(/^(?!.*P2x01).+/s)
  // The chapter's last page may hold only the end of its last paragraph, without the label.
  if ((await visibleLabels(page)).length === 0) await turnBack()
  // P1x40 belongs to the end of chapter 1: turning back must land on its last pages, not on its
  // first.
  expect(await visibleLabels(page)).toContain('P1x40')

  // The keys leave the focus in the book, yet Escape closes their panel.
  await page.locator('.reader-engine iframe').focus()
  await button(page, '打开控制面板').click()
  await button(page, '主题').click()
  await expect(sheet(page)).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(sheet(page)).toBeHidden()
  await button(page, '退出阅读').click()
  await expect(page).toHaveURL(/#\/bookshelf$/)
})

test.describe('with a finger', () => {
  test.use({ hasTouch: true })

  test('a slow short pull lets the sheet spring back, a long one closes it', async ({ page }) => {
    await startReading(page, 'epub')
    await showControls(page)
    await button(page, '目录').tap()
    // Touch events sent through the browser's debugging protocol can carry their own times, which
    // decide how fast a pull appears.
    const finger = await page.context().newCDPSession(page)
    const pull = async (distance: number) => {
      // Waits for the sheet to come to rest, after opening or springing back, because a position
      // measured during the movement would be wrong.
      await expect(sheet(page)).toHaveCSS('transform', 'none')
      const { y } = (await sheet(page).boundingBox())!
      const start = Date.now() / 1000
      // The finger goes down 8 pixels below the top edge of the sheet. A pull of 100 takes it to
      // 108 within one second by the stamped times, however quickly the events are sent.
      for (const [type, down, seconds] of [
        ['touchStart', 8, 0],
        ['touchMove', 8 + distance, 1],
        ['touchEnd', 0, 2],
      ] as const) {
        // A touch that ends has no points left, so the 0 in its row goes unused.
        const touchPoints = type === 'touchEnd' ? [] : [{ x: 195, y: y + down }]
        await finger.send('Input.dispatchTouchEvent', {
          type,
          touchPoints,
          timestamp: start + seconds,
        })
      }
    }
    await pull(100)
    // This pull begins by waiting for a sheet at rest, which is also the proof that the short one
    // let it spring back.
    await pull(200)
    await expect(sheet(page)).toBeHidden()
  })
})
