/*
 * Runs the home, deck, statistics, difficult-word board and custom review pages in a browser and
 * checks the figures they show. Except for the empty-app test, the tests write records into
 * storage through openWith or openWithRecords before reading the pages. The clock is set to NOW
 * first, so due dates, streaks and reading days are counted from the same moment. HISTORY is the
 * shared data set, and many expected texts are sums over it, so changing one of its records means
 * recounting them in several tests. Some tests also read the records back, to show what an action
 * left in storage.
 */
import { expect, type Page, test } from '@playwright/test'
import { buildSummaryHtml } from '../../src/db/cards/cardSummary'
import { type Card, CardType, type Deck, SEC_PER_DAY } from '../../src/db/records'
import { addDays, dateKey } from '../../src/utils/time/days'
import { makeCard } from '../fixtures/card'
import { becomePhone, pressBack } from '../fixtures/phone'
import { readRecords, type StoredRecords } from '../fixtures/storedRecords'
import { chooseInDeckMenu } from './steps/decks'
import { button } from './steps/locators'
import { openWithRecords } from './steps/start'

/**
 * Given without a zone, so this is nine in the morning local time. The day offsets, the weekday
 * names and the jump past midnight below depend on it.
 */
const NOW = new Date('2024-05-10T09:00').getTime()
const day = (offset: number) => addDays(NOW, offset)

const deck = (id: number, name: string, source: Deck['source'], parentId?: number) =>
  ({ id, name, source, parentId, description: '', createdAt: id }) satisfies Deck

/**
 * dueIn counts whole days from NOW, so 0 is due at the very moment the clock starts. The back is
 * built by the app's own summary builder, and the board test later finds its text 的释义 there.
 */
const reviewCard = (id: number, word: string, dueIn: number): Card =>
  makeCard({
    id,
    word,
    front: word,
    back: buildSummaryHtml({ word, definitions: [{ pos: 'n.', text: `${word} 的释义` }] }),
    type: CardType.Review,
    interval: 3 * SEC_PER_DAY,
    nextReviewAt: day(dueIn),
  })

/**
 * An ease of 0 stands for a forgotten card and gets an interval of 60, other values get three
 * days. The review lies one second before nine o'clock on its day, so a review with offset 0 is
 * already past when the clock starts at NOW.
 */
const review = (cardId: number, offset: number, ease: number) => ({
  cardId,
  ease,
  interval: ease === 0 ? 60 : 3 * SEC_PER_DAY,
  lastInterval: SEC_PER_DAY,
  easeFactor: 2.5,
  reviewAt: day(offset) - 1000,
})

const setting = (key: string, value: object) => ({ key, value: JSON.stringify(value) })
/**
 * Fractions of a minute are allowed: 3.6 minutes become 216,000 ms, which the home shows as 3 of
 * 5, rounded down.
 */
const reading = (offset: number, minutes: number) => ({
  bookId: 1,
  dateKey: dateKey(day(offset)),
  totalMs: minutes * 60_000,
})

/**
 * Fifteen cards, five of them last reviewed on each of the last three days. Before that the first
 * was forgotten four times, the second three times and the third twice.
 */
const cards = Array.from({ length: 15 }, (_, i) =>
  reviewCard(i + 1, ['harpoon', 'ambergris', 'squall'][i] ?? `word${i}`, i < 4 ? 0 : (i % 2) + 1),
)
/**
 * The nine forgotten reviews of day -9 and the fifteen good ones make 24 reviews on four different
 * days. Cards 1 to 5 were reviewed on day -2, 6 to 10 yesterday and 11 to 15 today. Cards 1 to 4
 * are due now; of the other eleven, six are due tomorrow and five the day after. Card 16 is the
 * only new one. The daily settings add up to 5 + 7 = 12 learned cards on two days.
 */
const HISTORY: StoredRecords = {
  decks: [deck(1, 'Moby-Dick', 'book')],
  cards: [...cards, makeCard({ id: 16 })],
  revlogs: [
    ...[1, 1, 1, 1, 2, 2, 2, 3, 3].map((id) => review(id, -9, 0)),
    ...cards.map(({ id }, i) => review(id, Math.floor(i / 5) - 2, 3)),
  ],
  readingSessions: [reading(-2, 5), reading(-1, 30), reading(0, 3.6)],
  settings: [
    setting('daily_2024-05-09', { totalLearned: 5, retention: 0.8, retentionReviews: 5 }),
    setting('daily_2024-05-10', { totalLearned: 7, studyTime: 3660 }),
    setting('hard_word_board_today', { date: '2024-05-09', ranks: { 2: 1, 1: 2 } }),
  ],
}

async function openWith(page: Page, tables: StoredRecords, path = '/') {
  // The clock has to be in place before the app loads, or the app would take its first dates from
  // the real day. Installing it is also what lets a test move time forward later.
  await page.clock.install({ time: NOW })
  await openWithRecords(page, path, tables)
}

test('an empty app leads from the home to a first wordbook', async ({ page }) => {
  await page.goto('/')
  await expect(page.getByText('尚未开始打卡')).toBeVisible()
  await expect(page.getByText('测一测你的词汇量')).toBeVisible()
  await button(page, '去选择牌组').click()
  await expect(button(page, '添加书籍，开始阅读')).toBeVisible()

  await button(page, /^我的词书/).click()
  await button(page, '新建词书').click()
  await expect(page.getByLabel('词书名称')).toBeFocused()
  // The spaces around the name are typed on purpose: the message and the deck list must show it
  // trimmed.
  await page.keyboard.type(' CET-6 ')
  await page.keyboard.press('Enter')
  await expect(page.getByText('已创建「CET-6」')).toBeVisible()
  await chooseInDeckMenu(page, 'CET-6', '切换学习')
  await expect(page.getByText('已切换到「CET-6」')).toBeVisible()
  await button(page, '返回').click()
  await expect(button(page, '展开封面（CET-6）')).toBeVisible()
  await expect(button(page, '暂无卡片')).toBeDisabled()
})

test('decks are expanded, renamed and deleted', async ({ page }) => {
  await becomePhone(page)
  const decks = [
    deck(1, 'Pack', 'import'),
    deck(2, 'Pack::Unit 1', 'import', 1),
    deck(3, 'GRE', 'custom'),
    deck(4, 'TOEFL', 'custom'),
  ]
  // The child deck gets one review card that is due and one new card, which its row shows as 1/2.
  // Card 3 is alone in GRE and has to vanish together with that deck.
  const stored = [
    { ...cards[0]!, deckId: 2 },
    makeCard({ id: 2, deckId: 2 }),
    makeCard({ id: 3, deckId: 3 }),
  ]
  await openWith(page, { decks, cards: stored }, '/decks')
  await button(page, '展开 1 个子牌组').click()
  await expect(button(page, 'Unit 1 1/2')).toBeVisible()
  await button(page, '更多操作').click()
  // Going back undoes one layer at a time. The first press closes only the menu and leaves the
  // child deck visible, the second folds the parent deck.
  await pressBack(page)
  await expect(page.getByRole('menu')).toBeHidden()
  await expect(button(page, 'Unit 1 1/2')).toBeVisible()
  await pressBack(page)
  await expect(button(page, 'Unit 1 1/2')).toBeHidden()

  await button(page, /^我的词书/).click()
  await chooseInDeckMenu(page, 'GRE', '重命名')
  await expect(page.getByLabel('词书名称')).toBeFocused()
  // TOEFL is already taken by deck 4, so saving must be refused and the field must stay open for
  // another name.
  await page.keyboard.type('TOEFL')
  await button(page, '保存').click()
  await expect(page.getByText('已存在同名词书，换个名字试试')).toBeVisible()
  await page.getByRole('textbox').fill('IELTS')
  await button(page, '保存').click()
  await expect(page.getByText('已重命名为「IELTS」')).toBeVisible()

  await chooseInDeckMenu(page, 'IELTS', '删除')
  // The first choice of 删除 only turns the item into a question. After five seconds without an
  // answer it must read 删除 again. The exact match proves this, since a loose one would also find
  // 确认删除？.
  await page.clock.fastForward(5000)
  await page.getByRole('menuitem', { name: '删除', exact: true }).click()
  await page.getByRole('menuitem', { name: '确认删除？' }).click()
  await expect(page.getByRole('listitem')).toHaveText([/TOEFL/])
  // Card 3 went with its deck, while the two cards of the imported child deck stay.
  expect(await readRecords(page, 'cards')).toMatchObject([{ id: 1 }, { id: 2 }])
})

test('the home and the statistics agree with the history', async ({ page }) => {
  await becomePhone(page)
  await openWith(page, HISTORY)
  // The two days before today have five reviews and at least five minutes of reading each. Today
  // has its five reviews but only 3.6 minutes, so it does not count yet, and does not break the
  // streak either.
  await expect(page.getByText('连续 2 天')).toBeVisible()
  await expect(page.locator('.home-streak')).toContainText('闪卡 5/5阅读 3/5')
  const hardest = button(page, '查看难词诊所')
  await expect(hardest).toHaveAccessibleDescription('最困难 harpoon 重来 4 次')
  await expect(button(page, '查看学习统计')).toContainText('12 张 · 2 天')
  await expect(button(page, '开始学习 · 先复习 4 张')).toBeEnabled()

  await button(page, '查看学习统计').click()
  const section = (name: string) => page.getByRole('region', { name })
  // The study time of 3660 seconds in today's daily setting is 61 minutes. Today's five reviews
  // were all remembered, hence 100%.
  await expect(section('今日概览')).toContainText('1 小时 1 分钟学习时间100%')
  await expect(section('未来到期')).toContainText('未来 30 天共 11 张')
  await expect(section('卡片分布')).toContainText(/新卡 1.*年轻 15.*总计 16 张/)
  // Yesterday's reviews in the log were all remembered, yet 80% is expected: the retention stored
  // in that day's daily setting is what counts. The text runs together 昨天, 5 reviews and 80%.
  await expect(section('保留率').getByRole('listitem').first()).toHaveText('昨天580%')
  await expect(section('复习热力图')).toContainText('总计 24 次复习 · 活跃 4 天')

  await button(page, '5月12日 · 周日，5 张待复习，点击查看').click()
  // The pattern wants a name of the form word plus number. That loses nothing here, because
  // harpoon, ambergris and squall are due today and not on the two days that are opened.
  const rows = button(page, /^word\d+，牌组 Moby-Dick，复习，间隔 3 天/)
  await expect(rows).toHaveCount(5)
  await button(page, '5/11 周六，6 张待复习').click()
  await expect(rows).toHaveCount(6)
  await rows.first().click()
  const sheets = page.getByRole('dialog')
  // Two sheets lie over the statistics, the day's list and the card. Each press of back closes one
  // while the address stays; only the third, with no sheet left, leads to the home.
  for (const open of [2, 1, 0]) {
    await expect(sheets).toHaveCount(open)
    await expect(page).toHaveURL(/#\/stats$/)
    await pressBack(page)
  }
  await expect(page).toHaveURL(/#\/$/)
})

test('neither midnight nor a deleted deck takes anything from the history', async ({ page }) => {
  // Five minutes today instead of 3.6 complete the day, so the streak is 3 here and not 2.
  const readingSessions = [reading(-2, 5), reading(-1, 30), reading(0, 5)]
  await openWith(page, { ...HISTORY, readingSessions }, '/decks')
  await chooseInDeckMenu(page, 'Moby-Dick', '删除')
  await page.getByRole('menuitem', { name: '确认删除？' }).click()
  await button(page, '返回').click()
  const streak = page.locator('.home-streak')
  await expect(streak).toHaveText('连续 3 天闪卡 5/5阅读 5/5')
  await expect(button(page, '查看学习统计')).toContainText('12 张 · 2 天')

  // From 09:00 this leads to 00:10 on the next day. The counters of the day start again at 0, but
  // the streak keeps its three days, as the new day can still be completed.
  await page.clock.fastForward('15:10:00')
  await expect(streak).toHaveText('连续 3 天闪卡 0/5阅读 0/5')
  await expect(button(page, '查看学习统计')).toContainText('12 张 · 2 天')
  await button(page, '查看学习统计').click()
  const heatmap = page.getByRole('region', { name: '复习热力图' })
  await expect(heatmap).toContainText('总计 24 次复习 · 活跃 4 天')
})

test('the board shows its moves and starts a review that rates nothing', async ({ page }) => {
  await openWith(page, HISTORY, '/review-stats')
  // The stored ranks are those of yesterday: card 2 was first and card 1 second. By failures the
  // order is now 4, 3, 2, so harpoon rises by one, ambergris falls by one and squall is new.
  await expect(page.getByText('较昨日 1 升 · 1 降 · 1 新进')).toBeVisible()
  const rows = page.locator('.board-row')
  // The fractions are failures over reviews: harpoon was forgotten four times and remembered once,
  // which gives 4/5.
  await expect(rows).toHaveText([/^1↑1harpoon4\/5\(80%\)/, /^2↓1ambergris3\/4/, /^3NEWsquall2\/3/])
  await rows.first().click()
  await expect(rows.first()).toContainText('n.harpoon 的释义')
  const field = page.getByRole('textbox', { name: '显示' })
  await field.clear()
  // Typed key by key, so the field is empty at first and then holds 1. A field that corrected
  // these values on the way would not end at 12. Only three words are on the board, so the button
  // offers 3.
  await field.pressSequentially('12')
  await expect(field).toHaveValue('12')
  await button(page, '开始复习（前 3 张）').click()

  // Checks counter and word before it answers, so a card that was skipped or answered twice fails
  // at the next call.
  const answer = async (word: string, counter: string, label: string) => {
    await expect(page.getByRole('heading', { name: counter })).toBeVisible()
    await expect(page.getByRole('heading', { name: word })).toBeVisible()
    await page.getByText('轻触屏幕查看释义').click()
    // The second tap of a double tap must not answer the next card.
    await button(page, label).evaluate((key: HTMLElement) => {
      key.click()
      key.click()
    })
  }
  await answer('harpoon', '0 / 3', '记住')
  await answer('ambergris', '1 / 3', '重来')
  await expect(page.getByRole('heading', { name: 'squall' })).toBeVisible()
  // Undoing brings ambergris back with the counter at 1 / 3, as if it had not been answered.
  await button(page, '撤回上次评分').click()
  await answer('ambergris', '1 / 3', '重来')
  // A miss puts the card behind the others and starts the counter over: squall and ambergris are
  // left, so it goes 0 / 2, 1 / 2, and the closing message speaks of two cards.
  await answer('squall', '0 / 2', '记住')
  await answer('ambergris', '1 / 2', '记住')
  await expect(page.getByText('已完成本次全部 2 张卡片')).toBeVisible()
  // The practice must leave no trace: the log keeps its 24 entries and the cards equal the stored
  // ones, due dates included.
  expect(await readRecords(page, 'revlogs')).toHaveLength(24)
  expect(await readRecords(page, 'cards')).toEqual(HISTORY.cards)

  await button(page, '返回').click()
  await expect(rows).toHaveCount(3)
  await button(page, '返回').click()
  await expect(page).toHaveURL(/#\/$/)
})

test('a card edited during a custom review is shown as saved', async ({ page }) => {
  await becomePhone(page)
  await openWith(page, HISTORY, '/custom-review')
  await button(page, '编辑卡片').click()
  await page.getByRole('textbox', { name: '笔记' }).fill('捕鲸用的')
  // With an unsaved note, going back must ask first. Choosing to go on editing has to keep the
  // text, which is then saved.
  await pressBack(page)
  await button(page, '继续编辑').click()
  await button(page, '保存').click()
  await expect(page.getByRole('dialog')).toBeHidden()
  await page.getByText('轻触屏幕查看释义').click()
  await expect(page.getByText('捕鲸用的')).toBeVisible()
})

test.describe('on a touch screen', () => {
  // Playwright refuses tap() in a context without touch.
  test.use({ hasTouch: true })

  test('a finger pulls the cover open, and a tap on the grabber or the wheel shuts it', async ({
    page,
  }) => {
    await openWith(page, HISTORY)
    await button(page, '查看学习统计').waitFor()
    const session = await page.context().newCDPSession(page)
    // Sends raw touch events, because tap() cannot drag. A touchEnd is sent without points, since
    // no finger is left on the screen.
    const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...ys: number[]) =>
      session.send('Input.dispatchTouchEvent', {
        type,
        touchPoints: ys.map((y) => ({ x: 200, y })),
      })
    const stageHeight = async () => (await page.locator('.home-stage').boundingBox())?.height
    // Touch events keep going to the element on which the touch began, so this is the one to
    // remove during the drag.
    const touched = await page.evaluateHandle(() => document.elementFromPoint(200, 280))
    await touch('touchStart', 280)
    for (const y of [320, 380, 466]) await touch('touchMove', y)
    // The cover is 132 high when shut and follows the finger one to one: from 280 to 466 is 186.
    // On release it goes on to its full 380.
    await expect.poll(stageHeight).toBe(132 + 186)
    // As a skeleton does when its figures arrive.
    await touched.evaluate((element) => element!.remove())
    await touch('touchEnd')
    await expect.poll(stageHeight).toBe(380)
    await expect(button(page, '打开牌组 Moby-Dick')).toContainText('4待复习1新卡共 16 张')

    await button(page, '收起封面').tap()
    await expect.poll(stageHeight).toBe(132)
    await expect(page.locator('.home')).toHaveAttribute('data-cover', 'collapsed')

    await button(page, '展开封面').tap()
    await expect.poll(stageHeight).toBe(380)
    // The wheel turns wherever the mouse is, so the pointer has to be over the cover first.
    await page.mouse.move(200, 280)
    await page.mouse.wheel(0, 120)
    await expect.poll(stageHeight).toBe(132)
  })
})
