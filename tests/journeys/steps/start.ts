import type { Page } from '@playwright/test'
import { putRecords, type StoredRecords } from '../../fixtures/storedRecords'

/** Opens a page of the site on which no app runs, so that nothing else reads or writes its storage. */
export async function closeApp(page: Page): Promise<void> {
  await page.goto('/sw.js')
}

/** Starts the app at this path, with these records in its database. */
export async function openWithRecords(page: Page, path: string, tables: StoredRecords) {
  // Only the app can create the database; this screen has read from it when it shows its text.
  await page.goto('/#/deck/1')
  await page.getByText('牌组不存在').waitFor()
  await closeApp(page)
  await putRecords(page, tables)
  await page.goto(`/#${path}`)
}
