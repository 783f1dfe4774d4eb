import { expect, test } from '@playwright/test'
import { findChromium } from '../../scripts/chromium.mjs'
import { sleep } from '../../src/utils/async'
import { button } from './steps/locators'
import { lookUp, openParagraphs, signIn } from './steps/lookup'
import { showControls } from './steps/reading'

// The rule of iPhones: a sound may come at most some seconds after the tap that asks for it.
test.use({
  launchOptions: {
    executablePath: findChromium(),
    args: ['--autoplay-policy=user-gesture-required'],
  },
})

const ACTIVATION_MS = 5000

test('listening begins however long its first sentence takes to arrive', async ({ page }) => {
  await openParagraphs(page, ['The sea was calm.'])
  await lookUp(page, 'sea')
  await button(page, '去登录').click()
  await signIn(page)
  await page.route('**/v1/tts/sentence?*', async (route) => {
    await sleep(ACTIVATION_MS + 1000)
    await route.continue()
  })
  await page.goto('/#/epub/1')
  await showControls(page)
  await button(page, '开始朗读').click()
  // It is hidden again after the book's only sentence.
  await expect(page.locator('[data-tts-fab]')).toBeVisible()
  await expect(page.locator('[data-tts-fab]')).toBeHidden()
})
