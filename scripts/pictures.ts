import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { type Browser, chromium } from 'playwright'
import { createServer } from 'vite'
import { findChromium } from './chromium.mjs'

const PHONE = { width: 390, height: 844 }
const DOCS = join(import.meta.dirname, '..', 'docs')

/** Takes the README's picture of the running app anew: a studied card on a light and a dark phone. */
const site = await createServer({ logLevel: 'error', server: { port: 0, hmr: false } })
await site.listen()
const address = site.resolvedUrls!.local[0]!
const browser = await chromium.launch({ executablePath: findChromium() })
try {
  mkdirSync(DOCS, { recursive: true })
  const phones = [await studiedCard(browser, 'light'), await studiedCard(browser, 'dark')]
  const page = await browser.newPage({
    viewport: { width: 960, height: 940 },
    deviceScaleFactor: 1.5,
  })
  await page.setContent(`<style>
    body { margin: 0; height: 100vh; display: flex; justify-content: center; align-items: center; gap: 56px; background: #dfe5ee }
    img { width: 390px; border-radius: 36px; box-shadow: 0 18px 50px rgb(20 30 50 / .22) }
  </style>${phones.map((shot) => `<img src="data:image/png;base64,${shot.toString('base64')}">`).join('')}`)
  await page.screenshot({ path: join(DOCS, 'vantrel.png') })
} finally {
  await browser.close()
  await site.close()
}

async function studiedCard(browser: Browser, theme: 'light' | 'dark'): Promise<Buffer> {
  const context = await browser.newContext({
    viewport: PHONE,
    locale: 'zh-CN',
    deviceScaleFactor: 2,
  })
  await context.addInitScript((name) => localStorage.setItem('vesk_theme', name), theme)
  const page = await context.newPage()
  // Any document of the site's origin will do, as long as the app has not started.
  await page.goto(`${address}theme.js`)
  await page.evaluate('import("/scripts/pictureCards.ts")')
  await page.goto(`${address}#/study`)
  await page.getByText('轻触屏幕查看释义').click()
  await page.getByText('良好').waitFor()
  await page.waitForTimeout(600)
  const shot = await page.screenshot()
  await context.close()
  return shot
}
