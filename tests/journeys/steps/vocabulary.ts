import { expect, type Page } from '@playwright/test'
import { button } from './locators'

/** Knows the first words, which are the most frequent ones; returns the total of the result. */
export async function answerAll(page: Page, knownItems: number): Promise<number> {
  for (let item = 0; item < 40; item++)
    await answerWord(page, item < knownItems ? '认识' : '不认识')
  return Number((await page.locator('.vtest-total').innerText()).replace(/\D/g, ''))
}

/** Reads the word for a moment, since an answer that comes at once doesn't count. */
export async function answerWord(page: Page, answer: string): Promise<void> {
  await expect(button(page, answer)).toBeEnabled()
  await page.waitForTimeout(300)
  await button(page, answer).click()
}
