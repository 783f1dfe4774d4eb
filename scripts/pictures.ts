/*
 * Builds the site, serves it with a test server and drives a phone-sized browser page through it
 * to photograph four views, which a second page then lays side by side for one PNG. All four share
 * one page and its stored data, so the order counts: books are downloaded first, reader and shelf
 * are taken next, and only then do the study records and the dark theme go in for the last two.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { chromium, type Page } from 'playwright'
import { CardType, SEC_PER_DAY } from '../src/db/records'
import { addDays, dateKey } from '../src/utils/time/days'
import { createRandom } from '../tests/fixtures/random'
import { putRecords } from '../tests/fixtures/storedRecords'
import { makeStudyDecks } from '../tests/fixtures/studyDecks'
import { downloadBook, waitForCatalog } from '../tests/journeys/steps/bookstore'
import { button } from '../tests/journeys/steps/locators'
import { lookupPanel } from '../tests/journeys/steps/lookup'
import { bookIsShown, wordBox } from '../tests/journeys/steps/reading'
import { findChromium, installChromium } from './chromium.mjs'
import { buildSite, giveUp, ROOT } from './prepare.mjs'

const PORT = process.env.PORT ?? '4174'
/**
 * The order matters: the reader picture opens the book whose number is the length of this list,
 * and looks for a sentence of the last one.
 */
const BOOKS = [
  'the-salt-road',
  'the-seed-ship',
  'three-small-fables',
  'the-mudflat',
  'the-margin',
  'the-last-ferry',
]

// Takes the README's picture anew, from the built site: shelf, reader, study and statistics.
if (!buildSite()) giveUp('The site could not be built.')
const server = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts', '--for-tests'], {
  env: { ...process.env, PORT },
})
installChromium()
const browser = await chromium.launch({ executablePath: findChromium() })
try {
  // The server's first output is taken as the sign that it is up. Output waits in the pipe until
  // someone listens, so a line printed while the browser was starting is not lost.
  await once(server.stdout, 'data')
  const phone = await browser.newPage({
    baseURL: `http://localhost:${PORT}`,
    viewport: { width: 390, height: 844 },
    locale: 'zh-CN',
    deviceScaleFactor: 2,
  })
  await waitForCatalog(phone.request)
  // One after the other, so that the books are stored in the order of the list.
  for (const id of BOOKS) await downloadBook(phone, id)
  const reader = await pictureOf(phone, lookUpWord)
  const shelf = await pictureOf(phone, (page) => page.goto('/#/bookshelf'))
  await seedStudyHistory(phone)
  const study = await pictureOf(phone, turnCard)
  const statistics = await pictureOf(phone, (page) => page.goto('/#/stats'))

  // Four pictures of 390 pixels and three gaps of 48 take 1704 of the 1800 pixels. The shots have
  // twice that resolution, from the scale factor of the phone page.
  const sheet = await browser.newPage({ viewport: { width: 1800, height: 940 } })
  const images = [shelf, reader, study, statistics].map(
    (shot) => `<img src="data:image/png;base64,${shot.toString('base64')}">`,
  )
  await sheet.setContent(`<style>
    body { margin: 0; height: 100vh; display: flex; justify-content: center; align-items: center; gap: 48px; background: #dfe5ee }
    img { width: 390px; border-radius: 36px; box-shadow: 0 18px 50px rgb(20 30 50 / .22) }
  </style>${images.join('')}`)
  await sheet.screenshot({ path: join(ROOT, 'docs', 'vantrel.png') })
} finally {
  await browser.close()
  server.kill()
}

async function pictureOf(page: Page, show: (page: Page) => Promise<unknown>): Promise<Buffer> {
  await show(page)
  // Toasts go and charts grow.
  await page.waitForTimeout(3000)
  return page.screenshot()
}

async function lookUpWord(page: Page): Promise<void> {
  await page.goto(`/#/epub/${BOOKS.length}`)
  await bookIsShown(page)
  const { x, y } = await wordBox(page, 'Every evening', 'ferry')
  await page.mouse.click(x, y)
  await lookupPanel(page).waitFor()
}

/** Sample cards with two months of reviews; from here on the app is dark. */
async function seedStudyHistory(page: Page): Promise<void> {
  const { decks, cards, stagedWords, settings } = makeStudyDecks()
  const random = createRandom()
  // `least` can come up and `most` cannot, as long as random() stays below 1: between(2, 40) gives
  // 2 to 39.
  const between = (least: number, most: number) => least + Math.floor(random() * (most - least))
  const now = Date.now()
  const reviewed = cards.find(({ type }) => type === CardType.Review)!
  // Copies of one review card, with ids from 10,000 up to keep them apart from the sample cards.
  // The nested draw for the due date favours near days: the upper bound is itself random, and when
  // it is 2 the card is due tomorrow.
  const waiting = Array.from({ length: 400 }, (_, index) => ({
    ...reviewed,
    id: 10_000 + index,
    interval: between(2, 40) * SEC_PER_DAY,
    nextReviewAt: addDays(now, between(1, between(2, 30))),
  }))
  // Starts with yesterday, as `ago` is 0 there, and goes back 60 days. Today gets the session
  // record below instead.
  const days = Array.from({ length: 60 }, (_, ago) => ({
    key: `daily_${dateKey(addDays(now, -1 - ago))}`,
    value: JSON.stringify({
      totalLearned: between(20, 60),
      newLearned: between(5, 15),
      studyTime: between(600, 1200),
      newCardTime: 300,
      retention: between(84, 97) / 100,
      retentionReviews: between(15, 45),
    }),
  }))
  const session = {
    key: `session_${dateKey(now)}`,
    value: JSON.stringify({ T_session: 840, sessionDate: dateKey(now) }),
  }
  // Today's reviews, for 25 of the copied cards: two with ease 0 and an interval of 300 seconds,
  // the other 23 with ease 3 and four days.
  const revlogs = waiting.slice(0, 25).map(({ id }, index) => ({
    cardId: id,
    ease: index < 2 ? 0 : 3,
    interval: index < 2 ? 300 : 4 * SEC_PER_DAY,
    lastInterval: 2 * SEC_PER_DAY,
    easeFactor: 2.5,
    reviewAt: now,
  }))
  await putRecords(page, {
    decks,
    cards: [...cards, ...waiting],
    stagedWords,
    revlogs,
    settings: [...settings, ...days, session],
  })
  await page.evaluate(() => localStorage.setItem('vesk_theme', 'dark'))
  // The later page changes touch only the part after "#", which loads no new document; the reload
  // makes the app start again with the new theme and records.
  await page.reload()
}

async function turnCard(page: Page): Promise<void> {
  await page.goto('/#/study')
  await button(page, /轻触屏幕查看释义/).click()
}
