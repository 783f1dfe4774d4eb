/*
 * Turns over and rates the card on the open study page; `rate` needs its front to show.
 */
import type { Page } from '@playwright/test'

export const done = (page: Page) => page.getByText('当前牌组已无待复习卡片')

export async function flip(page: Page) {
  await page.getByText(/轻触屏幕查看/).click()
}

export async function rate(page: Page, label: '重来' | '困难' | '良好' | '简单') {
  await flip(page)
  await page.getByRole('button', { name: label }).click()
}
