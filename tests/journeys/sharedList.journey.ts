/*
 * Follows two readers, each in a browser context of their own, as they recommend a book, see both
 * in the shared list and withdraw them again. The server's list is what connects them, so the
 * order of steps matters: the counts of 2 and later 1 rest on who has recommended or withdrawn by
 * then. A last test cuts off the code of the recommending sheet and expects the shelf to survive
 * it.
 */
import { expect, type Page, test } from '@playwright/test'
import { shelfTile } from './steps/bookshelf'
import { downloadBook, setVocabularySize, waitForCatalog } from './steps/bookstore'
import { button, heading } from './steps/locators'
import { signIn } from './steps/lookup'

const row = (page: Page, title: string) => page.locator('.shared-list .row', { hasText: title })

/** Downloads a book and opens its page, which analyses it. */
async function analyseBook(page: Page, id: string, title: string) {
  await downloadBook(page, id)
  await page.goto('/#/bookshelf')
  await shelfTile(page, title).getByRole('button', { name: '详情' }).click()
  await expect(page.getByRole('heading', { name: '词频构成' })).toBeVisible()
}

/**
 * The exact name matters: "推荐到众荐书目" is also the end of "已推荐到众荐书目", the entry for a book already
 * recommended, and a loose match would take one for the other.
 */
async function chooseFromMenu(page: Page, name: string) {
  await page.locator('.routed-screen').getByRole('button', { name: '更多选项' }).click()
  await page.getByRole('menuitem', { name, exact: true }).click()
}

test.beforeAll(({ request }) => waitForCatalog(request))

test("two readers recommend books and see each other's", async ({ page: first, browser }) => {
  await analyseBook(first, 'the-last-ferry', 'The Last Ferry')
  // Signed out, the reader is led to the login instead. The same entry is chosen again after
  // signing in.
  await chooseFromMenu(first, '推荐到众荐书目')
  await button(first, '去登录').click()
  await button(first, '登录').click()
  await signIn(first)
  await first.goto('/#/book/1')
  await chooseFromMenu(first, '推荐到众荐书目')
  await button(first, '确认推荐').click()
  await expect(first.getByText('已推荐到众荐书目')).toBeVisible()

  // A new context has its own storage, hence a separate session and shelf. Both readers' books can
  // therefore be number 1.
  const second = await (await browser.newContext()).newPage()
  await second.goto('/#/settings/account?mode=login&expand=1')
  await signIn(second, 1)
  await analyseBook(second, 'the-salt-road', 'The Salt Road')
  await second.goto('/#/bookshelf')
  await button(second, '推荐').click()
  await second.getByRole('checkbox', { name: /The Salt Road/ }).check()
  await button(second, '推荐 1 本').click()
  await expect(second.getByText('已推荐 1 本到众荐书目')).toBeVisible()
  await second.goto('/#/bookstore')
  await button(second, /其他读者推荐的 2 本书/).click()
  await expect(second.getByText('测一下词汇量，这些书就能按你的水平标好档位')).toBeVisible()

  // The second reader, without a vocabulary size, was asked to take the test. With 3000 set, the
  // first one sees the books graded, n+1 ahead of n+4.
  await setVocabularySize(first, 3000)
  await first.goto('/#/bookstore/shared')
  await expect(first.locator('.shared-list .row')).toHaveText([/Ferry.*n\+1/, /Salt Road.*n\+4/])
  await expect(first.getByRole('region', { name: '本周荐书榜' })).toContainText('阿树')
  // A picture that failed to load would have a natural width of 0.
  await expect(row(first, 'Salt Road').locator('img')).toHaveJSProperty('naturalWidth', 180)
  // "saltx" matches nothing. The Backspace further down leaves "salt", which brings the Salt Road
  // row back.
  await first.getByLabel('搜书名或作者').pressSequentially('saltx')
  await expect(first.getByText('没有匹配的书')).toBeVisible()
  await first.keyboard.press('Backspace')
  await row(first, 'Salt Road').click()
  await button(first, '不合适').click()
  await button(first, '已收到，我们会尽快核对').click()

  // While "salt" is still in the search, the Ferry row is filtered out.
  await button(first, '清空搜索').click()
  await row(first, 'Ferry').click()
  await expect(first.getByText('1 位读者推荐 · 你书架里有')).toBeVisible()
  await button(first, '取消我的推荐').click()
  await expect(first.getByText('已全部加载 · 共 1 本')).toBeVisible()
  await first.goto('/#/book/1')
  // Finding this entry shows that the withdrawal has reached the book's own page. It isn't
  // confirmed, so nothing is recommended anew.
  await chooseFromMenu(first, '推荐到众荐书目')

  await second.goto('/#/book/1')
  await chooseFromMenu(second, '已推荐到众荐书目')
  await button(second, '取消推荐').click()
  await expect(second.getByText('已取消你的推荐')).toBeVisible()
  await second.close()
})

test('the shelf outlives a tap on a part whose code cannot be had', async ({ page }) => {
  const code = '**/assets/RecommendBooksSheet*'
  await page.route(code, (route) => route.abort())
  await page.goto('/#/bookshelf')
  await button(page, '推荐').click()
  await expect(page.getByRole('alert')).toContainText('请检查网络')
  await expect(heading(page, '书架')).toBeVisible()
  await page.unroute(code)
  // An older browser first needs a new page.
  await expect(async () => {
    // The tap is repeated until the dialog opens. The short timeout ends a failed try early enough
    // for another one.
    await button(page, '推荐').click()
    await expect(page.getByRole('dialog')).toBeVisible({ timeout: 2000 })
  }).toPass()
})
