import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Browser, Page } from 'playwright'
import { shelfBookOf } from '../../src/db/records'
import { wordsBetweenSizes } from '../../src/vocab/rankedWords'
import { createRandom } from '../../tests/fixtures/random'
import { makeDecks, makeReadPages, makeStudyHistory } from '../../tests/fixtures/studyHistory'
import { openWithRecords } from '../../tests/journeys/steps/start'
import { ROOT } from '../prepare.mjs'
import { ALL_CODE_LOADED_MS } from './site'

/** 20,000 reviews, since two of ten cards are new. */
const STUDIED = { cards: 3125, decks: 50, logsPerCard: 8 }
const ESTIMATE = 6000
const PAGES_PER_NOVEL = 250

/** How many times slower the cheapest phones are than the machine that the bench runs on. */
const SLOWDOWN = 6
/** After a start, so slow a page works until then on what it loads behind the first screen. */
export const SETTLED_MS = 15_000

export const NOVELS = Array.from({ length: 10 }, (_, at) => ({
  id: at + 1,
  title: `Moby-Dick ${at + 1}`,
}))

/** The built site after a year of use, on a processor of full speed and with all its code loaded. */
export async function openUsedSite(browser: Browser, url: string): Promise<Page> {
  const page = await browser.newPage({
    baseURL: url,
    viewport: { width: 390, height: 844 },
    hasTouch: true,
  })
  // The script runner wraps named functions, also those that are sent into the page.
  await page.addInitScript('window.__name = (target) => target')
  await openWithRecords(page, '/', yearOfUse(Date.now()))
  await homeIsUsable(page)
  await page.waitForTimeout(ALL_CODE_LOADED_MS)
  return page
}

/** Slows the page's own thread, and so the frames on it, but not its workers. */
export async function slowDown(page: Page): Promise<void> {
  const devTools = await page.context().newCDPSession(page)
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN })
}

export async function homeIsUsable(page: Page): Promise<void> {
  await page.locator('.home-start button').waitFor()
}

function yearOfUse(now: number) {
  const readDist = (...path: string[]) => readFileSync(join(ROOT, 'dist', ...path))
  const table = JSON.parse(readDist('dictionaries', 'coca-frequency.json').toString())
  const decks = makeDecks(STUDIED.decks, now)
  const words = wordsBetweenSizes(table, ESTIMATE - 2000, 2 * ESTIMATE)
  const history = [...makeStudyHistory({ ...STUDIED, words }, decks, now)]
  const random = createRandom()
  const wordsOfNovels = wordsBetweenSizes(table, 0, 20_000)
  const books = NOVELS.map((novel) => ({
    ...novel,
    author: 'Herman Melville',
    coverUrl: '',
    filename: 'novel.epub',
    size: 0,
    addedAt: now,
    format: 'epub' as const,
  }))
  const bytes = [...readDist('books', 'moby-dick.epub')]
  return {
    decks,
    cards: history.flatMap(({ cards }) => cards),
    revlogs: history.flatMap(({ revlogs }) => revlogs),
    books: books.map((book) => ({ ...book, bytes })),
    bookShelf: books.map((book) => shelfBookOf({ ...book, data: new ArrayBuffer() })!),
    readingExposureUnits: books.flatMap(({ id }) =>
      makeReadPages(id, PAGES_PER_NOVEL, wordsOfNovels, random),
    ),
    settings: [
      {
        key: 'vocab_test_latest',
        value: JSON.stringify({ date: '2024-05-01', estimateSize: ESTIMATE }),
      },
    ],
  }
}
