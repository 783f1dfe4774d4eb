/*
 * Drives the import of card packs, from a file chosen on the decks screen or handed over by
 * another app, through to studying the cards. The packs are built here from one small content, so
 * the expected counts stay the same throughout: 3 cards in 3 decks. To reach moments that are hard
 * to hit, the tests replace browser functions inside the page, such as the storing of records or
 * the reading of files, or block tables while two tabs work. Results are checked on screen and in
 * the database.
 */
import { expect, type Page, test } from '@playwright/test'
import { strToU8, zipSync } from 'fflate'
import { loadNodeSqlite } from '../../scripts/nodeSqlite'
import { buildCardPack, type PackContent } from '../fixtures/cardPack'
import { pngImage } from '../fixtures/image'
import { becomePhone, pressBack } from '../fixtures/phone'
import { wavTone } from '../fixtures/sound'
import { blockTables, putRecords, readRecords } from '../fixtures/storedRecords'
import { chooseFile } from './steps/bookshelf'
import { importPack } from './steps/decks'
import { button } from './steps/locators'

/**
 * The listed decks give one card each: two for cat and one for owl, 3 in all. Their names spell
 * three decks, Animals with Pets and Reversed below it. The onerror attribute is there to be
 * removed on import or display, and the quotes in the image's name test how it is looked up.
 */
const ANIMALS: PackContent = {
  fields: ['Word', 'Meaning'],
  templates: [
    { front: '<h1>{{Word}}</h1>', back: '{{FrontSide}}<hr>{{cloze:Meaning}}' },
    { front: '{{Meaning}}', back: '{{Word}}' },
  ],
  notes: [
    {
      guid: 'cat',
      fields: [
        'cat[sound:cat.wav]',
        '{{c1::猫}}<img src="0" onerror="window.hacked=1" alt="照片">',
      ],
      decks: ['Animals::Pets', 'Animals::Reversed'],
    },
    { guid: 'owl', fields: ['owl', '猫头鹰'], decks: ['Animals::Pets'] },
  ],
  media: { 'a "cat".png': pngImage(40, 30), 'cat.wav': wavTone() },
}

const count = async (page: Page, table: string) => (await readRecords(page, table)).length

test.beforeAll(() => loadNodeSqlite())

/**
 * The import button shows that the screen is ready for a file.
 */
async function openImportedDecks(page: Page) {
  await page.goto('/#/decks')
  await button(page, /^导入\s*\d/).click()
  await button(page, '导入卡包').waitFor()
}

// The contents and the expectations are the same for each layout, so a difference in how a pack is
// stored must not show in the result.
for (const layout of ['new', 'middle', 'old'] as const) {
  test(`a pack of the ${layout} layout is imported, studied and imported again`, async ({
    page,
  }) => {
    await openImportedDecks(page)
    await importPack(page, await buildCardPack(ANIMALS, layout))
    await expect(page.getByText('导入完成！共 3 张卡片')).toBeVisible()

    // The second import starts from the stored package, so its record has to exist first.
    await expect.poll(() => count(page, 'packages')).toBe(1)
    await button(page, '导入卡包').click()
    await page.getByRole('listitem').getByRole('button', { name: '导入', exact: true }).click()
    await expect(page.getByText('导入完成！共 0 张卡片')).toBeVisible()
    // Importing the same notes again adds nothing: still 3 cards and 3 decks, not 6 cards.
    expect([await count(page, 'cards'), await count(page, 'decks')]).toEqual([3, 3])

    await expect(page.getByText('已学习 0 / 总词数 3')).toBeVisible()
    await putRecords(page, { settings: [{ key: 'active_wordbook_id', value: '1' }] })
    await page.goto('/#/study')
    // Going to another hash does not load the document anew, and the setting was written past the
    // running app.
    await page.reload()
    await expect(page.getByRole('heading', { name: 'cat' })).toBeVisible()
    await expect(page.locator('.vesk-play-btn').first()).not.toHaveClass(/missing/)
    await page.getByText(/轻触屏幕查看/).click()
    await expect(page.locator('.cloze')).toHaveText('猫')
    // The fixture image is 40 pixels wide, so this proves that the picture was found and decoded,
    // not merely that its element exists.
    await expect(page.getByRole('img', { name: '照片' })).toHaveJSProperty('naturalWidth', 40)
    await expect(page.locator('[onerror]')).toHaveCount(0)
    await page.getByRole('button', { name: '简单' }).click()
    await expect(page.getByRole('heading', { name: 'owl' })).toBeVisible()
  })
}

test('a handed-over pack is offered on the home, from whatever screen', async ({ page }) => {
  const base64Data = Buffer.from(await buildCardPack(ANIMALS)).toString('base64')
  const handOver = () =>
    page.evaluate(
      (detail) => window.dispatchEvent(new CustomEvent('nuvik-file-open', { detail })),
      { base64Data, fileName: 'animals.apkg' },
    )
  await becomePhone(page)
  await openImportedDecks(page)
  // As on a slow phone, the way to the home takes seconds.
  await page.evaluate(() => {
    const { pushState } = history
    history.pushState = (...entry) => {
      // Each navigation wraps the clock it finds, so the delays add up: 5 seconds after the first,
      // 10 after the second.
      const { now } = Date
      Date.now = () => now() + 5000
      pushState.apply(history, entry)
    }
  })
  await handOver()
  const dialog = page.getByRole('dialog')
  await expect(dialog).toContainText('已通过外部应用选择:animals.apkg')
  await expect(page).toHaveURL(/#\/$/)
  await pressBack(page)
  await expect(dialog).toBeHidden()
  // Back has to be used up by the dialog; on the home screen it could otherwise leave the app.
  expect(await page.evaluate(() => window.phone.calls)).not.toContain('App.exitApp')

  // The same file was just dismissed and must be offered again.
  await handOver()
  await button(page, '导入').click()
  await expect(page.getByText('导入完成！共 3 张卡片')).toBeVisible()
  await expect(dialog).toBeHidden()
})

test('what cannot be imported ends in a plain message and leaves nothing', async ({ page }) => {
  const pack = await buildCardPack(ANIMALS)
  await openImportedDecks(page)
  // A zip file keeps its directory at the end, so the first half of the bytes has none. The next
  // case is a complete zip without a card collection in it.
  await importPack(page, pack.subarray(0, pack.length / 2))
  await expect(page.getByText('导入失败: 卡包文件不完整或已损坏')).toBeVisible()
  await importPack(page, zipSync({ 'notes.txt': strToU8('no pack') }))
  await expect(page.getByText(/导入失败: 无法识别的 .apkg 文件格式/)).toBeVisible()

  await page.evaluate(() => {
    // Writes fail from here on until the document is loaded anew, so this case comes last.
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('full', 'QuotaExceededError')
    }
  })
  await importPack(page, pack)
  await expect(page.getByText('导入失败: 存储空间不足，请清理后重试')).toBeVisible()
  // An import that fails while storing must not leave a part of itself in these tables.
  for (const table of ['cards', 'decks', 'media', 'packages'])
    expect(await count(page, table)).toBe(0)
})

test('a cancel answers at once, and the pack can still be imported', async ({ page }) => {
  const pack = await buildCardPack(ANIMALS)
  await openImportedDecks(page)
  // The import waits at its first read of the file until the test lets it go on.
  const release = await page.evaluateHandle(() => {
    let resolve = () => {}
    const promise = new Promise<void>((settle) => {
      resolve = settle
    })
    const read = Blob.prototype.arrayBuffer
    // A plain function, because the original read needs the blob it was called on as its this.
    Blob.prototype.arrayBuffer = function () {
      return promise.then(() => read.call(this))
    }
    return resolve
  })
  await importPack(page, pack)
  await button(page, '取消导入').click()
  // The read is still held at this point, so the answer to the cancel cannot have waited for the
  // import to get on.
  await expect(page.getByText('已取消导入')).toBeVisible()
  // Lets the cancelled import run on while the next one starts. Once settled, the promise no
  // longer delays later reads.
  await release.evaluate((resolve) => resolve())
  await importPack(page, pack)
  await expect(page.getByText('导入完成！共 3 张卡片')).toBeVisible()
})

test('what two tabs import at once comes in once', async ({ page, context }) => {
  // Pages of one context share their database, which makes the two imports compete.
  const tabs = [page, await context.newPage()]
  const inBothTabs = async (act: (tab: Page) => Promise<unknown>) => {
    // Both look for what is there before either can store anything.
    const release = await blockTables(page, ['decks', 'bookShelf'])
    await Promise.all(tabs.map(act))
    // Nothing on screen tells when both tabs have reached the blocked tables, hence a fixed wait.
    await page.waitForTimeout(2000)
    await release()
  }
  await Promise.all(tabs.map(openImportedDecks))
  const pack = await buildCardPack(ANIMALS)
  await inBothTabs((tab) => importPack(tab, pack))
  await Promise.all(tabs.map((tab) => expect(tab.getByText(/^导入完成/)).toBeVisible()))
  expect(await count(page, 'cards')).toBe(3)

  await Promise.all(tabs.map((tab) => tab.goto('/#/bookshelf')))
  const book = { name: 'Emma.txt', bytes: 'She said nothing.' }
  await inBothTabs((tab) => chooseFile(tab, '导入书籍', book))
  // It is not settled which tab comes second, so it is enough that one of them reports the book as
  // present. The assertion fails when neither does.
  await Promise.any(tabs.map((tab) => expect(tab.getByText('已在书架中')).toBeVisible()))
  expect(await count(page, 'books')).toBe(1)
})
