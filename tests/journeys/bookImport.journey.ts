/*
 * Imports books through the file chooser of a real browser and checks the shelf, the opened text
 * and the stored records. The files are built in memory from one short text, so that the same
 * assertions serve several formats and encodings. Each test starts on the bookshelf page, which
 * has also opened the app before records are read or written. Refused imports are judged by two
 * things, their message and the unchanged tables.
 */
import { expect, type Page, test } from '@playwright/test'
import { buildEpub } from '../fixtures/epub'
import { pngImage } from '../fixtures/image'
import { buildMobi } from '../fixtures/mobi'
import { becomePhone } from '../fixtures/phone'
import { putRecords, readRecords } from '../fixtures/storedRecords'
import { chooseFile, importBook, shelfTile, trashBook } from './steps/bookshelf'

/**
 * The curly quotes and the é are encoded differently in the text files below, so a wrongly guessed
 * encoding breaks the comparison.
 */
const TEXT = 'She said “café” twice.'
const SOURCE = {
  title: 'Emma',
  author: 'Jane Austen',
  chapters: [{ title: 'One', body: `<p>${TEXT}</p>` }],
  files: { 'cover.png': pngImage(30, 40) },
  cover: 'cover.png',
}
const KINDLE = {
  title: 'Emma',
  chapters: [`<p>${TEXT}</p>`],
  resources: [pngImage(30, 40)],
  cover: 1,
}
/**
 * The capital extension checks that the file type is recognised regardless of case.
 */
const EPUB = { name: 'book.EPUB', bytes: buildEpub(SOURCE) }
/**
 * Begins with a byte order mark. A function, because swap16 changes its buffer in place: a shared
 * one would turn the little-endian case into big-endian too.
 */
const utf16 = () => Buffer.from(`\ufeff${TEXT}`, 'utf16le')

/**
 * Declares a chapter as encrypted with AES, which marks the book as protected even though the
 * chapter itself is built as usual.
 */
const LOCK = `<encryption xmlns="urn:oasis:names:tc:opendocument:xmlns:container">
<EncryptedData xmlns="http://www.w3.org/2001/04/xmlenc#">
<EncryptionMethod Algorithm="http://www.w3.org/2001/04/xmlenc#aes128-cbc"/>
<CipherData><CipherReference URI="OEBPS/text/chapter-1.xhtml"/></CipherData>
</EncryptedData></encryption>`

/**
 * Book text may sit in a frame, so the text of every frame is joined. A frame that disappears
 * during the reading counts as empty instead of failing the poll.
 */
async function shownText(page: Page): Promise<string> {
  const texts = page
    .frames()
    .map((frame) => frame.evaluate('document.body?.textContent').catch(() => ''))
  return (await Promise.all(texts)).join()
}

test.beforeEach(({ page }) => page.goto('/#/bookshelf').then(() => {}))

for (const [kind, file] of Object.entries({
  EPUB,
  MOBI: { name: 'book.mobi', bytes: buildMobi(KINDLE) },
  AZW3: { name: 'book.azw3', bytes: buildMobi(KINDLE, 'kf8') },
  'UTF-8': { name: 'Emma.txt', bytes: TEXT },
  'UTF-16LE': { name: 'Emma.txt', bytes: utf16() },
  'UTF-16BE': { name: 'Emma.txt', bytes: utf16().swap16() },
  'Windows-1252': {
    name: 'Emma.txt',
    bytes: Buffer.from('She said \x93café\x94 twice.', 'latin1'),
  },
})) {
  test(`${kind}: a book is imported, shows its cover and opens`, async ({ page }) => {
    await chooseFile(page, '导入书籍', file)
    // The message leaves by itself, so it is looked for first.
    await expect(page.getByRole('status').filter({ hasText: '已加入书架' })).toBeAttached()
    const tile = shelfTile(page, 'Emma')
    await expect(tile.getByLabel('详情')).toHaveAccessibleDescription('Emma')
    // A text file has no cover and its tile shows the title. The other formats carry an image 30
    // pixels wide, which arrives on the shelf scaled to 180.
    if (file.name.endsWith('.txt')) await expect(tile).toHaveText('Emma')
    else await expect(tile.locator('img')).toHaveJSProperty('naturalWidth', 180)
    await tile.getByRole('button', { name: 'Emma' }).click()
    await expect.poll(() => shownText(page)).toContain(TEXT)
  })
}

test('what cannot be imported gets its message and leaves the shelf as it was', async ({
  page,
}) => {
  await importBook(page, EPUB, 'Emma')
  const locked = buildEpub({ ...SOURCE, title: 'Locked' }, { 'META-INF/encryption.xml': LOCK })
  // The cases run in one session against the shelf that holds Emma. One is a repeat, one is cut
  // after 900 bytes, and one is an image with a book's extension, so the name alone must not
  // decide.
  for (const [name, bytes, message] of [
    ['again.epub', EPUB.bytes, '《Emma》已在书架中，未重复导入'],
    ['cut.epub', EPUB.bytes.subarray(0, 900), '文件已损坏或不是 EPUB 书籍'],
    ['locked.azw', buildMobi({ ...KINDLE, encryption: 2 }), '这本 Kindle 书带 DRM 保护'],
    ['picture.epub', pngImage(3, 4), '文件已损坏或不是 EPUB 书籍'],
    ['locked.epub', locked, '这本书带 DRM 保护'],
    ['notes.docx', 'text', '仅支持 .epub / .txt / .mobi / .azw3 / .azw / .pdf 文件'],
  ] as const) {
    await chooseFile(page, '导入书籍', { name, bytes })
    await expect(page.getByText(message)).toBeVisible()
  }
  expect(await readRecords(page, 'books')).toHaveLength(1)
})

test('full storage is told and stores no half of a book', async ({ page, baseURL }) => {
  const browser = await page.context().newCDPSession(page)
  // One million bytes for the origin, against a text of 5 * 2,000,000 = 10,000,000 bytes.
  await browser.send('Storage.overrideQuotaForOrigin', { origin: baseURL!, quotaSize: 1_000_000 })
  await page.reload()
  await chooseFile(page, '导入书籍', { name: 'Large.txt', bytes: 'word '.repeat(2_000_000) })
  await expect(page.getByText('存储空间不足')).toBeVisible()
  // Book and shelf entry are separate tables, and a failed import must leave neither behind.
  expect(await readRecords(page, 'books')).toEqual([])
  expect(await readRecords(page, 'bookShelf')).toEqual([])
})

test('a book in the trash is offered for restoring instead of being added', async ({ page }) => {
  await importBook(page, EPUB, 'Emma')
  await trashBook(page, 'Emma', { dropFile: true })
  await chooseFile(page, '导入书籍', EPUB)
  await page
    .getByRole('dialog', { name: '已在回收站' })
    .getByRole('button', { name: '恢复' })
    .click()
  await expect(page.getByText('《Emma》已恢复到书架')).toBeVisible()
  // A single record, no longer deleted and with its file again: the import revived the old one.
  expect(await readRecords(page, 'books')).toMatchObject([{ deletedAt: 0, fileDropped: false }])
})

test('a large shelf renders the books near the viewport, down to the last', async ({ page }) => {
  await expect(page.getByRole('button', { name: '最近阅读，还没有阅读记录' })).toBeVisible()
  // The later a book was added, the nearer it is to the top, so Book 500 comes first and Book 1
  // last.
  const bookShelf = Array.from({ length: 500 }, (_, at) => ({
    id: at + 1,
    title: `Book ${at + 1}`,
    cover: '',
    addedAt: at + 1,
  }))
  await putRecords(page, { bookShelf })
  await page.reload()
  await expect(shelfTile(page, 'Book 500')).toBeInViewport()
  // Wheel events go to what lies under the pointer, which therefore has to be over the shelf.
  await page.mouse.move(200, 500)
  await page.mouse.wheel(0, 100_000)
  await expect(shelfTile(page, 'Book 1')).toBeInViewport({ ratio: 1 })
  // Scrolled to the end, the page still holds fewer than 40 tiles of the 500.
  expect(await page.locator('.book-tile').count()).toBeLessThan(40)
})

test('a book that the app was started with lands on the shelf', async ({ page }) => {
  await becomePhone(page, { 'App.getInfo': { id: 'app', version: '2.4.0', build: '9999' } })
  const base64Data = Buffer.from(buildEpub(SOURCE)).toString('base64')
  // An init script runs before the page's own scripts, so the app finds the file as soon as it
  // starts.
  await page.addInitScript((file) => Object.assign(window, { __nuvik_file_intent: file }), {
    base64Data,
    fileName: 'emma.epub',
  })
  await page.goto('/')
  await expect(shelfTile(page, 'Emma')).toBeVisible()
})
