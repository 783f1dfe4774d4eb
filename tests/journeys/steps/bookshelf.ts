import { expect, type Page } from '@playwright/test'

export interface BookFile {
  name: string
  bytes: Uint8Array | string
}

export const shelfTile = (page: Page, title: string) =>
  page.locator('.book-tile', { has: page.getByRole('button', { name: title, exact: true }) })

/** Taps a button that opens the system's file dialog, and chooses the file there. */
export async function chooseFile(page: Page, button: string, { name, bytes }: BookFile) {
  const dialog = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: button, exact: true }).click()
  await (await dialog).setFiles({ name, mimeType: '', buffer: Buffer.from(bytes) })
}

/** Imports a book on the open shelf and waits for its tile. */
export async function importBook(page: Page, file: BookFile, title: string): Promise<void> {
  await chooseFile(page, '导入书籍', file)
  await expect(shelfTile(page, title)).toBeVisible()
}

export async function trashBook(page: Page, title: string, { dropFile = false } = {}) {
  await shelfTile(page, title).getByRole('button', { name: '删除' }).click()
  await page.getByRole('checkbox', { name: '同时删除源文件' }).setChecked(dropFile)
  await page.getByRole('button', { name: '移入回收站' }).click()
  await expect(shelfTile(page, title)).toBeHidden()
}
