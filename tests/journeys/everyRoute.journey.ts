/*
 * Walks through the entries of ROUTE_VISITS three times: in a new profile, in a filled one, and
 * with the server's paths refused. A visit waits for the text that its state should show, and in
 * the first two walks audit then checks layout, accessibility and both themes. forEachVisit turns
 * a failed visit into a soft failure, so the walk goes on. A last test covers a reader page that
 * cannot be fetched, and the extended page fixture fails a test that leaves faults behind.
 */
import { test as base, expect, type Page } from '@playwright/test'
import { matchRoutes } from 'react-router-dom'
import { CardType } from '../../src/db/records'
import { SCREEN_ROUTES } from '../../src/platform/navigation/routes'
import { DAY_MS } from '../../src/utils/time/days'
import { makeCard } from '../fixtures/card'
import { everyTable } from '../fixtures/everyTable'
import { putRecords } from '../fixtures/storedRecords'
import { findAccessFaults, findOverflow, watchFaults } from './steps/audit'
import { importBook } from './steps/bookshelf'
import { setVocabularySize, waitForCatalog } from './steps/bookstore'
import { button } from './steps/locators'
import { signIn } from './steps/lookup'
import { BOOK_TITLE, bookBytes, bookIsShown, showControls } from './steps/reading'
import { ROUTE_VISITS, type RouteVisit } from './steps/routeVisits'
import { closeApp } from './steps/start'

/** Everything the stand-in answers that does not ship inside the app. */
const SERVER_PATHS = /^\/(api\/|v1\/|bookstore\/|[\w-]+\.json$)/

const test = base.extend({
  page: async ({ page }, use) => {
    const faults = watchFaults(page)
    // The test body runs inside use(). The watcher is attached before it and so sees the first
    // page load, and the check below comes once the body is over.
    await use(page)
    expect(faults).toEqual([])
  },
})

test.use({ reducedMotion: 'reduce' })
// Fifteen minutes, because one test goes through the whole list of visits.
test.describe.configure({ timeout: 900_000 })
test.beforeAll(({ request }) => waitForCatalog(request))

test('the list of visits has every route of the app', () => {
  const routes = Object.values<{ path: string }>(SCREEN_ROUTES)
  // Turns a concrete path into the pattern of its route. A path that matches no route gives
  // undefined, so the sets differ both for a route without a visit and for a visit without a
  // route.
  const visited = ROUTE_VISITS.map(({ path }) => matchRoutes(routes, path)?.[0]?.route.path)
  expect(new Set(visited)).toEqual(new Set(routes.map(({ path }) => path)))
})

test('in a new profile every route is sound, and unknown ids say so', async ({ page }) => {
  await startWithSystemTheme(page)
  await forEachVisit(async ({ path, empty }) => {
    await moveTo(page, path)
    await expectText(page, empty)
    await audit(page)
  })
})

test('in a filled profile every route is reached by its link and is sound', async ({ page }) => {
  await startFilled(page)
  await forEachVisit(async (visit) => {
    // A link is a starting path followed by the names to tap there, one after the other. Without a
    // link the visit starts at its own path and nothing is tapped.
    const [from, ...taps] = visit.link ?? [visit.path]
    await moveTo(page, from)
    for (const name of taps) {
      await button(page, name).or(page.getByRole('menuitem', { name })).first().click()
    }
    await expect.poll(() => pathOf(page.url())).toBe(pathOf(visit.path))
    await expectFilled(page, visit)
    await audit(page)
    for (const name of visit.opens ?? []) {
      const overlay = page.locator('[role=dialog], [role=alertdialog], [role=menu]')
      await button(page, name).first().click()
      await expect(overlay).toBeVisible()
      await audit(page)
      await page.keyboard.press('Escape')
      // The next overlay may open only when this one is gone, since the locator must match a
      // single element to be checked as visible.
      await expect(overlay).toBeHidden()
    }
    // A visit opened directly has no tap that the arrow could undo. The return ends this visit,
    // not the test.
    if (!visit.link || !visit.back) return
    // The arrow must undo the step, or the browser's Back would lead to the left page again.
    const entry = await historyEntry(page)
    await leave(page, visit)
    // With an entry of 5 the arrow must lead to 4. An arrow that pushed a new page would give 6.
    await expect.poll(() => historyEntry(page)).toBe(entry - 1)
  })
})

test('without the server every route opens by its URL and has a way back', async ({ page }) => {
  await page.route(
    ({ pathname }) => SERVER_PATHS.test(pathname) && !pathname.endsWith('/email/login'),
    (route) => route.abort('connectionrefused'),
  )
  await startFilled(page)
  await forEachVisit(async (visit) => {
    // Moving from one hash to another would keep the app running. Going by way of a blank page
    // makes the app load afresh at this URL.
    await page.goto('about:blank')
    await page.goto(`/#${visit.path}`)
    await (visit.offline ? expectText(page, visit.offline) : expectFilled(page, visit))
    if (!visit.back) return
    await leave(page, visit)
    // The app was loaded at this very URL, so there is no earlier screen of its own to return to,
    // and the arrow must lead to the path named in the visit.
    await expect.poll(() => pathOf(page.url())).toBe(visit.back)
  })
})

test('a book says so when the reader page cannot be fetched, and tries again', async ({ page }) => {
  await page.route('**/nuvik-reader.html*', (route) => route.abort('connectionrefused'))
  await page.goto('/#/bookshelf')
  await importBook(page, { name: 'book.epub', bytes: bookBytes('epub') }, BOOK_TITLE)
  await button(page, BOOK_TITLE).click()
  await expect(page.getByRole('alert')).toContainText('请检查网络')

  await page.unrouteAll()
  await button(page, '重试').click()
  await bookIsShown(page)
})

const screen = (page: Page) => page.locator('.routed-screen, [data-tab-page][aria-hidden=false]')
/**
 * Drops what comes before the hash and the query after it: "/#/settings/account?mode=login"
 * becomes "/settings/account". A bare path passes through unchanged.
 */
const pathOf = (path: string) => path.replace(/^.*#|\?.*$/g, '')
const isBook = ({ path }: RouteVisit) => path.startsWith('/epub/')
/**
 * React Router keeps the position of the current entry in idx: a push raises it by one and a step
 * back lowers it.
 */
const historyEntry = (page: Page) => page.evaluate((): number => history.state.idx)

/** Goes on after a failure, so that one run names every broken route. */
async function forEachVisit(check: (visit: RouteVisit) => Promise<void>): Promise<void> {
  for (const visit of ROUTE_VISITS) {
    await test
      .step(visit.path, () => check(visit))
      .catch((error) => expect.soft(error.message, visit.path).toBeUndefined())
  }
}

/** Goes by way of a path without a screen, so that no text of the former one can be mistaken. */
async function moveTo(page: Page, path: string): Promise<void> {
  await page.goto('/#/nowhere')
  await expect(screen(page)).toHaveCount(0)
  await page.goto(`/#${path}`)
}

async function expectText(page: Page, text: string): Promise<void> {
  // The same text may also stand in a hidden element or occur twice, so the first visible match is
  // taken.
  const found = screen(page).getByText(text).filter({ visible: true }).first()
  // Some screens wait for the dictionary or for a book's analysis.
  await expect(found).toBeVisible({ timeout: 60_000 })
}

function expectFilled(page: Page, visit: RouteVisit): Promise<void> {
  return isBook(visit) ? bookIsShown(page) : expectText(page, visit.filled ?? visit.empty)
}

async function leave(page: Page, visit: RouteVisit): Promise<void> {
  if (isBook(visit)) await showControls(page)
  await button(page, /^返回/).first().click()
}

/** Polled, because a text that is still fading in has no contrast yet. */
async function audit(page: Page): Promise<void> {
  await expect.poll(() => findOverflow(page)).toEqual([])
  await expect.poll(() => findAccessFaults(page)).toEqual([])
  // The full check has run in the light theme, so the dark one is checked for contrast alone.
  // Afterwards the page goes back to light, where the next audit expects to begin.
  await switchTheme(page, 'dark')
  await expect.poll(() => findAccessFaults(page, 'color-contrast')).toEqual([])
  await switchTheme(page, 'light')
}

async function switchTheme(page: Page, colorScheme: 'light' | 'dark'): Promise<void> {
  await page.emulateMedia({ colorScheme })
  await expect(page.locator('html').first()).toHaveAttribute('data-theme', colorScheme)
}

async function startWithSystemTheme(page: Page): Promise<void> {
  await closeApp(page)
  // switchTheme changes the system's colour scheme, which the app follows only under this setting.
  // It is stored before the next page load, so that the app starts with it.
  await page.evaluate(() => localStorage.setItem('vesk_theme', 'system'))
  // Ends on the login screen, where startFilled goes on with signIn.
  await page.goto('/#/settings/account?mode=login&expand=1')
}

/** Signed in, with a book, a record in every table, a hard card that is due and today's entries. */
async function startFilled(page: Page): Promise<void> {
  await startWithSystemTheme(page)
  await signIn(page)
  await page.goto('/#/bookshelf')
  await importBook(page, { name: 'book.epub', bytes: bookBytes('epub') }, BOOK_TITLE)

  const now = Date.now()
  const tables = everyTable(1)
  const [lastReviewAt, nextReviewAt] = [now - 3 * DAY_MS, now - DAY_MS]
  // Last reviewed three days ago and due since yesterday. The three lapses match the three log
  // entries below, which lie four, five and six days back.
  const due = { type: CardType.Review, stability: 2, lapses: 3, lastReviewAt, nextReviewAt }
  const card = makeCard({ ...due, id: 1, deckId: tables.cards[0]!.deckId, front: 'harbor' })
  const lapse = { ...tables.revlogs[0], cardId: card.id, ease: 0 }
  const options = ['a small lamp', 'a boat', 'a rope', 'a bell'].map((en) => ({ en, zh: '物' }))
  // The tables named after the spread replace those of everyTable. The cards keep the existing
  // ones, while the logs are all lapses of the new card.
  await putRecords(page, {
    ...tables,
    cards: [...tables.cards, card],
    revlogs: [1, 2, 3].map((id) => ({ ...lapse, id, reviewAt: lastReviewAt - id * DAY_MS })),
    stagedWords: tables.stagedWords.map((word) => ({ ...word, createdAt: now })),
    vocabChangeLog: tables.vocabChangeLog.map((batch) => ({ ...batch, timestamp: now })),
    articles: [{ ...tables.articles[0], quiz: [{ word: 'lantern', options, correctIndex: 0 }] }],
    articleJudgments: [],
  })
  await setVocabularySize(page, 5000)
  // The records were written while the app was open, so it is started again to read them.
  await page.reload()
}
