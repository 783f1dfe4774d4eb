import { chromium } from 'playwright'
import { createServer } from 'vite'
import { builtReaderPage } from '../builtReaderPage'
import { findChromium } from '../chromium.mjs'
import type { BenchResult } from './bench'

const LONGEST_BENCH_MS = 5 * 60_000

/** Runs the benches whose names contain the given words (all without any) and prints one table. */
const wanted = process.argv.slice(2)
const site = await createServer({
  logLevel: 'error',
  server: { port: 0, hmr: false },
  plugins: [builtReaderPage()],
})
await site.listen()
const browser = await chromium.launch({ executablePath: findChromium() })
try {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } })
  page.setDefaultTimeout(LONGEST_BENCH_MS)
  page.on('pageerror', (error) => console.error(error))
  await page.goto(new URL('/scripts/bench/page.html', site.resolvedUrls!.local[0]).href)
  await page.waitForFunction(() => 'benchNames' in window)
  const names = await page.evaluate(() => window.benchNames())
  const results: Record<string, object> = {}
  for (const name of names.filter((name) => wanted.every((word) => name.includes(word)))) {
    results[name] = row(await page.evaluate((bench) => window.runBench(bench), name))
  }
  console.table(results)
} finally {
  await browser.close()
  await site.close()
}

function row({ ours, bare }: BenchResult) {
  return {
    'ours (ms)': ours.toFixed(2),
    'bare (ms)': bare.toFixed(2),
    ratio: (ours / bare).toFixed(2),
  }
}
