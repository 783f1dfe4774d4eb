/*
 * Follows the daily short from the request for it, through reading and the quiz, to the judgments
 * and review logs it leaves. Cards and logs are put straight into storage, the page is then worked
 * by its visible names, and the stored tables are read back. startWithHardCards must run before
 * generateSignedIn, which presses a button on the page the former leaves open.
 */
import { setTimeout } from 'node:timers/promises'
import { expect, type Page, test } from '@playwright/test'
import { type ArticleJudgment, CardType, type RevlogEntry } from '../../src/db/records'
import { DAY_MS } from '../../src/utils/time/days'
import { makeCard } from '../fixtures/card'
import { putRecords, readRecords } from '../fixtures/storedRecords'
import { signIn } from './steps/lookup'
import { bookIsShown, visibleText } from './steps/reading'

/**
 * Card ids follow this order from 1: harbor 1, lantern 2, meadow 3. The checks on cardId rely on
 * it.
 */
const HARD_WORDS = ['harbor', 'lantern', 'meadow']

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })

async function startWithHardCards(page: Page): Promise<void> {
  await page.goto('/#/shorts')
  // Shows that the app is up before rows are written to its storage, and that the feature is still
  // off.
  await expect(page.getByText('未开启')).toBeVisible()
  const lastReviewAt = Date.now() - 2 * DAY_MS
  const learned = { type: CardType.Review, interval: 3, stability: 3, lapses: 3, lastReviewAt }
  const cards = HARD_WORDS.map((front, at) =>
    makeCard({ ...learned, id: at + 1, front, nextReviewAt: Date.now() + DAY_MS }),
  )
  // Nine logs, three for each card, at two, three and four days ago. They carry no source, so the
  // later filter on 'article' leaves them out.
  const revlogs = cards.flatMap(({ id }) =>
    [0, 1, 2].map((ago) => ({
      cardId: id,
      deckId: 1,
      ease: 0,
      reviewAt: lastReviewAt - ago * DAY_MS,
    })),
  )
  await putRecords(page, { cards, revlogs })
}

async function generateSignedIn(page: Page): Promise<void> {
  await button(page, '开启并生成今日短文').click()
  await button(page, '去登录').click()
  await expect(page.getByLabel('邮箱', { exact: true })).toBeVisible()
  await page.goto('/#/settings/account?mode=login&expand=1')
  // A new hash alone keeps the document, so the reload starts the app afresh. The wish for a short
  // must outlast it, as no button asks again after the sign-in.
  await page.reload()
  await signIn(page)
  await page.goto('/#/shorts')
  await bookIsShown(page)
}

test('a short is written, read and judged, and the missed cards are rated once', async ({
  page,
}) => {
  await startWithHardCards(page)
  await generateSignedIn(page)
  expect(await visibleText(page)).toContain('the word harbor')
  const chapter = page.frameLocator('.reader-root iframe').first().frameLocator('iframe').first()
  await chapter.getByText('测一测这 3 个词').click()

  await expect(page.getByRole('heading', { name: 'harbor' })).toBeVisible()
  await button(page, 'wrong meaning 1').click()
  await button(page, '第 2 题').click()
  await button(page, '看不懂英文？看中文释义').click()
  // Both clicks may count as one answer only. Harbor's wrong pick still waits for a verdict, so
  // lantern alone makes the counter 1 / 3.
  await button(page, '正确释义').dblclick({ delay: 100 })
  await expect(page.getByText('已答 1 / 3')).toBeVisible()
  await expect(button(page, 'the right meaning')).toBeEnabled()
  await page.reload()
  await button(page, 'wrong meaning 2').click()
  // The second half of a double tap, on a verdict that has scrolled under the finger.
  await button(page, '其实认识，只是没选对').dispatchEvent('click', { detail: 2 })
  // Had the click with detail 2 been accepted, card 1 would be logged with ease 2, as card 3 is,
  // and not with 0.
  await button(page, '我确实不认识').click()
  await expect(page.getByRole('heading', { name: 'meadow' })).toBeVisible()
  await button(page, 'wrong meaning 3').click()
  await button(page, '其实认识，只是没选对').click()
  await expect(page.getByText('答对 1 · 答错 2')).toBeVisible()
  await button(page, '返回书架').click()
  await expect(button(page, /^今日短文：/)).toContainText('已完成')

  await page.reload()
  await expect
    .poll(() => readRecords<ArticleJudgment>(page, 'articleJudgments'))
    .toMatchObject([
      { lemma: 'lantern', assisted: true, applied: 1 },
      { lemma: 'harbor', assisted: false, applied: 1 },
      { lemma: 'meadow', applied: 1 },
    ])
  // Lantern was answered rightly and leaves no log. Harbor, admitted as unknown, gets ease 0, and
  // meadow, claimed as known, gets 2. The array must match in length too, so a second rating after
  // the reload would fail here.
  const logs = await readRecords<RevlogEntry>(page, 'revlogs')
  expect(logs.filter(({ source }) => source === 'article')).toMatchObject([
    { cardId: 1, ease: 0 },
    { cardId: 3, ease: 2 },
  ])
})

test('tabs left open over midnight have the next short written by itself, and once', async ({
  page,
  context,
}) => {
  await startWithHardCards(page)
  await generateSignedIn(page)
  const other = await context.newPage()
  for (const tab of [other, page]) {
    await tab.goto('/#/bookshelf')
    await button(tab, /^短文$/).click()
  }
  // Counting starts after the first short is written, so only requests for the new day are seen,
  // from either tab.
  let requests = 0
  await context.route('**/v1/ai/story', async (route) => {
    requests += 1
    // As long as another tab may take to meet the new day.
    await setTimeout(1000)
    await route.continue()
  })
  await putRecords(page, { bookAnalysis: [{ bookId: 99, lemmaFreq: { ferry: 4 } }] })
  // The clock belongs to the whole browser context, so this one call moves both tabs to the next
  // day.
  await page.clock.setFixedTime(Date.now() + DAY_MS)
  for (const tab of [other, page]) {
    await tab.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  }
  await expect(button(page, /^往期短文：/)).toBeVisible()
  await expect
    .poll(async () => (await readRecords(page, 'articles'))[1])
    .toMatchObject({ words: ['ferry'], quizStatus: 'ready' })
  for (const tab of [other, page]) await expect(button(tab, /^今日短文：/)).toBeVisible()
  // Checked only once both tabs show the new short, since a slower tab could otherwise still send
  // its own request.
  expect(requests).toBe(1)
  await button(page, '查看全部').click()
  await expect(page.getByText(/ · \d 个词/)).toHaveCount(2)
})

test('the shelf stops asking for a sign-in that was made in the settings', async ({ page }) => {
  await startWithHardCards(page)
  await button(page, '开启并生成今日短文').click()
  await expect(button(page, '去登录')).toBeVisible()
  await page.goto('/#/settings/account?mode=login&expand=1')
  await signIn(page)
  await page.goto('/#/bookshelf')
  await expect(button(page, '今日短文')).toContainText('生成今日短文')
})

test('each reason for a missing short is named, and nothing is stored', async ({ page }) => {
  await page.goto('/#/shorts')
  await button(page, '开启并生成今日短文').click()
  await expect(page.getByText('还没有可用的难词')).toBeVisible()
  // The press above has turned the feature on. It is switched off again because startWithHardCards
  // waits for the text of the off state.
  await page.getByRole('switch').click()
  await startWithHardCards(page)

  for (const [status, code, text] of [
    [429, 'RATE_LIMITED', '短文请求过于频繁，请稍后再试'],
    [504, 'UPSTREAM_TIMEOUT', '短文生成超时，请重试'],
    [200, 'RUBBISH', '短文返回内容格式异常'],
    [503, 'AI_DISABLED', 'AI 暂不可用'],
  ] as const) {
    // Handlers pile up over the rounds, and Playwright asks the newest first, so each round gets
    // its own answer.
    await page.route('**/v1/ai/story', (route) =>
      route.fulfill({ status, json: { error: { code } } }),
    )
    await button(page, /开启并生成今日短文|重试生成/).click()
    await expect(page.locator('.daily-short-panel')).toContainText(text)
  }
  expect(await readRecords(page, 'articles')).toEqual([])
})
