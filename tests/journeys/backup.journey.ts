/*
 * Exports backups, restores them and checks the result both on the screen and in the database
 * tables. Some backups come from the app's own export, others are zipped here by hand so that a
 * test controls their exact content, their age or their damage. Records are put directly into the
 * database, which exists only after a page has opened it, so tests open a page first. The phone
 * tests replace the native plugins with fixed answers and read back the recorded calls.
 */
import { expect, type Page, test } from '@playwright/test'
import { strToU8, zipSync } from 'fflate'
import type { Book } from '../../src/db/records'
import { addDays, dateKey } from '../../src/utils/time/days'
import { everyTable, withNamesForIds } from '../fixtures/everyTable'
import { becomePhone, pressBack } from '../fixtures/phone'
import { putRecords, readRecords } from '../fixtures/storedRecords'
import { confirmRestore, exportBackup, pickBackup } from './steps/backup'
import { importBook, shelfTile, trashBook } from './steps/bookshelf'
import { button } from './steps/locators'
import {
  BOOK_TITLE,
  bookBytes,
  leaveBook,
  openFromShelf,
  startReading,
  turnPage,
  visibleLabels,
} from './steps/reading'
import { closeApp } from './steps/start'

const dialog = (page: Page) => page.getByRole('dialog')

/**
 * Each key becomes a file name in the archive and its value the JSON in that file.
 */
const zipOf = (entries: Record<string, object>) =>
  zipSync(
    Object.fromEntries(
      Object.entries(entries).map(([name, json]) => [name, strToU8(JSON.stringify(json))]),
    ),
  )

/**
 * Every backup made here gives its deck the id 1, so two of them collide in id and differ in name.
 */
const backupWithDeck = (name: string) =>
  zipOf({
    'manifest.json': { format: 'nuvik-backup' },
    'state.json': { decks: [{ id: 1, name, createdAt: 1 }] },
  })

async function openDataPage(page: Page): Promise<void> {
  await page.goto('/#/settings/data')
  // Counted from the database, which exists from then on.
  await page.getByText('/ 200.0 MB').waitFor()
}

test('everything moves to an empty profile, and the book opens at its place', async ({
  page,
  browser,
}) => {
  await startReading(page, 'epub', { epub_reading_mode: 'paginated' })
  await turnPage(page)
  await turnPage(page)
  // The label of the first visible paragraph is the book's place; the other profile has to open at
  // the same one.
  const [place] = await visibleLabels(page)
  await leaveBook(page)
  // The words that were read are stored once the dictionary is there, which may be after the export.
  await closeApp(page)
  const [book] = await readRecords<Book>(page, 'books')
  const filled = everyTable(book!.id)
  // The fixture's reading progress is left out of what is written, so that it does not replace the
  // place that the page turns have stored. The table is still compared below, as its name remains
  // in `filled`.
  const { epubProgress: _, ...records } = filled
  // On the paragraph that is on the screen: the chapter's heading is step 2, its first paragraph 4.
  const cfiRange = `epubcfi(/6/2!/4/${2 * Number(place!.slice(-2)) + 2},/1:0,/1:5)`
  // For a label that ends in 07 the step is 2 * 7 + 2 = 16; elements have even steps in a CFI. The
  // range covers the first five characters of the paragraph's first text, so the highlight lies on
  // the page that opens later.
  await putRecords(page, {
    ...records,
    epubHighlights: [{ ...records.epubHighlights[0], cfiRange }],
  })
  await openDataPage(page)
  const file = await exportBackup(page)

  // A new context shares no storage with the first, which makes it the empty profile.
  const other = await (await browser.newContext()).newPage()
  await openDataPage(other)
  await pickBackup(other, file)
  await dialog(other).getByText(BOOK_TITLE).waitFor()
  await expect(dialog(other)).toContainText('现有数据不会被清除')
  await confirmRestore(other)

  // Reads the same tables from either profile. The books are added by name in case the fixture has
  // no table for them.
  const readTables = async (from: Page) => {
    const tables: Record<string, Record<string, unknown>[]> = {}
    for (const name of [...Object.keys(filled), 'books'])
      tables[name] = await readRecords(from, name)
    return withNamesForIds(tables)
  }
  // The app keeps notes of its own in the settings, on both sides.
  const { settings: __, ...exported } = await readTables(page)
  const { settings, ...restored } = await readTables(other)
  expect(restored).toEqual(exported)
  expect(settings).toContainEqual({ key: 'active_wordbook_id', value: '灯塔' })

  await other.goto('/#/bookshelf')
  await openFromShelf(other)
  // Polled, because the reader may still be moving to its place when it first shows text.
  await expect.poll(async () => (await visibleLabels(other))[0]).toBe(place)
  await expect(
    other.frameLocator('.reader-engine iframe').locator('svg rect, svg path').first(),
  ).toBeAttached()
  // A context that the test opened itself is not closed together with the `page` fixture.
  await other.context().close()
})

test('a trashed book gets its dropped file back from the backup', async ({ page }) => {
  await page.goto('/#/bookshelf')
  await importBook(page, { name: 'book.epub', bytes: bookBytes('epub') }, BOOK_TITLE)
  await openDataPage(page)
  const file = await exportBackup(page)
  await page.goto('/#/bookshelf')
  await trashBook(page, BOOK_TITLE, { dropFile: true })

  await openDataPage(page)
  // A book in the trash still counts as one here, although its file has been dropped.
  await expect(page.getByText('1 本书', { exact: true })).toBeVisible()
  await pickBackup(page, file)
  // The backup meets a record without a file, which it can complete; this extra question comes
  // before the usual confirmation.
  await dialog(page).getByText('无源文件（用备份补齐）').waitFor()
  await button(page, '恢复并继续').click()
  await confirmRestore(page)
  await page.goto('/#/bookshelf')
  // Exactly one tile: the existing record is filled up and no second copy is added. Opening it
  // shows that the file is back.
  await expect(shelfTile(page, BOOK_TITLE)).toHaveCount(1)
  await openFromShelf(page)
})

test('statistics open in one tab follow a restore in another', async ({ page, context }) => {
  await page.goto('/#/stats')
  await page.getByText('总计 0 次复习').waitFor()
  // The figures are stored as a setting under the day's key, here yesterday's, with a JSON string
  // as the value.
  const key = `daily_${dateKey(addDays(Date.now(), -1))}`
  const settings = [{ key, value: '{"totalLearned":30,"retention":0.9,"retentionReviews":20}' }]
  const other = await context.newPage()
  await openDataPage(other)
  await pickBackup(
    other,
    zipOf({ 'manifest.json': { format: 'nuvik-backup' }, 'state.json': { settings } }),
  )
  await confirmRestore(other)
  // The first tab was never reloaded, so the 90% from a retention of 0.9 can only appear if the
  // change reaches it from the other tab.
  await expect(page.getByText('90%').first()).toBeVisible()
})

test('a cut file is refused, and a legacy backup warns before it replaces', async ({ page }) => {
  await openDataPage(page)
  await putRecords(page, { decks: [{ id: 5, name: 'Mine', createdAt: 1 }] })
  // A zip ends with its directory and a 22-byte end record, so losing the last 40 bytes leaves an
  // archive that cannot be listed.
  await pickBackup(page, backupWithDeck('Cut').slice(0, -40))
  await dialog(page).getByText('解析失败: 备份文件不完整或已损坏').waitFor()
  await button(page, '关闭').click()

  const decks = [{ id: 1, name: 'Old', createdAt: 1 }]
  // The legacy form is told by its manifest, which has `app` in place of `format`, and keeps the
  // decks in a file of their own.
  await pickBackup(page, zipOf({ 'manifest.json': { app: 'Nuvik' }, 'decks.json': decks }))
  await dialog(page).getByText('导入将替换本机现有的').waitFor()
  await expect(dialog(page)).not.toContainText('不会被清除')
  // The warning alone changes nothing; the old deck goes only after the confirmation.
  expect(await readRecords(page, 'decks')).toMatchObject([{ name: 'Mine' }])
  await confirmRestore(page)
  // Compared in full, unlike above: the deck of id 5 is gone and not merged with the new one.
  expect(await readRecords(page, 'decks')).toEqual(decks)
})

test('the listening cache is cleared after a question', async ({ page }) => {
  await openDataPage(page)
  await expect(button(page, '清空')).toBeDisabled()
  // Two files of three bytes each, of which only the sentence audio belongs to the cache. The
  // question therefore names 3 B and not 6 B, and the word's audio survives.
  const media = ['tts_sentence_a.mp3', 'word.mp3'].map((filename) => ({
    filename,
    bytes: [1, 2, 3],
  }))
  await putRecords(page, { media })
  // The records were written past the page, which had already found the cache empty.
  await page.reload()
  await button(page, '清空').click()
  await expect(dialog(page)).toContainText('（3 B）')
  await dialog(page).getByRole('button', { name: '清空' }).click()
  await expect(page.getByText('已清理 1 段听书音频')).toBeVisible()
  expect(await readRecords(page, 'media')).toMatchObject([{ filename: 'word.mp3' }])
})

test.describe('in the phone app', () => {
  // Recorded calls are strings that begin with the method's name, so the prefix selects those of
  // one method.
  const calls = (page: Page, method: string) =>
    page.evaluate((method) => window.phone.calls.filter((call) => call.startsWith(method)), method)

  // Answers are fixed for each method: whatever was deleted or exported, the folder lists a, b and
  // c until a test changes the answer. All three share the size of 1536 bytes, shown as 1.5 KB,
  // and the date, where month 11 is December.
  test.beforeEach(({ page }) =>
    becomePhone(page, {
      'App.getInfo': { id: 'app', version: '1', build: '9999' },
      'Preferences.get': { value: null },
      'Filesystem.readdir': { files: ['a', 'b', 'c'].map((name) => ({ name: `${name}.nuvik` })) },
      'Filesystem.stat': { size: 1536, mtime: new Date(2024, 11, 31, 12).getTime() },
      'Filesystem.getUri': { uri: '/kept.nuvik' },
    }),
  )

  test('kept backups are counted, replaced, shared, restored and deleted', async ({ page }) => {
    // This is the address that Filesystem.getUri answers with; restoring a kept file fetches its
    // content from there.
    await page.route('**/kept.nuvik', (route) =>
      route.fulfill({ body: Buffer.from(backupWithDeck('Kept')) }),
    )
    await page.goto('/#/settings')
    await page.getByText('本地备份 3').click()
    await button(page, '导出').click()
    // Three backups are kept already, so a further one costs the last in the list, and the dialog
    // names it beforehand.
    await expect(dialog(page)).toContainText('「c.nuvik」')
    await button(page, '继续导出').click()
    await page.getByText('备份已完成').waitFor()
    // Exactly one deletion: the export must not remove more than the file it announced.
    expect(await calls(page, 'Filesystem.deleteFile')).toEqual([
      expect.stringContaining('/c.nuvik'),
    ])

    await page.getByText('3 个文件').click()
    const card = page.getByRole('article').first()
    await expect(card).toContainText('1.5 KB · 2024-12-31')
    await card.getByRole('button', { name: '分享' }).click()
    await expect
      .poll(() => calls(page, 'Share.share'))
      .toEqual([expect.stringContaining('数据备份 — a.nuvik')])
    await card.getByRole('button', { name: '恢复' }).click()
    await confirmRestore(page)
    expect(await readRecords(page, 'decks')).toMatchObject([{ name: 'Kept' }])

    await card.getByRole('button', { name: '删除' }).click()
    // Emptied before the deletion is confirmed, since the list is read anew afterwards and the
    // fixed answer would still show three files.
    await page.evaluate(() => {
      window.phone.answers['Filesystem.readdir'] = { files: [] }
    })
    await dialog(page).getByRole('button', { name: '删除' }).click()
    await expect(page.getByText('还没有备份文件')).toBeVisible()
    // The last call, because the export has already deleted c.nuvik.
    expect((await calls(page, 'Filesystem.deleteFile')).at(-1)).toContain('/a.nuvik')
  })

  test('neither the back button nor a second file interrupts a restore', async ({ page }) => {
    await openDataPage(page)
    await pickBackup(page, backupWithDeck('First'))
    // The promise runs its function at once, so `release` is the real resolver before anything can
    // call it.
    let release = () => {}
    const held = new Promise<void>((resolve) => {
      release = resolve
    })
    // The code that restores is a module of its own, loaded on demand. Holding back its request
    // keeps the import pending for as long as the test needs to interrupt it.
    await page.route('**/restoreBackup-*.js', (route) => held.then(() => route.continue()))
    await button(page, '确认导入').click()
    await pressBack(page)
    await page.evaluate(
      (base64Data) => {
        const detail = { base64Data, fileName: 'second.nuvik' }
        window.dispatchEvent(new CustomEvent('nuvik-file-open', { detail }))
      },
      Buffer.from(backupWithDeck('Second')).toString('base64'),
    )
    // Neither the back press nor the second file has replaced the running import.
    await expect(dialog(page)).toContainText('正在导入…')
    release()

    await button(page, '完成').waitFor()
    expect(await readRecords(page, 'decks')).toMatchObject([{ name: 'First' }])
    // Now the back button works again and closes the finished import; the second file has waited
    // and asks for its own confirmation.
    await pressBack(page)
    await confirmRestore(page)
    // Both backups carry a deck of id 1, yet the second is added next to the first instead of
    // overwriting it.
    expect(await readRecords(page, 'decks')).toMatchObject([{ name: 'First' }, { name: 'Second' }])
  })
})

test('with the site gone an open tab still exports, and says what it cannot do', async ({
  page,
}) => {
  // Listened for before the page is opened, as a request that had already gone out would be
  // missed.
  const exportCode = page.waitForRequest('**/assets/backupExport-*.js', { timeout: 0 })
  await page.goto('/#/settings/data')
  // Resolves when all that the module needs has arrived too.
  await page.evaluate(`import('${(await exportCode).url()}').then(() => {})`)
  await page.context().setOffline(true)
  // The export runs on the module loaded above. Picking the file needs code that was not loaded
  // before the network went, which brings up the message.
  await pickBackup(page, await exportBackup(page))
  await expect(page.getByText('功能没有载入，请检查网络后刷新页面')).toBeVisible()
})
