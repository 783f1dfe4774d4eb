/*
 * Drives the search for book files on a phone whose native calls get prepared answers, from the
 * missing permission to a joint import and a later visit that uses the stored result. The route
 * under /storage/ supplies the contents of the files that the scan answer lists, so both have to
 * agree. A last test opens the same screen in a plain browser, where it can just say that scanning
 * is not available.
 */
import { expect, type Page, test } from '@playwright/test'
import { becomePhone, pressBack } from '../fixtures/phone'
import { importBook, shelfTile, trashBook } from './steps/bookshelf'
import { button } from './steps/locators'

const TEXT = 'A quiet day.'
/**
 * 'Books/Emma.txt' becomes the path /storage/Books/Emma.txt with the name Emma.txt, and the size
 * is the 12 characters of the text served for it.
 */
const files = ['Books/Emma.txt', 'Books/Walden.txt', 'Cache/log.txt'].map((relativePath) => ({
  relativePath,
  path: `/storage/${relativePath}`,
  name: relativePath.split('/')[1],
  size: TEXT.length,
}))
const row = (page: Page, name: string) => page.locator('label', { hasText: name })

test.use({ hasTouch: true })

test('books found on the phone are sorted out and imported together', async ({ page }) => {
  await becomePhone(page, {
    'App.getInfo': { id: 'app', version: '2.4.0', build: '9999' },
    'LocalBookScan.checkAllFilesAccess': { granted: false },
    'LocalBookScan.requestAllFilesAccess': { granted: true },
    'LocalBookScan.scanBooks': { root: '/storage', truncated: false, files },
  })
  await page.route('**/storage/**', (route) => route.fulfill({ body: TEXT }))
  await page.goto('/#/bookshelf')
  // Same name and contents as a file in the scan, so the scan has to recognise a book that lies in
  // the trash.
  await importBook(page, { name: 'Emma.txt', bytes: TEXT }, 'Emma')
  await trashBook(page, 'Emma', { dropFile: true })

  await button(page, '更多选项').click()
  await page.getByRole('menuitem', { name: '扫描本地书籍' }).click()
  await button(page, '去开启').click()
  await expect(row(page, 'Emma.txt')).toContainText('在回收站')

  // No touchend follows, so the press lasts until the offer to exclude the folder appears.
  await row(page, 'log.txt').dispatchEvent('touchstart')
  await button(page, '排除「Cache」文件夹').click()
  await expect(button(page, '已排除 1')).toBeVisible()
  await expect(row(page, 'log.txt')).toBeHidden()

  await button(page, '全选').click()
  // Selecting all leaves out the trashed Emma. This click adds it to Walden and makes 2; had it
  // been selected already, the click would leave 1.
  await row(page, 'Emma.txt').click()
  await button(page, '导入 2 本').click()
  await button(page, '恢复').click()
  await expect(page.getByText('导入完成：成功 2 本')).toBeVisible()
  await expect(button(page, '已在书架 2')).toBeVisible()
  await pressBack(page)
  await expect(shelfTile(page, 'Emma')).toBeVisible()
  await expect(shelfTile(page, 'Walden')).toBeVisible()

  // The next visit shows the stored scan and the exclusion, without another walk.
  await page.evaluate(() => {
    window.phone.answers['LocalBookScan.checkAllFilesAccess'] = { granted: true }
    // A new walk would now fail, so the counts below have to come from storage.
    window.phone.answers['LocalBookScan.scanBooks'] = { rejects: 'walked again' }
  })
  await page.goto('/#/bookshelf/scan-local')
  await button(page, '已排除 1').click()
  await button(page, '撤销').click()
  // Emma and Walden are on the shelf, which leaves log.txt as the one file not imported.
  await expect(button(page, '未导入 1')).toBeVisible()
})

test('a browser says that it cannot scan', async ({ page }) => {
  await page.goto('/#/bookshelf/scan-local')
  await expect(page.getByRole('alert')).toContainText('LocalBookScan 仅 Android 原生可用')
})
