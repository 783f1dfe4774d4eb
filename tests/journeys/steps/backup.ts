/*
 * Saves a backup through the app's own buttons and restores one from bytes, so that a journey can
 * carry data from one state of the app to another.
 */
import { readFile } from 'node:fs/promises'
import { expect, type Page } from '@playwright/test'
import { chooseFile } from './bookshelf'
import { button } from './locators'

/** Starts on the page of data and backups. */
export async function exportBackup(page: Page): Promise<Uint8Array> {
  // The wait starts before the click, or a quick download could be missed.
  const download = page.waitForEvent('download')
  await button(page, '导出').click()
  await page.getByText(/^备份已完成（.+B）$/).waitFor()
  expect((await download).suggestedFilename()).toMatch(/^Vantrel-备份-\d{8}-\d{6}\.nuvik$/)
  return readFile(await (await download).path())
}

export const pickBackup = (page: Page, bytes: Uint8Array) =>
  chooseFile(page, '导入', { name: 'all.nuvik', bytes })

export async function confirmRestore(page: Page): Promise<void> {
  await button(page, '确认导入').click()
  await button(page, '完成').click()
}
