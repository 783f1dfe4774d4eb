/*
 * Benchmarks the notebook on a database of 20,000 staged words, each time against a bare
 * counterpart. The first three time a page query against plain IndexedDB requests. The last two
 * mount the real page in a phone-sized host, drive it by scrolling or typing, and compare that
 * with idle frames or the same pauses; they share the host and root, which teardown takes away
 * again.
 */
import { createElement } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { MemoryRouter } from 'react-router-dom'
import type { Bench } from '../../../scripts/bench/bench'
import { longestTask } from '../../../scripts/bench/gauges'
import { manyStagedWords } from '../../../tests/fixtures/stagedWord'
import { bareTransaction } from '../../db/__bench__/bareTransaction'
import {
  DEFAULT_FILTERS,
  db,
  getStagedWordsFilteredPage,
  type StagedWordFilter,
} from '../../db/database'
import { setRoute } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { sleep } from '../../utils/async'
import { StagingPage } from '../notebook/StagingPage'
import '../../ui/styles/index.css'

const WORD_COUNT = 20_000
const PAGE_SIZE = 40
const PAGES_SCROLLED = 10
const FRAMES_PER_PAGE = 20
/** Every third key comes late enough for a search to have begun. */
const KEY_PAUSES_MS = [120, 120, 400]

const host = document.createElement('div')
host.style.cssText = 'position: fixed; top: 0; width: 390px; height: 844px'
let root: Root

const nextFrame = () => new Promise(requestAnimationFrame)
const shownEntries = () => host.querySelectorAll('.staged-entry').length

async function setup(): Promise<void> {
  // A store that already has the full count is reused; any other count is cleared first, so that
  // leftover rows don't add to the new ones.
  if ((await db.stagedWords.count()) === WORD_COUNT) return
  await db.stagedWords.clear()
  await db.stagedWords.bulkAdd(manyStagedWords(WORD_COUNT))
}

function firstPageOf(fields: Partial<StagedWordFilter>) {
  return () => getStagedWordsFilteredPage({ ...DEFAULT_FILTERS, ...fields }, 0, PAGE_SIZE)
}

function bareRead(read: (words: IDBObjectStore) => void) {
  return () => bareTransaction('readonly', ['stagedWords'], ([words]) => read(words!))
}

/**
 * The least work for a page: all keys in order of creation, then 40 records by key, from 20000
 * down to 19961.
 */
function readPage(words: IDBObjectStore): void {
  words.index('createdAt').getAllKeys()
  for (let at = 0; at < PAGE_SIZE; at++) words.get(WORD_COUNT - at)
}

export const firstPage: Bench = {
  name: 'notebook: the first page of 20,000 staged words',
  setup,
  ours: firstPageOf({}),
  bare: bareRead(readPage),
}

export const filter: Bench = {
  name: "notebook: one book's words without a card",
  setup,
  ours: firstPageOf({ bookId: 3, cardStatus: 'uncarded' }),
  bare: bareRead((words) => {
    words.index('bookId').getAllKeys(3)
    // Records without a valid cardId are absent from this index, so its keys are the words to
    // leave out.
    words.index('cardId').getAllKeys()
    readPage(words)
  }),
}

export const search: Bench = {
  name: 'notebook: a search for a misspelt word',
  rounds: 5,
  setup,
  ours: firstPageOf({ query: 'recieve' }),
  bare: bareRead((words) => {
    words.index('createdAt').getAllKeys()
    // Records are decoded only when the result is read.
    const all = words.getAll()
    all.onsuccess = () => all.result
  }),
}

async function showNotebook(): Promise<void> {
  await setup()
  setRoute(ROUTES.staging)
  // A root can't render again once unmounted, so each setup creates a new one on the same host.
  root = createRoot(document.body.appendChild(host))
  root.render(createElement(MemoryRouter, null, createElement(StagingPage)))
  while (!host.querySelector('.staging-bar-quick')?.checkVisibility()) await nextFrame()
  // The notebook opens on today's words; this takes that filter off.
  host.querySelector<HTMLElement>('.staging-bar-quick [aria-pressed=true]')!.click()
  // A full page alone is not enough: the skeleton must be gone too, or loading would run into the
  // measured part.
  while (shownEntries() < PAGE_SIZE || host.querySelector('[data-page-skeleton]')) await nextFrame()
}

/**
 * One round without warm-ups, because the run changes the page: after scrolling, over 400 entries
 * are present, and a second pass over them would wait for no page.
 */
const onScreen = {
  rounds: 1,
  warmUps: 0,
  gauge: longestTask,
  setup: showNotebook,
  async teardown() {
    root.unmount()
    host.remove()
  },
}

export const scrolling: Bench = {
  ...onScreen,
  name: 'notebook: scrolling through ten pages and loading each next one, against idle frames',
  async ours() {
    const list = host.querySelector('main')!
    for (let page = 1; page <= PAGES_SCROLLED; page++) {
      // Taken anew for each page, since the list has grown. It counts the visible height as well,
      // so the last steps are clamped at the bottom.
      const step = (list.scrollHeight - list.scrollTop) / FRAMES_PER_PAGE
      for (let frame = 0; frame < FRAMES_PER_PAGE; frame++) {
        list.scrollTop += step
        await nextFrame()
      }
      host.querySelector<HTMLElement>('.staging-more')!.click()
      // Page 1 waits for more than 40 entries, page 10 for more than 400, so the list has to keep
      // the earlier ones in the document.
      while (shownEntries() <= page * PAGE_SIZE) await nextFrame()
    }
  },
  async bare() {
    for (let frame = 0; frame < PAGES_SCROLLED * FRAMES_PER_PAGE; frame++) await nextFrame()
  },
}

export const typing: Bench = {
  ...onScreen,
  name: 'notebook: typing a search until its result shows, against the keys and one read of all',
  async ours() {
    host.querySelector('input')!.focus()
    // Only the sentences have this text, so no earlier part of it is marked the same.
    await typeText('old letters', (key) => document.execCommand('insertText', false, key))
    while (!host.querySelector('.staged-entry-text')?.innerHTML.includes('>old letters<')) {
      await nextFrame()
    }
  },
  // Goes through the same pauses without pressing anything, so that waiting weighs equally on both
  // sides.
  async bare() {
    await typeText('old letters', () => {})
    await search.bare()
  },
}

/**
 * Pauses after every key, the last one included: the 11 characters of "old letters" take 3 * 400 +
 * 8 * 120 = 2160 ms at least.
 */
async function typeText(text: string, press: (key: string) => void): Promise<void> {
  for (const [at, key] of [...text].entries()) {
    press(key)
    await sleep(KEY_PAUSES_MS[at % KEY_PAUSES_MS.length]!)
  }
}
