import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { serve } from '@hono/node-server'
import type { Browser, Page } from 'playwright'
import { build } from 'vite'
import { createServer } from '../../server/app'
import { builtSite } from '../../server/site'
import { buildSite, giveUp, ROOT } from '../prepare.mjs'
import { type BenchResult, median } from './bench'

const ROUNDS = 15
/** The browser keeps compiled script only from the third visit on. */
const WARM_UP_ROUNDS = 4
/** Until then the app loads the code of its other pages. */
export const ALL_CODE_LOADED_MS = 4000
/** Longer than two tab pages fade into each other. */
const FADE_MS = 400

const NAMES = {
  start: 'site: from the URL to the first words of the home, all cached',
  script: 'site: script that this takes',
  tabs: 'site: from a tap on a tab to the frame that shows its page, beside an empty frame',
}

/** Measures the site as it is built for users, beside a page that draws one line with the same framework. */
export async function measureSite(
  browser: Browser,
  isWanted: (name: string) => boolean,
): Promise<BenchResult[]> {
  if (!Object.values(NAMES).some(isWanted)) return []
  const app = await serveBuiltSite()
  const bare = await serveSite(await buildBarePage())
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } })
  try {
    const results = await measureStart(page, app.url, `${bare.url}/bare.html`)
    await page.goto(app.url)
    await page.waitForTimeout(ALL_CODE_LOADED_MS)
    results.push(await measureTabs(page))
    return results.filter(({ name }) => isWanted(name))
  } finally {
    await page.close()
    app.close()
    bare.close()
  }
}

async function measureStart(page: Page, app: string, bare: string): Promise<BenchResult[]> {
  const ours: Start[] = []
  const theirs: Start[] = []
  for (let round = -WARM_UP_ROUNDS; round < ROUNDS; round++) {
    const mine = await start(page, app)
    const platform = await start(page, bare)
    if (round < 0) continue
    ours.push(mine)
    theirs.push(platform)
  }
  const middle = (starts: Start[], key: keyof Start) => median(starts.map((start) => start[key]))
  return [
    { name: NAMES.start, ours: middle(ours, 'paintedMs'), bare: middle(theirs, 'paintedMs') },
    {
      name: NAMES.script,
      ours: middle(ours, 'scriptKb'),
      bare: middle(theirs, 'scriptKb'),
      unit: 'kB',
    },
  ]
}

interface Start {
  paintedMs: number
  /** Unpacked: what the browser has to read. */
  scriptKb: number
}

export async function start(page: Page, url: string): Promise<Start> {
  await page.goto('about:blank')
  await page.goto(url)
  // Not `waitForFunction`: its helper script would run in the page before the slower side's paint.
  return page.evaluate(async () => {
    const paintedMs = await new Promise<number>((resolve) => {
      new PerformanceObserver((entries) => {
        const [paint] = entries.getEntriesByName('first-contentful-paint')
        if (paint) resolve(paint.startTime)
      }).observe({ type: 'paint', buffered: true })
    })
    const files = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
    const scripts = files.filter(
      ({ name, responseEnd }) => name.endsWith('.js') && responseEnd < paintedMs,
    )
    const bytes = scripts.reduce((sum, { decodedBodySize }) => sum + decodedBodySize, 0)
    return { paintedMs, scriptKb: bytes / 1000 }
  })
}

async function measureTabs(page: Page): Promise<BenchResult> {
  const ours: number[] = []
  const bare: number[] = []
  for (let round = 1; round <= ROUNDS; round++) {
    bare.push(await frameAfterTap(page))
    ours.push(await frameAfterTap(page, round % 4))
    await page.waitForTimeout(FADE_MS)
  }
  return { name: NAMES.tabs, ours: median(ours), bare: median(bare) }
}

/** From just after a frame to the end of the one that shows the tapped tab's page; the next one without a tab. */
function frameAfterTap(page: Page, tabIndex = -1): Promise<number> {
  return page.evaluate(async (index) => {
    const tab = document.querySelectorAll<HTMLElement>('.tab-bar-tab')[index]
    await new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
    const from = performance.now()
    tab?.click()
    do await new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
    while (tab && tab.ariaCurrent !== 'page')
    return performance.now() - from
  }, tabIndex)
}

export async function buildBarePage(): Promise<string> {
  const root = join(ROOT, 'scripts', 'bench')
  const outDir = join(ROOT, '.cache', 'bench')
  const rolldownOptions = { input: join(root, 'bare.html') }
  await build({
    configFile: false,
    root,
    logLevel: 'warn',
    build: { outDir, emptyOutDir: true, rolldownOptions },
  })
  return outDir
}

/** The site as users get it, built anew when a source has changed. */
export function serveBuiltSite() {
  if (!buildSite()) giveUp('The site could not be built: the lines above say why.')
  return serveSite(join(ROOT, 'dist'))
}

export async function serveSite(folder: string): Promise<{ url: string; close: () => void }> {
  const site = builtSite(folder).route('/', createServer({ forTests: true }))
  const server = serve({ fetch: site.fetch, port: 0, hostname: '127.0.0.1' })
  await new Promise((ready) => server.once('listening', ready))
  const { port } = server.address() as AddressInfo
  return { url: `http://localhost:${port}`, close: () => void server.close() }
}
