import { type APIRequestContext, expect, type Page } from '@playwright/test'
import { putRecords } from '../../fixtures/storedRecords'

/** On its first start the server analyses the books, which a busy machine takes its time over. */
export async function waitForCatalog(request: APIRequestContext): Promise<void> {
  await expect(await request.get('/bookstore/catalog.json', { timeout: 0 })).toBeOK()
}

/** Stores the result of a vocabulary test; the app's database must be open. */
export async function setVocabularySize(page: Page, estimateSize: number): Promise<void> {
  const value = JSON.stringify({ date: '2026-01-01', testedAt: 1, estimateSize })
  await putRecords(page, { settings: [{ key: 'vocab_test_latest', value }] })
}

/** Opens a book of the bookstore and downloads it. */
export async function downloadBook(page: Page, id: string): Promise<void> {
  await page.goto(`/#/bookstore/${id}`)
  await page.getByRole('button', { name: /^下载/ }).click()
  await expect(page.getByText(/已加入书架/)).toBeVisible()
}
