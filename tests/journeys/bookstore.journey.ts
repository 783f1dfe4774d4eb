/*
 * Drives the bookstore against a catalog that has to be served before the first test starts. The
 * tests follow a reader from search or a collection to a book, through its download and back to
 * the place that was left, and check what happens when requests fail, are answered with rubbish or
 * end late. The reader's vocabulary size is set directly instead of by taking the test, and the
 * levels such as n+1 follow from it. Screens pick up a new size when they are loaded or entered
 * again, so a reload or a step back comes after it.
 */
import { expect, type Page, test } from '@playwright/test'
import { readRecords } from '../fixtures/storedRecords'
import { shelfTile, trashBook } from './steps/bookshelf'
import { downloadBook, setVocabularySize, waitForCatalog } from './steps/bookstore'
import { button, heading } from './steps/locators'
import { visibleText } from './steps/reading'

const rows = (page: Page) => page.locator('.store-row')

test.beforeAll(({ request }) => waitForCatalog(request))

test('a book is found, shows how it fits after a vocabulary test, is downloaded and read', async ({
  page,
}) => {
  await page.goto('/#/bookstore')
  await button(page, /做完词汇量测试/).click()
  await expect(page).toHaveURL(/vocab-test\?returnTo=%2Fbookstore$/)
  await expect(page.getByRole('heading', { name: '词汇量测试' })).toBeVisible()
  await setVocabularySize(page, 4000)
  await page.goBack()
  await expect(page.locator('.catalog-rail .catalog-tile').first()).toContainText('n+1')
  await button(page, '查看你的可读性档位说明').click()
  await expect(page.getByRole('dialog')).toContainText('按你的词汇量 4,000 词计算')
  await page.keyboard.press('Escape')

  // Both searches have two letters swapped, whael for whale and afriad for afraid, and must still
  // find their books.
  await page.getByLabel('搜索书名或作者').fill('moby whael')
  await expect(button(page, /^Moby-Dick/)).toContainText('n+4')
  await page.getByLabel('搜索书名或作者').fill('afriad')
  await expect(page.getByText('1 本匹配')).toBeVisible()
  await button(page, /^The Lamp/).click()
  await expect(page.getByRole('heading', { name: '阅读难度' })).toBeVisible()
  await button(page, '下载').click()
  await button(page, '立即阅读').click()
  await expect.poll(() => visibleText(page)).toContain('afraid of the dark')

  // Going to the book by its address and then back must still lead to the store with the last
  // search in place.
  await page.goto('/#/bookstore/the-lamp-that-was-afraid')
  await expect(button(page, /^(开始|继续)阅读$/)).toBeVisible()
  await button(page, '返回书城').click()
  await expect(page.getByText('1 本匹配')).toBeVisible()
  await expect(page.getByText(/已加入书架/)).toBeHidden()
})

test('a collection keeps its order until another is chosen, and a book leads back to it', async ({
  page,
}) => {
  await page.goto('/#/bookstore')
  await button(page, '第一本英文书').click()
  await expect(rows(page).first()).toContainText('几乎全是最常用的词')
  await button(page, '排序').click()
  // An array demands exactly these options in this order, with the collection's own order first.
  await expect(page.locator('.option')).toHaveText(['策展顺序', '篇幅', '书名'])
  await button(page, '书名').click()
  await expect(rows(page).first()).toContainText('In Praise of Forgetting')
  await rows(page).first().click()
  await button(page, '返回书城').click()
  await expect(page.getByRole('heading', { name: '第一本英文书' })).toBeVisible()
})

test('back from a book, the store is where it was left, even after a reload', async ({ page }) => {
  const store = page.locator('.discover main')
  await page.goto('/#/bookstore')
  await expect(button(page, /做完词汇量测试/)).toBeVisible()
  await setVocabularySize(page, 4000)
  await page.reload()
  // A scroll to 150 would stop short while the page is not yet tall enough, so its sections have
  // to be there first.
  await expect(page.getByRole('region', { name: '外刊' })).toBeVisible()
  const pick = store.locator('.catalog-tile').first()
  await pick.waitFor()
  await store.evaluate((element) => element.scrollTo(0, 150))
  // A real click would first scroll the tile into view and so could change the position under
  // test.
  await pick.dispatchEvent('click')
  await expect(button(page, '返回书城')).toBeVisible()
  await page.reload()
  await button(page, '返回书城').click()
  await expect(store).toHaveJSProperty('scrollTop', 150)
})

test('without its server the store fails at first, and later works from its stored copy', async ({
  page,
}) => {
  // Covers the catalog's JSON files alone; the app itself still loads, so a reload works while the
  // store is offline.
  const goOffline = () => page.route('**/bookstore/*.json', (route) => route.abort())
  await goOffline()
  await page.goto('/#/bookstore')
  await expect(page.getByText('目录加载失败')).toBeVisible()
  await page.unrouteAll()
  await button(page, '重试').click()
  await expect(button(page, /做完词汇量测试/)).toBeVisible()
  await setVocabularySize(page, 4000)
  await page.reload()
  await expect(page.getByRole('region', { name: '为你推荐' })).toBeVisible()

  await goOffline()
  // The size changes while offline, so the levels have to be worked out again from the stored
  // catalog.
  await setVocabularySize(page, 9000)
  await page.reload()
  await expect(page.getByText(/离线目录 · /)).toBeVisible()
  await expect(page.getByRole('region', { name: '为你推荐' })).toBeVisible()
  await button(page, '戏剧').click()
  // The text has to end in a plain n, which a level such as n+1 would not, and the array allows
  // just one row.
  await expect(rows(page)).toHaveText([/Lost Property.*n$/])
  await page.unrouteAll()
  // The way back to the store is enough to reach the server again and clear the offline mark,
  // without a reload.
  await button(page, '返回发现').click()
  await expect(page.getByText(/离线目录 · /)).toBeHidden()
})

test('a trashed book comes back by a download, but not by a broken one', async ({ page }) => {
  await downloadBook(page, 'lost-property')
  await page.goto('/#/bookshelf')
  await trashBook(page, 'Lost Property')
  // One request gets a page that is no EPUB. The retry then receives the real file.
  await page.route('**/book.epub', (route) => route.fulfill({ body: '<html>' }), { times: 1 })
  await page.goto('/#/bookstore/lost-property')
  await button(page, '下载').click()
  await button(page, '恢复').click()
  await button(page, '重试').click()
  const shelf = () => readRecords<{ deletedAt: number }>(page, 'bookShelf')
  // The broken download must not have taken the book out of the trash, and the retry still waits
  // for its confirmation.
  expect((await shelf())[0]?.deletedAt).toBeGreaterThan(0)
  await button(page, '恢复').click()
  await expect(page.getByText('《Lost Property》已加入书架')).toBeVisible()
  // The id stays 1 and the array holds one entry, so the old book came back and no second one was
  // added.
  expect(await shelf()).toMatchObject([{ id: 1, deletedAt: 0 }])
})

test('a download that ends after its screen was left only shelves the book', async ({ page }) => {
  await page.route('**/book.epub', async (route) => {
    // The request is held until the shelf is shown, so the download has to end after its screen
    // was left. A change of the hash keeps the document alive, and with it the pending download.
    await page.goto('/#/bookshelf')
    await expect(heading(page, '书架')).toBeVisible()
    await route.continue()
  })
  await page.goto('/#/bookstore/lost-property')
  await button(page, '下载').click()
  await expect(shelfTile(page, 'Lost Property')).toBeVisible()
  await expect(page).toHaveURL(/bookshelf$/)
})
