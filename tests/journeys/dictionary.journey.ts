/*
 * Drives the dictionary screen through searches, then through reloads, a second tab, damaged
 * storage and broken downloads. The first two tests use the dictionary that the site serves; the
 * others put their own in its place with serveDictionary. The extra word in each such dictionary
 * tells which version is answering, and the returned list tells how often one was downloaded.
 * Routes are set on the context before the page load that they should affect.
 */
import { type BrowserContext, expect, type Page, test } from '@playwright/test'
import { loadNodeSqlite } from '../../scripts/nodeSqlite'
import { smallDictionary } from '../fixtures/dictionary'
import { closeApp } from './steps/start'

/**
 * The same pattern has to go to route and unroute, or serveDictionary would leave earlier handlers
 * in place.
 */
const DICTIONARY = '**/dictionaries/dict.sqlite'

async function lookUp(page: Page, word: string) {
  await page.getByRole('textbox').fill(word)
  await page.getByRole('textbox').press('Enter')
}

async function expectEntry(page: Page, word: string, gloss: string) {
  await lookUp(page, word)
  await expect(page.getByRole('article')).toContainText(gloss)
}

/** Serves a small dictionary with one more word, or the start of it; returns the downloads so far. */
async function serveDictionary(context: BrowserContext, word: string, { cutOff = false } = {}) {
  const bytes = Buffer.from(smallDictionary(await loadNodeSqlite(), [{ word, t: 'n. 新词' }]))
  const downloads: string[] = []
  // Drops the handlers of earlier calls, so one version is served at a time and the list of a
  // former call stops growing.
  await context.unroute(DICTIONARY)
  await context.route(DICTIONARY, (route) => {
    if (route.request().method() === 'HEAD') {
      // Gives the full length even for a cut-off download, so the body falls short of the
      // announced size. HEAD requests are not counted as downloads.
      return route.fulfill({ headers: { 'Content-Length': String(bytes.length) } })
    }
    downloads.push(word)
    return route.fulfill({ body: cutOff ? bytes.subarray(0, 9000) : bytes })
  })
  return downloads
}

/** Overwrites the start of its data; its size stays. */
async function damageStoredDictionary(page: Page) {
  await page.evaluate(async () => {
    const root = await navigator.storage.getDirectory()
    for await (const entry of (await root.getDirectoryHandle('nuvik-dict')).values()) {
      // Files of 4096 bytes or less are skipped, since the write below starts at that position and
      // would make them longer.
      if (entry.kind !== 'file' || (await entry.getFile()).size <= 4096) continue
      // Without keepExistingData the file would start out empty and end up 5096 bytes long, so its
      // size would give the damage away. The change reaches the file at close().
      const writable = await entry.createWritable({ keepExistingData: true })
      await writable.write({ type: 'write', position: 4096, data: new Uint8Array(1000) })
      await writable.close()
    }
  })
}

test('words are found, heard and remembered', async ({ page }) => {
  await page.goto('/#/dictionary')
  await expect(page.getByRole('textbox')).toBeFocused()
  // Asked while the dictionary is still on its way.
  await expectEntry(page, 'went', 'go的过去式')
  await page.getByRole('button', { name: 'go', exact: true }).click()
  await expect(page.getByRole('article')).toContainText('/ɡəʊ/')
  // The wait starts before the click, so a quick response cannot slip by.
  const sound = page.waitForResponse(/tts\/audio\?word=go&/)
  await page.getByRole('button', { name: '朗读单词' }).click()
  expect((await sound).ok()).toBe(true)

  await expectEntry(page, 'running', '赛跑')
  await expectEntry(page, 'mother’s', '母亲')
  // Plain JavaScript objects inherit a property of this name, so a lookup in a bare object would
  // find that instead of the entry.
  await expectEntry(page, 'constructor', '建造者')
  await expectEntry(page, 'take off', '起飞')
  await lookUp(page, 'recieve')
  await expect(page.getByText('未找到「recieve」')).toBeVisible()
  const rows = page.getByRole('main').getByRole('button')
  await expect(rows.first()).toContainText('receive')
  await page.getByRole('textbox').fill('苹果')
  await expect(rows.first()).toHaveText('applen. 苹果')
  await rows.first().click()
  await expect(page.getByRole('heading', { name: 'apple' })).toBeVisible()

  await page.getByRole('button', { name: '清空搜索' }).click()
  await expect(page.getByRole('textbox')).toBeFocused()
  // Newest first, and by the word that was asked for: "went" is listed rather than "go". The
  // misspelled "recieve" had no entry and is absent, while "apple" got in by a tap on its row.
  await expect(rows).toHaveText(['apple', 'take off', 'constructor', 'mother’s', 'running', 'went'])
  await page.getByRole('button', { name: '返回' }).click()
  await expect(page).toHaveURL(/#\/$/)
})

test('the dictionary answers in a second tab, and in both without its URL', async ({
  page,
  context,
}) => {
  await page.goto('/#/dictionary')
  await expectEntry(page, 'apple', '苹果')
  const methods: string[] = []
  // Set after the first tab has its answer, so the list holds what the second tab causes. It must
  // stay empty, which rules out even a HEAD request.
  await context.route(DICTIONARY, (route) => {
    methods.push(route.request().method())
    return route.continue()
  })
  const second = await context.newPage()
  await second.goto('/#/dictionary')
  await expectEntry(second, 'mother', '母亲')
  expect(methods).toEqual([])

  // The newest handler runs first, so this one wins over the recorder above.
  await context.route(DICTIONARY, (route) => route.abort())
  for (const tab of [second, page]) {
    await tab.reload()
    await expectEntry(tab, 'ephemeral', '短暂的')
  }
})

test('a damaged stored dictionary is replaced by one download', async ({ page, context }) => {
  const downloads = await serveDictionary(context, 'first')
  await page.goto('/#/dictionary')
  await expectEntry(page, 'first', '新词')
  await closeApp(page)
  await damageStoredDictionary(page)
  // The first start finds the damage and downloads again, which makes two with the original. The
  // second start must find the replacement stored, so the count stays at two.
  for (const _start of [1, 2]) {
    await page.goto('/#/dictionary')
    await expectEntry(page, 'first', '新词')
    await closeApp(page)
    expect(downloads).toHaveLength(2)
  }
})

test('a cut-off download can be retried and never replaces the stored dictionary', async ({
  page,
  context,
}) => {
  await serveDictionary(context, 'first', { cutOff: true })
  await page.goto('/#/dictionary')
  await lookUp(page, 'first')
  await expect(page.getByText('词典加载失败，请重试')).toBeVisible()
  const downloads = await serveDictionary(context, 'first')
  await page.getByRole('button', { name: '重试' }).click()
  await expect(page.getByRole('article')).toContainText('新词')

  await page.reload()
  await expectEntry(page, 'first', '新词')
  // The list began with the second serveDictionary call, so the retry is its one entry and the
  // reload added none.
  expect(downloads).toHaveLength(1)

  // The word differs this time: had the broken file replaced the stored one, "first" would no
  // longer be found.
  await serveDictionary(context, 'second', { cutOff: true })
  await page.reload()
  await expectEntry(page, 'first', '新词')
})

test('the stored dictionary answers while a newer one comes, which serves from the next start', async ({
  page,
  context,
}) => {
  await serveDictionary(context, 'first')
  await page.goto('/#/dictionary')
  await expectEntry(page, 'first', '新词')

  await serveDictionary(context, 'second')
  let deliver = () => {}
  // The promise runs its callback at once, so deliver is already the real function when the route
  // below is set.
  const line = new Promise<void>((resolve) => {
    deliver = resolve
  })
  // Runs before the handler of serveDictionary, holds each request until deliver() is called, then
  // passes it on with fallback.
  await context.route(DICTIONARY, async (route) => {
    await line
    await route.fallback()
  })
  await page.reload()
  await expectEntry(page, 'first', '新词')
  const downloaded = page.waitForEvent('requestfinished', (request) => request.method() === 'GET')
  deliver()
  await downloaded
  // The end of the request does not mean that the page has stored the bytes yet, so the reload is
  // repeated until the new word is found.
  await expect(async () => {
    await page.reload()
    await expectEntry(page, 'second', '新词')
  }).toPass()
})
