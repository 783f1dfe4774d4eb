/*
 * Drives the trash: restoring, purging one book or all, the retention period, and taking back a
 * dropped file. The tests differ mainly in what ties a chosen file to its trashed book, namely
 * title and author, file name and size, or the contents. Books usually get there by import and
 * trashBook, but those that must look old are written straight into the database. Each test begins
 * on the shelf, where the first hook leaves it.
 */
import { expect, type Page, test } from '@playwright/test'
import { DAY_MS } from '../../src/utils/time/days'
import { buildEpub } from '../fixtures/epub'
import { putRecords, readRecords } from '../fixtures/storedRecords'
import { chooseFile, importBook, shelfTile, trashBook } from './steps/bookshelf'

/**
 * The chapter is the same for each book, so two files made here differ by title and author, and by
 * the file name built from them.
 */
const epub = (title: string, author = 'Jane Austen') => ({
  name: `${title} by ${author}.epub`,
  bytes: buildEpub({ title, author, chapters: [{ body: '<p>A quiet day.</p>' }] }),
})
const entry = (page: Page, title: string) => page.getByRole('listitem').filter({ hasText: title })
/**
 * Limited to the dialog because the button that opened it can have the same name, as 彻底删除 does.
 */
const confirm = (page: Page, name: string) =>
  page.getByRole('dialog').getByRole('button', { name, exact: true }).click()

test.beforeEach(({ page }) => page.goto('/#/bookshelf').then(() => {}))

test('restoring keeps notes and progress, purging drops them', async ({ page }) => {
  const titles = ['Emma', 'Persuasion', 'Sanditon']
  for (const title of titles) await importBook(page, epub(title), title)
  // Imports into a new database are numbered from 1 in their order, so these ids belong to the
  // titles above.
  const ids = [1, 2, 3]
  await putRecords(page, {
    epubProgress: ids.map((bookId) => ({ bookId, percentage: 0.5, updatedAt: 1 })),
    epubHighlights: ids.map((bookId) => ({ bookId, createdAt: 1 })),
  })
  for (const title of titles) await trashBook(page, title)

  await page.goto('/#/settings/trash')
  await expect(page.getByText('共 3 本 · 占用 0.0 MB · 超过 30 天自动彻底删除')).toBeVisible()
  await entry(page, 'Emma').getByRole('button', { name: '恢复' }).click()
  await expect(page.getByText('《Emma》已恢复到书架')).toBeVisible()
  await entry(page, 'Persuasion').getByRole('button', { name: '彻底删除' }).click()
  await confirm(page, '彻底删除')
  await expect(page.getByText('已彻底删除《Persuasion》')).toBeVisible()
  // Emma is restored and Persuasion purged, so one book, Sanditon, is left to be emptied out.
  await page.getByRole('button', { name: '清空回收站' }).click()
  await confirm(page, '清空')
  await expect(page.getByText('已清空回收站（1 本）')).toBeVisible()

  // Matching an array also compares its length, so these checks prove that the records of the two
  // purged books are gone, not just that Emma's are kept.
  expect(await readRecords(page, 'books')).toMatchObject([{ title: 'Emma' }])
  expect(await readRecords(page, 'epubProgress')).toMatchObject([{ bookId: 1 }])
  expect(await readRecords(page, 'epubHighlights')).toMatchObject([{ bookId: 1 }])
  await page.goto('/#/bookshelf')
  await expect(shelfTile(page, 'Emma')).toBeVisible()
})

test('a dropped file is taken back only from the same book', async ({ page }) => {
  await importBook(page, epub('Emma'), 'Emma')
  await trashBook(page, 'Emma', { dropFile: true })
  await page.goto('/#/settings/trash')
  await expect(entry(page, 'Emma')).toContainText('无源文件 · 恢复需选回该 EPUB · 剩 30 天')
  await chooseFile(page, '恢复', epub('Emma', 'Somebody Else'))
  await expect(page.getByText('选中的文件与这本书不匹配，已取消')).toBeVisible()
  // Title and author differ from the stored ones in upper and lower case alone, which must not
  // count as another book.
  await chooseFile(page, '恢复', epub('EMMA', 'jane austen'))
  await expect(page.getByText('《Emma》已恢复到书架')).toBeVisible()
})

test('a shorter retention purges at the next visit; a renamed book is known by its file', async ({
  page,
}) => {
  await page.goto('/#/settings/trash')
  await expect(page.getByText('回收站是空的')).toBeVisible()
  const file = epub('Title in the file')
  // The title in the file matches neither record and the author is empty, which leaves file name
  // and size to recognise the book by.
  const book = { author: '', filename: file.name, size: file.bytes.length, fileDropped: true }
  const daysAgo = (days: number) => Date.now() - days * DAY_MS
  await page.getByRole('button', { name: '保留期，当前 30 天' }).click()
  await confirm(page, '7 天')
  await confirm(page, '完成')
  // With 7 days of retention, the book deleted 8 days ago has to go and the one from 6 days ago
  // stays. Under the former 30 days both would stay, so the result depends on the new setting.
  await putRecords(page, {
    books: [
      { ...book, id: 1, title: 'Old', deletedAt: daysAgo(8) },
      { ...book, id: 2, title: 'From the catalog', deletedAt: daysAgo(6) },
    ],
  })
  // The records were written past the running app, and the purge takes place on a new visit.
  await page.reload()
  await expect(page.getByText('共 1 本 · 占用 0.0 MB · 超过 7 天自动彻底删除')).toBeVisible()
  await chooseFile(page, '恢复', file)
  await expect(page.getByText('《From the catalog》已恢复到书架')).toBeVisible()
})

// Both files have the same title and author, so these cannot decide. The other file differs in
// name and contents and is refused, while the book's own bytes are accepted under a new name.
test('an untitled book does not take another untitled file for its own', async ({ page }) => {
  const own = epub('Unknown Title')
  const chapters = [{ body: '<p>Another story altogether, and a longer one.</p>' }]
  const other = buildEpub({ title: 'Unknown Title', author: 'Jane Austen', chapters })
  await importBook(page, own, 'Unknown Title')
  await trashBook(page, 'Unknown Title', { dropFile: true })
  await page.goto('/#/settings/trash')
  await chooseFile(page, '恢复', { name: 'other.epub', bytes: other })
  await expect(page.getByText('选中的文件与这本书不匹配，已取消')).toBeVisible()
  await chooseFile(page, '恢复', { ...own, name: 'renamed.epub' })
  await expect(page.getByText('《Unknown Title》已恢复到书架')).toBeVisible()
})
