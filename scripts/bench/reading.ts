/*
 * Measures reading, vocabulary and dictionary work in the built site. The table of measurements
 * maps each row's name to a function that gets a fresh page and returns a figure beside its
 * yardstick. Three kinds of yardstick are used: a bare frame or a fixed number of frames for
 * durations, the long-task threshold for work that may block the page, and an earlier heap size
 * for memory. Most preparation happens before the clock or the observer starts, so that it stays
 * out of the figures.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Browser, Page } from 'playwright'
import { putRecords } from '../../tests/fixtures/storedRecords'
import { importBook, shelfTile } from '../../tests/journeys/steps/bookshelf'
import {
  BOOK_TITLE,
  bookBytes,
  bookIsShown,
  CHAPTERS,
  leaveBook,
  startReading,
  wordBox,
} from '../../tests/journeys/steps/reading'
import { ROOT } from '../prepare.mjs'
import { type BenchResult, median } from './bench'
import { LONG_TASK_MS } from './gauges'
import { ALL_CODE_LOADED_MS, serveBuiltSite } from './site'

const ROUNDS = 7
const FRAME_MS = 1000 / 60
const TURN_MS = 350

const SETTINGS = { epub_reading_mode: 'paginated', epub_wordwise: 'true' }
const NOVEL_TITLE = 'Moby-Dick; or, The Whale'

type Measurement = (page: Page) => Promise<Omit<BenchResult, 'name'>>

const MEASUREMENTS: Record<string, Measurement> = {
  'reading: from the shelf to the text, first opening': (page) => measureOpening(page, true),
  'reading: from the shelf to the text, second opening': (page) => measureOpening(page, false),
  'reading: from a tap on a word to its senses, beside three frames': measureLookup,
  'reading: longest task of 100 page turns in a novel, beside a long task': measureTurning,
  'reading: memory after twenty more books, beside that before': measureMemory,
  'vocabulary: longest task from the shelf to the report on a new novel': measureAnalysis,
  'dictionary: longest task on the page while it is fetched and opened': measureDictionaryStart,
}

/** Measures in the built site, each thing in a new profile; books have colours, glosses and tracking on. */
export async function measureReading(
  browser: Browser,
  isWanted: (name: string) => boolean,
): Promise<BenchResult[]> {
  const wanted = Object.entries(MEASUREMENTS).filter(([name]) => isWanted(name))
  if (!wanted.length) return []
  const site = await serveBuiltSite()
  const results: BenchResult[] = []
  try {
    for (const [name, measure] of wanted) {
      const page = await browser.newPage({
        baseURL: site.url,
        viewport: { width: 390, height: 844 },
      })
      // The script runner wraps named functions, also those that are sent into the page.
      await page.addInitScript('window.__name = (target) => target')
      // The page is closed before the next measurement even when this one throws. A page made by
      // `browser.newPage` owns its context, so the profile goes with it.
      results.push({ name, ...(await measure(page).finally(() => page.close())) })
    }
    return results
  } finally {
    site.close()
  }
}

/** Beside the same chapter in a bare frame. */
async function measureOpening(page: Page, isFirst: boolean) {
  // Each round begins by leaving the book, so one has to be open before the first.
  await startReading(page, 'epub', SETTINGS)
  const chapter = `<!doctype html><p>${CHAPTERS[0]!.paragraphs.join('</p><p>')}</p>`
  const ours: number[] = []
  const bare: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    await leaveBook(page)
    // The reload drops what the page held in memory, so the book opens as the first of a session;
    // without it, what the round before had loaded is still there.
    if (isFirst) await page.reload()
    const tile = page.getByRole('button', { name: BOOK_TITLE, exact: true })
    await tile.hover()
    bare.push(await page.evaluate(showBareFrame, chapter))
    ours.push(
      await tile.evaluate(async (button: HTMLElement) => {
        // The clock runs inside the page, so the time the driver needs to send a click does not
        // count.
        const from = performance.now()
        button.click()
        do await new Promise(requestAnimationFrame)
        while (!document.querySelector('.reader-veil[data-lowered]'))
        return performance.now() - from
      }),
    )
  }
  return { ours: median(ours), bare: median(bare) }
}

/**
 * Playwright sends the source of this function into the page, so it can use only its argument and
 * the browser's globals. The frame is removed again, so rounds do not pile up in the page.
 */
export async function showBareFrame(markup: string): Promise<number> {
  const from = performance.now()
  const frame = Object.assign(document.createElement('iframe'), {
    width: 390,
    height: 844,
    srcdoc: markup,
  })
  await new Promise((loaded) => document.body.appendChild(frame).addEventListener('load', loaded))
  await new Promise(requestAnimationFrame)
  frame.remove()
  return performance.now() - from
}

async function measureLookup(page: Page) {
  await startReading(page, 'epub', SETTINGS)
  await page.waitForTimeout(ALL_CODE_LOADED_MS)
  const times: number[] = []
  for (const word of ['keeper', 'climbed', 'stairs', 'trimmed', 'lantern', 'melancholy', 'tower']) {
    const { x, y } = await wordBox(page, 'P1x01', word)
    // The promise is wrapped in an object because `evaluateHandle` would wait for a bare one, and
    // this one settles only after the click below.
    const shown = await page.evaluateHandle(() => ({
      after: new Promise<number>((resolve) => {
        window.addEventListener('message', async function time({ data, timeStamp }) {
          if (data.type !== 'onSelectionEnd') return
          window.removeEventListener('message', time)
          do await new Promise(requestAnimationFrame)
          while (!document.querySelector('.lookup-star'))
          // The time runs from the stamp of the selection message to the animation frame in which
          // the star is found.
          resolve(performance.now() - timeStamp)
        })
      }),
    }))
    await page.mouse.click(x, y)
    await page.locator('.lookup-star').waitFor()
    times.push(await shown.evaluate(({ after }) => after))
    await page.locator('[data-hole-overlay]').click({ position: { x: 4, y: 4 } })
    await page.waitForTimeout(TURN_MS)
  }
  // Three frames at 60 Hz are 3 × 16.67 = 50 ms.
  return { ours: median(times), bare: 3 * FRAME_MS }
}

async function measureTurning(page: Page) {
  await importNovel(page)
  const settings = Object.entries(SETTINGS).map(([key, value]) => ({ key, value }))
  await putRecords(page, { settings })
  await page.getByRole('button', { name: NOVEL_TITLE, exact: true }).click()
  await page.locator('.reader-veil[data-lowered]').waitFor({ state: 'attached' })
  // Observing begins once the novel is shown, so import and opening stay out. The 100 pauses of
  // 350 ms alone take 35 seconds.
  return longestTaskDuring(page, async () => {
    for (let turn = 0; turn < 100; turn++) {
      await page.keyboard.press('ArrowRight')
      await page.waitForTimeout(TURN_MS)
    }
  })
}

async function measureAnalysis(page: Page) {
  await importNovel(page)
  return longestTaskDuring(page, async () => {
    await shelfTile(page, NOVEL_TITLE).getByRole('button', { name: '详情' }).click()
    await page.getByRole('heading', { name: '词频构成' }).waitFor()
  })
}

/** Whatever else the page does after its first paint counts too. */
async function measureDictionaryStart(page: Page) {
  // Listening starts before `goto`, since the worker can start while the page still loads; the
  // promise is awaited afterwards.
  const started = page.waitForEvent('worker', (worker) => worker.url().includes('dictionary'))
  await page.addInitScript(() => {
    // Replaced before the app's scripts run, so that the worker's `ready` message leaves a mark on
    // the body, which can still be found if the message came before anyone waited for it.
    window.Worker = class extends Worker {
      constructor(...args: ConstructorParameters<typeof Worker>) {
        super(...args)
        this.addEventListener('message', ({ data }) => {
          if (data.type === 'ready') document.body.dataset.dictionaryReady = ''
        })
      }
    }
  })
  await page.goto('/')
  await started
  return longestTaskDuring(page, () => page.locator('body[data-dictionary-ready]').waitFor())
}

async function importNovel(page: Page): Promise<void> {
  const bytes = readFileSync(join(ROOT, 'dist', 'books', 'moby-dick.epub'))
  await page.goto('/#/bookshelf')
  await importBook(page, { name: 'novel.epub', bytes }, NOVEL_TITLE)
  // Gives the app time to load its other code, whose long tasks would otherwise count toward the
  // work measured next.
  await page.waitForTimeout(ALL_CODE_LOADED_MS)
}

/** The browser tells only of long tasks, so the answer is 0 when there was none. */
async function longestTaskDuring(page: Page, work: () => Promise<void>) {
  // The handle refers to an object that stays in the page; the observer raises its `ms` during the
  // work, and only the final value is fetched. Tasks of 60, 120 and 80 ms give 120.
  const longest = await page.evaluateHandle(() => {
    const task = { ms: 0 }
    new PerformanceObserver((list) => {
      task.ms = Math.max(task.ms, ...list.getEntries().map(({ duration }) => duration))
    }).observe({ type: 'longtask' })
    return task
  })
  await work()
  return { ours: await longest.evaluate(({ ms }) => ms), bare: LONG_TASK_MS }
}

/** The first round fills the caches, which have a budget; a second must add nothing. */
async function measureMemory(page: Page) {
  await startReading(page, 'epub', SETTINGS)
  const bytes = [...bookBytes('epub')]
  const ids = Array.from({ length: 20 }, (_, index) => 100 + index)
  await putRecords(page, {
    books: ids.map((id) => ({ id, title: `Book ${id}`, format: 'epub', bytes })),
  })
  const devTools = await page.context().newCDPSession(page)
  async function heapAfterRound(): Promise<number> {
    for (const id of ids) {
      await leaveBook(page)
      await page.goto(`/#/epub/${id}`)
      await bookIsShown(page)
    }
    // A leftover frame would keep its book's memory and spoil the comparison, so only the frame of
    // the book just opened may exist.
    const frames = await page.locator('.reader-frame').count()
    if (frames !== 1) throw new Error(`${frames} reader frames are alive`)
    await devTools.send('HeapProfiler.collectGarbage')
    return (await devTools.send('Runtime.getHeapUsage')).usedSize / 1e6
  }
  // The order matters: the first call gives the baseline, the second opens the same twenty books
  // again. A heap of 58 MB followed by one of 60 MB gives a ratio of 1.03.
  const bare = await heapAfterRound()
  return { ours: await heapAfterRound(), bare, unit: 'MB' }
}
