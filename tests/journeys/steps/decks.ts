/*
 * Imports a card pack and works the menu of a deck in the list.
 */
import type { Page } from '@playwright/test'
import { chooseFile } from './bookshelf'
import { button } from './locators'

export async function importPack(page: Page, bytes: Uint8Array) {
  await button(page, '导入卡包').click()
  await chooseFile(page, '选择 .apkg 文件导入', { name: 'animals.apkg', bytes })
  await button(page, '导入').first().click()
}

export async function chooseInDeckMenu(page: Page, deckName: string, item: string) {
  // The menu button has the same label in different rows, so the row is picked by the deck's name
  // first.
  await page.getByRole('listitem').filter({ hasText: deckName }).getByLabel('更多操作').click()
  await page.getByRole('menuitem', { name: item }).click()
}
