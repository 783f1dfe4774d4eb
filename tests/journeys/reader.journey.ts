/*
 * Opens the built reader page by itself, without the app around it, and checks its content policy.
 * An ordinary book must open without a refusal, a failed script must be reported, and scripts
 * within a book must not run. The tests look into the page through the reader object on its
 * window.
 */
import { expect, type Page, test } from '@playwright/test'
import type { View } from '../../engine/src/view'
import { buildEpub } from '../fixtures/epub'
import { READER_STYLE, readerUrl } from '../fixtures/readerStyle'

/**
 * The page itself provides reader. The array hacked appears only if a script from the book has
 * run.
 */
type ReaderWindow = Window & { reader: { view: View }; hacked?: string[] }

/** Opens the built reader page and collects what its policy refuses. */
async function openBook(page: Page, bookUrl: string): Promise<string[]> {
  const refusals: string[] = []
  page.on('console', (message) => {
    if (/Content Security Policy/.test(message.text())) refusals.push(message.text())
  })
  await page.goto(readerUrl({ bookUrl, style: READER_STYLE }))
  // The view exists before it has shown anything, so a location is awaited as the sign that the
  // book is open.
  await page.waitForFunction(() => (window as unknown as ReaderWindow).reader?.view?.lastLocation)
  return refusals
}

const visibleText = (page: Page) =>
  page.evaluate(() =>
    (window as unknown as ReaderWindow).reader.view.renderer.getExposureRange!()!.range.toString(),
  )

test('the built page opens a book and obeys its own policy', async ({ page }) => {
  const refusals = await openBook(page, '/books/the-last-ferry.epub')
  await expect.poll(() => visibleText(page)).toContain('Every evening at nine')
  expect(refusals).toEqual([])
})

test('the app hears of a page whose scripts do not come', async ({ page }) => {
  // With no frame around it the page is its own parent, so what it tells the app arrives at this
  // listener. The type is written into the document, where the test can wait for it.
  await page.addInitScript(() => {
    window.addEventListener('message', ({ data }) => document.documentElement.append(data.type))
  })
  await page.route('**/chunks/reader-*.js', (route) => route.abort())
  await page.goto(readerUrl({ bookUrl: '/books/the-last-ferry.epub', style: READER_STYLE }))
  await expect(page.locator('html')).toContainText('onError')
})

test('a hostile book runs no script', async ({ page }) => {
  // Uses top, so that a script in a nested frame would still leave its name on the window the test
  // reads.
  const attack = (name: string) => `(top.hacked ??= []).push('${name}')`
  // Each way of carrying a script leaves a name of its own, so a failure shows which one ran.
  const body = `<h1 onclick="${attack('click')}">Hello</h1>
<script>${attack('inline')}</script><script src="attack.js"></script>
<img src="missing.png" onerror="${attack('image')}"/>
<svg xmlns="http://www.w3.org/2000/svg" onload="${attack('drawing')}"><script>${attack('svg')}</script></svg>
<iframe src="javascript:${attack('frame')}"></iframe>
<iframe srcdoc="&lt;script&gt;${attack('srcdoc')}&lt;/script&gt;"></iframe>
<p>The end</p>`
  const book = buildEpub({
    chapters: [{ title: 'Hello', body }],
    files: { 'text/attack.js': attack('file') },
  })
  await page.route('**/hostile.epub', (route) =>
    route.fulfill({ body: Buffer.from(book), contentType: 'application/epub+zip' }),
  )
  await openBook(page, '/hostile.epub')
  await expect.poll(() => visibleText(page)).toContain('The end')
  // The click gives the onclick handler its chance, and the pause after it gives one to scripts
  // that start late.
  await page.frameLocator('tessary-view iframe').getByText('Hello').click()
  await page.waitForTimeout(500)
  expect(await page.evaluate(() => (window as unknown as ReaderWindow).hacked)).toBeUndefined()
})
