/*
 * Runs the benches in one Chromium and prints their results as a table. The groups for the built
 * site get the browser and the name filter and return rows. The module benches run inside a page
 * that a Vite server delivers: `window.benchNames` and `window.runBench` do the work there, while
 * this process asks for one bench at a time and logs it. Browser and server are closed even when a
 * bench throws.
 */
import { type Browser, chromium } from 'playwright'
import { createServer } from 'vite'
import { builtReaderPage } from '../builtReaderPage'
import { findChromium, installChromium } from '../chromium.mjs'
import type { BenchResult } from './bench'
import { measureReading } from './reading'
import { measureSite } from './site'
import { measureSlowPhone } from './slowPhone'
import { measureSlowReading } from './slowReading'

const LONGEST_BENCH_MS = 5 * 60_000

/** Runs the benches whose names contain the given words (all without any) and prints one table. */
const wanted = process.argv.slice(2)
const isWanted = (name: string) => wanted.every((word) => name.includes(word))
installChromium()
const browser = await chromium.launch({
  executablePath: findChromium(),
  args: ['--enable-precise-memory-info', '--js-flags=--expose-gc'],
})
try {
  // The awaits in this literal run one after another, so no group competes with another for the
  // machine.
  const results = [
    ...(await measureSite(browser, isWanted)),
    ...(await measureReading(browser, isWanted)),
    ...(await measureSlowPhone(browser, isWanted)),
    ...(await measureSlowReading(browser, isWanted)),
    ...(await measureModules(browser)),
  ]
  console.table(Object.fromEntries(results.map((result) => [result.name, row(result)])))
} finally {
  await browser.close()
}

async function measureModules(browser: Browser): Promise<BenchResult[]> {
  // Users get React's production build; the other one renders several times slower.
  process.env.NODE_ENV = 'production'
  // Port 0 lets the system pick a free port, which `resolvedUrls` tells after `listen`.
  const site = await createServer({
    logLevel: 'error',
    server: { port: 0, hmr: false },
    plugins: [builtReaderPage()],
  })
  try {
    await site.listen()
    const page = await browser.newPage({ viewport: { width: 390, height: 844 } })
    page.setDefaultTimeout(LONGEST_BENCH_MS)
    page.on('pageerror', (error) => console.error(error))
    await page.goto(new URL('/scripts/bench/page.html', site.resolvedUrls!.local[0]).href)
    await page.waitForFunction(() => 'benchNames' in window)
    const names = await page.evaluate(() => window.benchNames())
    const results: BenchResult[] = []
    for (const name of names.filter(isWanted)) {
      const from = Date.now()
      const measured = await page.evaluate((bench) => window.runBench(bench), name)
      results.push(...measured)
      // Some take minutes, and a later failure must not lose what was measured.
      const seconds = Math.round((Date.now() - from) / 1000)
      for (const result of measured) {
        console.log(`${result.name}: ${Object.values(row(result)).join(', ')} (took ${seconds} s)`)
      }
    }
    return results
  } finally {
    await site.close()
  }
}

/**
 * With ours at 12 and bare at 8 the ratio is 1.50, so a figure above 1 means that our side took or
 * held more.
 */
function row({ ours, bare, unit = 'ms' }: BenchResult) {
  return {
    ours: `${ours.toFixed(2)} ${unit}`,
    bare: `${bare.toFixed(2)} ${unit}`,
    ratio: (ours / bare).toFixed(2),
  }
}
