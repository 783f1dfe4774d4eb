/*
 * Follows one vocabulary total through the app's pages in a browser: a test sets it, spot checks,
 * card reviews and reading move it, and the profile, the change log and home must agree on it.
 * Some tests build the total up through the pages, others start from records put into storage. The
 * rest covers damaged records, a failed save, a low window, double taps, and the paging and back
 * steps of the log.
 */
import { expect, type Page, test } from '@playwright/test'
import { CardType, SEC_PER_DAY, type VocabChangeBatch } from '../../src/db/records'
import { addDays } from '../../src/utils/time/days'
import { makeCard } from '../fixtures/card'
import { wordOfRank } from '../fixtures/frequencyTable'
import { becomePhone, pressBack } from '../fixtures/phone'
import { putRecords, readRecords } from '../fixtures/storedRecords'
import { button } from './steps/locators'
import { openWithRecords } from './steps/start'
import { rate } from './steps/study'
import { answerAll, answerWord } from './steps/vocabulary'

const TESTED = {
  key: 'vocab_test_latest',
  value: JSON.stringify({ date: '2024-05-01', estimateSize: 3000 }),
}

const grouped = (total: number) => total.toLocaleString('zh-CN')

/** Starts and ends on the profile. */
async function expectTotal(page: Page, total: number) {
  await expect(page.locator('.vprofile-total')).toHaveText(grouped(total))
  await button(page, '词汇足迹').click()
  await expect(page.locator('.vlog-pill')).toContainText(`累计 ${grouped(total)}`)
  await button(page, '返回').click()
}

async function swipe(page: Page, distance: number) {
  await page.waitForTimeout(300)
  await page.locator('.spot-card[data-depth="0"]:not([inert])').hover()
  await page.mouse.down()
  await page.mouse.move(195 + distance, 420, { steps: 6 })
  // A positive distance means known, a negative one unknown. The verdict is checked while the
  // button is still held, so the card is let go after the page has taken in the drag and its
  // direction.
  await expect(page.locator(`.spot-verdicts [data-known="${distance > 0}"]`)).toHaveCSS(
    'opacity',
    '1',
  )
  await page.mouse.up()
}

test('test, profile, spot check, change log and home agree, also after a second test', async ({
  page,
}) => {
  await page.goto('/#/vocabulary-profile')
  await button(page, '测一测词汇量').click()
  await button(page, '开始测试').click()
  const first = await answerAll(page, 4)
  await button(page, '查看档案').click()
  await expectTotal(page, first)

  await button(page, '词汇体检').click()
  await button(page, '10 词').click()
  await button(page, '开始体检').click()
  await swipe(page, -150)
  await swipe(page, 150)
  await expect(page.getByText('2 / 10')).toBeVisible()
  // One swipe and the first two of these eight answers are unknown, three of ten in all, hence
  // first - 3 below.
  for (let word = 0; word < 8; word++) await answerWord(page, word < 2 ? '左滑不认识' : '右滑认识')
  await expect(page.locator('.spot-totals')).toHaveText(
    `${grouped(first)} →${grouped(first - 3)}-3`,
  )
  await button(page, '返回档案').click()
  await expectTotal(page, first - 3)

  // So much smaller a baseline leaves out words whose answers have been counted already.
  await button(page, '重新测试词汇量 →').click()
  await button(page, '开始测试').click()
  const second = await answerAll(page, 0)
  expect(second).toBeLessThan(first)
  await button(page, '查看档案').click()
  // The new test replaces the baseline outright: the 3 words lost in the spot check are not taken
  // off again.
  await expectTotal(page, second)
  await button(page, '返回').click()
  await expect(button(page, '查看词汇量档案')).toContainText(grouped(second))
  const batches = await readRecords<VocabChangeBatch>(page, 'vocabChangeLog')
  expect(batches.map(({ source }) => source)).toEqual(['mle_test', 'spot_check', 'mle_test'])
})

/** One card, which the next good rating shows to be mastered. */
function nearlyMastered() {
  // In seconds, while the review times are in milliseconds, hence the factor 1000 below. The card
  // was last reviewed 90 days ago and fell due a second ago, so it can be studied at once.
  const interval = 90 * SEC_PER_DAY
  const card = makeCard({
    id: 1,
    word: 'harpoon',
    front: '[sound:harpoon.mp3]harpoon',
    type: CardType.Review,
    interval,
    stability: 90,
    difficulty: 3,
    lastReviewAt: Date.now() - interval * 1000,
    nextReviewAt: Date.now() - 1000,
  })
  const decks = [{ id: 1, name: 'Whales', source: 'book', description: '', createdAt: 1 }]
  return { settings: [TESTED], decks, cards: [card] }
}

test('the open home soon shows the words of a short study, also in another tab', async ({
  page,
  context,
}) => {
  // Must come before the page opens, so that its timers run on the clock which the test moves.
  await context.clock.install()
  await openWithRecords(page, '/', nearlyMastered())
  const total = (tab: Page) => button(tab, '查看词汇量档案')
  await expect(total(page)).toContainText('3,000')
  await page.clock.runFor(2000)
  const other = await context.newPage()
  await other.goto('/#/study')
  await rate(other, '简单')
  await other.getByText('当前牌组已无待复习卡片').waitFor()
  // Home is neither reloaded nor touched: the jump of a minute lets its due timers fire, and it
  // has to pick up what the other tab stored.
  await page.clock.fastForward(60_000)
  await expect(total(page)).toContainText('3,001')
})

test('studying and reading move the total', async ({ page }) => {
  await openWithRecords(page, '/vocabulary-profile', nearlyMastered())
  await expect(page.locator('.vprofile-total')).toHaveText('3,000')

  await page.goto('/#/study')
  await rate(page, '简单')
  await page.getByText('当前牌组已无待复习卡片').waitFor()
  // Three units hold the same two words, which count once each: 2 from reading and 1 from the card
  // make the +3 below.
  const unit = { bookId: 1, sectionHref: 'one', lemmas: ['squall', 'mast'], visibleAt: Date.now() }
  await putRecords(page, {
    readingExposureUnits: ['a', 'b', 'c'].map((unitKey) => ({ ...unit, unitKey })),
  })
  await page.goto('/#/')
  // Going to another hash keeps the document, so a reload is needed for the app to start anew with
  // the records just put into storage.
  await page.reload()
  await expect(button(page, '查看词汇量档案')).toHaveText(/7日 \+3.*3,003/)
  await button(page, '查看词汇量档案').click()
  await button(page, '词汇足迹').click()
  await expect(page.locator('.vlog-pill')).toHaveText('今天+3累计 3,003')
  await expect(page.locator('.vlog-calendar [aria-pressed="true"]')).toContainText('+3')
  await button(page, '阅读').click()
  // The filter narrows the day's figure to reading, while the running total stays whole.
  await expect(page.locator('.vlog-pill')).toHaveText('今天+2累计 3,003')
  await button(page, '阅读').click()
  await button(page, /^复习新增/).click()
  await expect(page.locator('.vlog-words')).toHaveText('+harpoon')
})

test('in a low window a word is in sight together with its answers', async ({ page }) => {
  await page.setViewportSize({ width: 320, height: 256 })
  await page.goto('/#/vocab-test')
  await button(page, '开始测试').click()
  await button(page, '认识').click()
  await expect(page.getByText('1 / 40')).toBeAttached()
  // The click has scrolled the answer button into view if need be, so a word wholly in the window
  // now shows that both fit together.
  await expect(page.locator('.vtest-word')).toBeInViewport({ ratio: 1 })
})

test('damaged records do not block a test, and a failed save is not called saved', async ({
  page,
}) => {
  const damaged = ['vocab_test_latest', 'vocab_test_history', 'vocab_status_snapshot']
  const settings = damaged.map((key) => ({ key, value: '{"broken' }))
  settings.push({ key: 'vocab_snapshot_total', value: '7000' })
  // returnTo decides where 返回书籍 leads, and the last check has to start on the profile.
  await openWithRecords(page, `/vocab-test?returnTo=${encodeURIComponent('/vocabulary-profile')}`, {
    settings,
  })
  await button(page, '开始测试').click()
  // Makes the next save of the test result fail, once: the real put is restored before the throw,
  // so the repeated test can be stored. Other records pass through, with this kept as the store
  // they belong to.
  await page.evaluate(() => {
    const { put } = IDBObjectStore.prototype
    IDBObjectStore.prototype.put = function (value, key) {
      if (value.key !== 'vocab_test_latest') return put.call(this, value, key)
      IDBObjectStore.prototype.put = put
      throw new DOMException('The disk is full', 'QuotaExceededError')
    }
  })
  await answerAll(page, 40)
  await expect(page.getByText('假词命中 6/6')).toBeVisible()
  await expect(page.getByRole('alert')).toHaveText('测试结果保存失败，请重试')

  await button(page, '重新测试').click()
  const total = await answerAll(page, 4)
  await expect(page.getByText('测试结果已存为档案基准')).toBeVisible()
  await button(page, '返回书籍').click()
  await expectTotal(page, total)
})

test('a double tap answers one word only, and the way back ends an endless spot check', async ({
  page,
}) => {
  await openWithRecords(page, '/vocab-spot-check?mode=infinite', { settings: [TESTED] })
  for (const answer of ['右滑认识', '左滑不认识']) await answerWord(page, answer)
  await page.waitForTimeout(300)
  // Two answers and this double tap make 3 words, 2 of them known. Counting both taps would give 3
  // / 4.
  await button(page, '右滑认识').dblclick()
  await button(page, '退出体检').click()
  await expect(page.locator('.spot-score')).toHaveText('2 / 3 认识')
  await button(page, '再来一轮').click()
  await expect(page.getByText('已测 0 词')).toBeVisible()
  // With no word answered, leaving goes straight to the profile, where the one unknown word of the
  // first round has turned 3,000 into 2,999.
  await button(page, '退出体检').click()
  await expect(page.locator('.vprofile-total')).toHaveText('2,999')
})

test('the change log is filtered, paged and left step by step', async ({ page }) => {
  const vocabChangeLog = Array.from({ length: 40 }, (_, day) => {
    const lemmas = Array.from({ length: day === 0 ? 450 : 1 }, (_, i) => wordOfRank(i))
    const { length: count } = lemmas
    const change = { source: 'review', changeType: 'again', direction: -1, netChange: -count }
    // Keeps the totals consistent back in time: day 1 ends at 1350 and day 0 takes off 450,
    // leaving 900. Day 2 ends at 1351, from which day 1 takes one word.
    const totalAfter = day === 0 ? 900 : 1349 + day
    return { ...change, timestamp: addDays(Date.now(), -day), lemmas, count, totalAfter }
  })
  await becomePhone(page)
  await openWithRecords(page, '/vocab-change-log', { vocabChangeLog })
  await expect(page.locator('.vlog-pill')).toHaveText('今天-450累计 900')
  await button(page, '测试').click()
  await expect(page.getByText('没有测试足迹')).toBeVisible()
  await expect(page.locator('.vlog-pill')).toHaveText('今天0累计 900')
  await button(page, '复习').click()
  await button(page, /^复习扣除/).click()
  await page.getByRole('link', { name: '查看全部 450 词 →' }).click()
  await expect(page.getByText('已显示 200 / 450 词')).toBeAttached()
  // One scroll may load just a part of the rest and push the footer away, so scrolling repeats
  // until the footer gives the full count. The short timeout keeps a failed attempt brief.
  await expect(async () => {
    await page.getByText(/^(已显示|共) /).scrollIntoViewIfNeeded()
    await expect(page.getByText('共 450 词')).toBeVisible({ timeout: 500 })
  }).toPass()
  await pressBack(page)

  await button(page, /^复习扣除/).click()
  await pressBack(page)
  await expect(page.locator('.vlog-words')).toBeHidden()
  // The step before hid the words, this one stays within the log, and the last one below leaves
  // for the profile.
  await pressBack(page)
  const days = page.locator('.vlog-day')
  await expect(days).toHaveCount(30)
  // The first 30 days are there at once; bringing the last of them into view loads the other 10.
  await days.last().scrollIntoViewIfNeeded()
  await expect(days).toHaveCount(40)
  await pressBack(page)
  await expect(page).toHaveURL(/vocabulary-profile$/)
})
