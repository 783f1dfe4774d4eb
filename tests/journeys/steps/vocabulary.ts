import type { Page } from '@playwright/test'
import { button } from './locators'

/** Knows the first words, which are the most frequent ones; returns the total of the result. */
export async function answerAll(page: Page, knownItems: number): Promise<number> {
  for (let item = 0; item < 40; item++)
    await button(page, item < knownItems ? '认识' : '不认识').click()
  return Number((await page.locator('.vtest-total').innerText()).replace(/\D/g, ''))
}
