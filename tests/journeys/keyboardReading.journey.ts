import { expect, test } from '@playwright/test'
import { findChromium } from '../../scripts/chromium.mjs'
import type { StagedWord } from '../../src/db/records'
import { afterPaint } from '../fixtures/afterPaint'
import { readRecords } from '../fixtures/storedRecords'
import { button } from './steps/locators'
import { lookupPanel } from './steps/lookup'
import {
  pressTurnKey,
  showControls,
  startReading,
  textHasKeys,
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
    await pressTurnKey(page, 'Space')
    await pressTurnKey(page, 'PageDown')
    const shown = await visibleText(page)
    await page.keyboard.press('Tab')
    await expect(button(page, '显示控制')).toBeFocused()
    await page.keyboard.press('Shift+Tab')
    for (const key of ['ArrowDown', 'Home', 'Control+ArrowRight', 'Control+Shift+ArrowRight']) {
      await page.keyboard.press(key)
    }
    await button(page, '查词').waitFor()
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
    await button(page, '查词').waitFor()
    await pressTurnKey(page, 'Space')
    expect(await visibleText(page)).not.toBe(shown)
  })
}

test('Space turns the page after a click on a button, and does not press it again', async ({
  page,
}) => {
  await startReading(page, 'epub', { epub_reading_mode: 'paginated' })
  await showControls(page)
  await button(page, '加书签').click()
  await button(page, '取消本页书签').waitFor()
  await pressTurnKey(page, 'Space')
  expect(await readRecords(page, 'epubBookmarks')).toHaveLength(1)

  await button(page, '目录').click()
  await page.getByRole('button', { name: /^Chapter 2/ }).click()
  await expect.poll(() => visibleLabels(page)).toContain('P2x01')
  await pressTurnKey(page, 'Space')
  await pressTurnKey(page, 'PageDown')
  await expect(page.getByRole('dialog', { name: '目录' })).toBeHidden()
})
