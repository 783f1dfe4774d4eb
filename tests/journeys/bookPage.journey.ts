/*
 * Drives a book's own page through the visible interface: a reading plan that moves on with the
 * reading, pages for a text without English words and for an id that does not exist, a text book
 * split again, and a trashed book restored without its file. Two tests begin with openBookPage,
 * which imports a book titled Ferry and goes on to its details. The others take their own way in,
 * because they need a book that fails the analysis or has not been through one. Stored records are
 * read just once, where the screen gives nothing to wait for.
 */
import { expect, type Page, test } from '@playwright/test'
import type { BookReadingPlan } from '../../src/db/records'
import { buildEpub } from '../fixtures/epub'
import { readRecords } from '../fixtures/storedRecords'
import { type BookFile, chooseFile, importBook, shelfTile, trashBook } from './steps/bookshelf'
import { button } from './steps/locators'
import { bookIsShown, leaveBook, pressTurnKey } from './steps/reading'

const SENTENCE = 'The old ferry crossed the quiet river before every morning. '
/**
 * Ten words a sentence, six sentences a paragraph and ten paragraphs a chapter make 600 words a
 * chapter and 1,800 in all.
 */
const EPUB = {
  name: 'ferry.epub',
  bytes: buildEpub({
    title: 'Ferry',
    chapters: [1, 2, 3].map((n) => ({
      title: `Chapter ${n}`,
      body: `<p>${SENTENCE.repeat(6)}</p>`.repeat(10),
    })),
  }),
}

async function openBookPage(page: Page, file: BookFile): Promise<void> {
  await page.goto('/#/bookshelf')
  await importBook(page, file, 'Ferry')
  await openDetails(page)
}

/**
 * Returns once the analysis is on screen, so callers can check at once for what should be absent.
 * It starts from the shelf, which lets a test come back and open the details a second time.
 */
async function openDetails(page: Page): Promise<void> {
  await shelfTile(page, 'Ferry').getByRole('button', { name: '详情' }).click()
  // The first analysis loads the language model; the page itself gives up after 30 seconds.
  await page.getByRole('heading', { name: '词频构成' }).waitFor()
}

test('a plan is made and follows the reading', async ({ page }) => {
  await openBookPage(page, EPUB)
  await button(page, '分段阅读').click()
  // The first value past the upper limit of 365.
  await page.getByLabel('目标天数').fill('366')
  await expect(page.getByText('请输入 1–365 的整数')).toBeVisible()
  await expect(button(page, '生成分段')).toBeDisabled()
  await button(page, '14').click()
  await button(page, '生成分段').click()
  await expect(page.getByRole('list', { name: '每日分段' }).getByRole('listitem')).toHaveCount(14)
  await button(page, '关闭').click()
  await expect(button(page, '分段阅读')).toContainText('第 1 天 / 共 14 天')

  await button(page, '开始阅读').click()
  await bookIsShown(page)
  for (let turn = 0; turn < 3; turn++) await pressTurnKey(page, 'ArrowRight')
  // An even split of 1,800 words over 14 days is about 129 a day, so a position past word 300
  // belongs to day 3 or later, which is what the pattern below accepts.
  await expect
    .poll(async () => (await readRecords<BookReadingPlan>(page, 'bookReadingPlan'))[0]?.lastWord)
    .toBeGreaterThan(300)
  await leaveBook(page)
  await expect(button(page, '分段阅读')).toContainText(/第 ([3-9]|1\d) 天/)
  await expect(page.getByText('阅读进度')).toBeVisible()
})

test('a book without English words has its page, a deleted one a way back', async ({ page }) => {
  await page.goto('/#/bookshelf')
  await importBook(page, { name: '渡口.txt', bytes: '渡船每天清晨过河。\n'.repeat(50) }, '渡口')
  await shelfTile(page, '渡口').getByRole('button', { name: '详情' }).click()
  await expect(page.getByText('没有英文单词')).toBeVisible()
  await expect(button(page, '开始阅读')).toBeVisible()

  await page.goto('/#/book/999')
  await expect(page.getByRole('heading', { name: '书籍不存在' })).toBeVisible()
  await page.locator('main').getByRole('button', { name: '返回' }).click()
  await expect(page.getByRole('heading', { name: '书架' })).toBeVisible()
})

test('a text book is split anew, and the dialog remembers how', async ({ page }) => {
  await openBookPage(page, { name: 'Ferry.txt', bytes: `${SENTENCE}\n`.repeat(200) })
  await expect(button(page, '分段阅读')).toBeHidden()
  const openDialog = async () => {
    await button(page, '更多选项').click()
    await page.getByRole('menuitem', { name: '重新解析目录' }).click()
  }
  await openDialog()
  // The 200 lines carry no chapter headings, so recognition finds one chapter, while keeping the
  // text as it is gives three.
  await expect(page.getByText('识别结果：共 1 章')).toBeVisible()
  await page.getByRole('button', { name: '保留原样' }).click()
  await button(page, '保存并重算').click()
  await expect(page.getByText('目录已重新解析：共 3 章，打开书生效')).toBeVisible()

  await button(page, '返回').click()
  await openDetails(page)
  await openDialog()
  await expect(page.getByRole('button', { name: '保留原样', pressed: true })).toBeVisible()
})

test('a book that lost its file before any analysis is restored from its page', async ({
  page,
}) => {
  // openBookPage would wait for the analysis, and this book must lose its file before it has had
  // one.
  await page.goto('/#/bookshelf')
  await importBook(page, EPUB, 'Ferry')
  await trashBook(page, 'Ferry', { dropFile: true })
  await page.goto('/#/book/1')
  await expect(page.getByText('这本书在回收站中，恢复到书架后才能继续阅读。')).toBeVisible()
  await chooseFile(page, '恢复到书架', EPUB)
  // waitFor is not bound by the shorter timeout of expect, which matters for a first analysis.
  await button(page, '去测试词汇量').waitFor()
  await expect(button(page, '开始阅读')).toBeVisible()
})
