/*
 * Opens an article from the journal list in the reader, then repeats it with the journal requests
 * cut off. What was loaded before must still open, and what was not must fail with a message.
 */
import { expect, test } from '@playwright/test'
import { readRecords } from '../fixtures/storedRecords'
import { bookIsShown, leaveBook, visibleText } from './steps/reading'

test('an article opens in the reader, and again without a connection', async ({
  page,
  context,
}) => {
  const article = page.getByRole('button', { name: /^Why the Sea Comes In Twice/ })
  // Only the journal's requests fail; the app itself can still be loaded.
  const goOffline = () => page.route(/\/v1\/journal/, (route) => route.abort())
  await goOffline()
  await page.goto('/#/journal')
  await expect(page.getByText('外刊加载失败')).toBeVisible()
  await page.unrouteAll()
  await page.getByRole('button', { name: '重试' }).click()
  await article.click()
  await bookIsShown(page)
  expect(await visibleText(page)).toContain('the Moon causes the tides')
  await leaveBook(page)

  await goOffline()
  await page.reload()
  await expect(page.getByText('离线内容 · 仅显示上次加载的文章')).toBeVisible()
  // The last article in the list has not been opened before, so its text would have to be fetched
  // now.
  await page.getByRole('main').getByRole('button', { name: /分钟$/ }).last().click()
  await expect(page.getByText('下载失败，请检查网络')).toBeVisible()
  expect(context.pages()).toHaveLength(1)
  await article.click()
  await bookIsShown(page)
  // Opening the article twice keeps one book, and it does not appear on the shelf.
  expect(await readRecords(page, 'books')).toHaveLength(1)
  expect(await readRecords(page, 'bookShelf')).toEqual([])
})
