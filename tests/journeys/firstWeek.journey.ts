/*
 * Plays one learner's week on a fake clock, from the vocabulary test to a backup that is restored
 * in a second browser profile. The steps build on each other and share one page, so neither their
 * order nor the screen on which each one ends can change freely. Monday's five words come from the
 * book and Tuesday's five from an imported pack, and later figures are sums of these. The values
 * returned by the steps (the tested size, the place in the book, the backup file) are compared or
 * used further on.
 */
import { type Browser, expect, type Page, test } from '@playwright/test'
import { loadNodeSqlite } from '../../scripts/nodeSqlite'
import { addDays } from '../../src/utils/time/days'
import { buildCardPack, type PackContent } from '../fixtures/cardPack'
import { confirmRestore, exportBackup, pickBackup } from './steps/backup'
import { waitForCatalog } from './steps/bookstore'
import { chooseInDeckMenu, importPack } from './steps/decks'
import { button } from './steps/locators'
import { lookupPanel, signIn } from './steps/lookup'
import {
  bookIsShown,
  clickWord,
  countInChapters,
  leaveBook,
  pressTurnKey,
  showControls,
  visibleText,
} from './steps/reading'
import { done, rate } from './steps/study'
import { answerAll } from './steps/vocabulary'

/**
 * Has no time zone, so it is nine o'clock in local time. wakeUpOn counts its days from here.
 */
const MONDAY = new Date('2026-03-16T09:00').getTime()
const BOOK = 'The Map of Small Rivers'
const OPENING = 'The letter had been pushed'
/**
 * These three and the two linked words below make the five cards that the home asks for on Monday.
 * A change in either list also changes the totals checked on Wednesday.
 */
const QUICK_CARDS = ['dawn', 'stamp', 'complaint']
const LINKED_WORDS = ['daybreak', 'sunrise']
/**
 * Five notes with one template give five cards, as the import message and the later reviews
 * expect.
 */
const PACK: PackContent = {
  fields: ['Word', 'Meaning'],
  templates: [{ front: '<h1>{{Word}}</h1>', back: '{{Meaning}}' }],
  notes: Object.entries({
    owl: '猫头鹰',
    crow: '乌鸦',
    swan: '天鹅',
    hawk: '鹰',
    wren: '鹪鹩',
  }).map((fields) => ({ guid: fields[0], fields, decks: ['Birds'] })),
}

const streak = (page: Page) => page.locator('.home-streak')
const vocabularyRow = (page: Page) => button(page, '查看词汇量档案')

test.beforeAll(({ request }) => Promise.all([waitForCatalog(request), loadNodeSqlite()]))

// Nothing is seeded and no URL is typed: every step is one that the screen offers.
test('a learner gets through the first week and takes it all to another browser', async ({
  page,
  browser,
}) => {
  test.setTimeout(900_000)
  // Errors of both browser profiles are gathered here and checked at the very end, so one of them
  // does not stop the journey.
  const uncaught: Error[] = []
  page.on('pageerror', (error) => uncaught.push(error))
  // Installed before the first page load, so the app does not start on the real time. From here
  // the clock runs on by itself between the jumps.
  await page.clock.install({ time: MONDAY })
  await page.goto('/')

  const tested = await test.step('take the vocabulary test', async () => {
    await vocabularyRow(page).click()
    await button(page, '测一测词汇量').click()
    await button(page, '开始测试').click()
    // Formatted as the home shows it, with a separator: 5000 becomes 5,000.
    const total = (await answerAll(page, 9)).toLocaleString('zh-CN')
    await button(page, '查看档案').click()
    await button(page, '返回').click()
    await expect(vocabularyRow(page)).toContainText(total)
    return total
  })

  await test.step('pick a fitting book in the bookstore', async () => {
    await button(page, '发现').click()
    const recommended = page.getByRole('region', { name: '为你推荐' })
    await recommended.getByRole('button', { name: BOOK }).click()
    await button(page, /^下载/).click()
    await button(page, '立即阅读').click()
    await bookIsShown(page)
  })

  await test.step('read with colours and glosses', async () => {
    await showControls(page)
    await button(page, '字号与排版').click()
    await button(page, '滑动').click()
    await page.getByRole('tab', { name: '标注与查词' }).click()
    await page.getByLabel('开启逐词中文释义').click()
    await button(page, '多').click()
    await button(page, '目录').click()
    await button(page, /^A Letter Without a Stamp/).click()
    await expect(page.getByRole('dialog')).toBeHidden()
    await page.locator('.chrome-tap-layer').click()
    await expect.poll(() => visibleText(page)).toContain(OPENING)
    // Both selectors need the switch on the root element as well as a marked word, so they show
    // that the setting has arrived and that the text was marked.
    for (const marks of [':root[data-tier-on~="1"] .tcl-1', ':root[data-wordwise] [data-g]'])
      await expect.poll(() => countInChapters(page, marks)).toBeGreaterThan(0)
  })

  await test.step('look words up and make quick cards', async () => {
    for (const word of QUICK_CARDS) {
      await clickWord(page, OPENING, word)
      await expect(lookupPanel(page).getByRole('heading')).toHaveText(word)
      await button(page, '加入学习').click()
      // Either label will do: the offer to undo, or the note that the word is already added.
      // Waiting for one of them keeps the selection open until the card is made.
      await button(page, /^(撤销本次添加|已加入学习)$/).waitFor()
      await button(page, '取消选词').click()
      await expect(lookupPanel(page)).toBeHidden()
    }
    await readSixMinutes(page)
  })

  await test.step('annotate a word and link it to two new ones', async () => {
    await button(page, '阅读').click()
    await button(page, '更多选项').click()
    await page.getByRole('menuitem', { name: /我的摘录/ }).click()
    await expect(page.getByRole('article')).toHaveCount(QUICK_CARDS.length)
    await page.getByRole('article').last().getByRole('button').click()
    await button(page, '编辑').click()
    for (const word of LINKED_WORDS) {
      await button(page, '添加关联').click()
      await button(page, '近义').click()
      await page.getByPlaceholder('搜索我的摘录或词典…').fill(word)
      // The word must be followed by its noun label, so a longer word that begins the same way is
      // not picked.
      await button(page, new RegExp(`^${word} n\\.`)).click()
      await expect(page.getByRole('dialog')).toBeHidden()
    }
    await page.getByRole('textbox', { name: '笔记' }).fill('天刚亮')
    await button(page, '保存').click()
    await page.getByText('已保存', { exact: true }).waitFor()
    await button(page, '返回').click()
    await expect(page.getByRole('article').last()).toContainText(/近义.*daybreak.*天刚亮/)
  })

  await test.step('make cards of the rest', async () => {
    await button(page, '待制卡 2').click()
    await expect(page.getByRole('article')).toHaveCount(LINKED_WORDS.length)
    await page.getByRole('article').last().getByRole('button').first().click()
    await button(page, '制卡').click()
    for (const word of LINKED_WORDS) {
      // Waits for the word's own heading, or the next click could still land on a meaning of the
      // word before.
      await page.getByRole('heading', { name: word, level: 1 }).waitFor()
      await button(page, /^n\./).first().click()
      await button(page, '制作卡片').click()
    }
    await button(page, '完成，返回我的摘录').click()
    await expect(page.getByRole('article')).toHaveCount(0)
    await button(page, '返回书架').click()
  })

  await test.step('Monday: learn the five words', async () => {
    await button(page, '闪卡').click()
    // Five cards are waiting, three quick ones and two linked ones. The reading goal is already
    // met by the six minutes in the book.
    await expect(streak(page)).toContainText('闪卡 0/5阅读 5/5')
    await studyAll(page, '开始学习 · 学新卡')
    await expect(streak(page)).toContainText('连续 1 天')
  })

  await test.step('Tuesday: import a card pack, learn it and read on', async () => {
    await wakeUpOn(page, 1)
    await openDecks(page)
    await button(page, /^导入\s*0/).click()
    await importPack(page, await buildCardPack(PACK))
    await page.getByText('导入完成！共 5 张卡片').waitFor()
    // Makes the pack the deck being studied, so today's new cards are the five birds. Wednesday
    // has to switch back to the books to get Monday's words.
    await chooseInDeckMenu(page, 'Birds', '切换学习')
    await button(page, '返回').click()
    await studyAll(page, '开始学习 · 学新卡')
    await continueReading(page)
    await readSixMinutes(page)
    await expect(streak(page)).toContainText('连续 2 天')
  })

  await test.step("Wednesday: review Monday's words and read on", async () => {
    await wakeUpOn(page, 2)
    await openDecks(page)
    await button(page, '全部书籍').click()
    await button(page, '返回').click()
    await studyAll(page, '开始学习 · 复习 5 张')
    await continueReading(page)
    await readSixMinutes(page)
  })

  await test.step('see streak, statistics, reading time and vocabulary move', async () => {
    const section = (name: string) => page.getByRole('region', { name })
    await expect(streak(page)).toContainText(/连续.*闪卡 5\/5阅读 5\/5/)
    // Five cards on each of three days make 15. The total below is 10, because Wednesday repeated
    // Monday's five.
    await expect(button(page, '查看学习统计')).toContainText('15 张 · 3 天')
    await button(page, '查看学习统计').click()
    await expect(section('卡片分布')).toContainText(/年轻 10.*总计 10 张/)
    // The 25 fits two ratings for each of the ten new cards and one for each of Wednesday's five
    // reviews.
    await expect(section('复习热力图')).toContainText('总计 25 次复习 · 活跃 3 天')
    await button(page, '返回').click()

    // Reading must have moved the figure away from the test's result. The pattern below asks for a
    // number that does not begin with zero, so a share of nothing would fail.
    await expect(vocabularyRow(page)).not.toContainText(tested)
    await vocabularyRow(page).click()
    await expect(section('词汇量构成')).toContainText(/[1-9]\d*\s*阅读确认/)
    await button(page, '返回').click()

    await button(page, '阅读').click()
    await button(page, '阅读统计').click()
    // Each day has a little over six minutes of turning pages. The range up to nine leaves room
    // for the clock that runs on between the jumps.
    await expect(button(page, /^(Mon|Tue|Wed)，[6-9]m$/)).toHaveCount(3)
    await button(page, '返回').click()
    await button(page, '闪卡').click()
  })

  const place = await test.step('Sunday: sign in, listen and save a sentence', async () => {
    await wakeUpOn(page, 6)
    await continueReading(page)
    const place = await visibleText(page)
    // Held at its first sentence, listening turns no page.
    await page.evaluate(() => {
      // The promise resolves, so play() seems to succeed although no sound starts or ends. This
      // has to be in place before listening begins, and a page reload would undo it.
      HTMLMediaElement.prototype.play = async () => {}
    })
    await showControls(page)
    await button(page, '登录后可朗读').click()
    await button(page, '去登录').click()
    await button(page, '登录').click()
    await signIn(page)
    // Coming back to the book is what requests the speech, so the wait is set up before that
    // click.
    const speech = page.waitForResponse('**/v1/tts/sentence?*')
    await button(page, '返回').click()
    expect((await speech).ok()).toBe(true)
    await button(page, '展开听书面板').click()
    await button(page, '存为摘录').click()
    await page.getByText('已加入我的摘录').waitFor()
    await button(page, '停止朗读').click()
    // Listening must not have moved the book. The same text is expected again after the restore,
    // in the other browser.
    await expect.poll(() => visibleText(page)).toBe(place)
    await leaveBook(page)
    return place
  })

  const backup = await test.step('export a backup with the pack due', async () => {
    await button(page, '闪卡').click()
    await openDecks(page)
    await button(page, /^导入\s*1/).click()
    // The pack was learned on Tuesday and is due by Sunday. Studying it gives the five reviews
    // that returnHome looks for in both profiles.
    await chooseInDeckMenu(page, 'Birds', '切换学习')
    await button(page, '返回').click()
    await expect(button(page, '开始学习 · 复习 5 张')).toBeVisible()
    await openDataPage(page)
    const file = await exportBackup(page)
    await returnHome(page)
    return file
  })

  await test.step('restore it in a fresh profile and go on', async () => {
    // The new profile takes over the fake time of the first. On the real date other cards would be
    // due, and the two homes could not match.
    const other = await openFreshProfile(browser, await page.evaluate(() => Date.now()))
    other.on('pageerror', (error) => uncaught.push(error))
    await openDataPage(other)
    await pickBackup(other, backup)
    await confirmRestore(other)
    await returnHome(other)
    // Both homes fill in their figures one by one.
    const homeText = (of: Page) => of.getByRole('main').innerText()
    // Both texts are read anew on each try, since either home may still be loading its figures.
    await expect(async () => expect(await homeText(other)).toBe(await homeText(page))).toPass({
      timeout: 30_000,
    })
    await continueReading(other)
    await expect.poll(() => visibleText(other)).toBe(place)
    await leaveBook(other)
    await studyAll(other, '开始学习 · 复习 5 张')
    await other.context().close()
  })
  expect(uncaught).toEqual([])
})

/** The app stays open overnight. */
async function wakeUpOn(page: Page, daysAfterMonday: number): Promise<void> {
  const now = await page.evaluate(() => Date.now())
  // Jumps to ten o'clock on the chosen day: from 09:20 on Monday to Tuesday is 24 hours and 40
  // minutes. The target must lie ahead of the page's present time.
  await page.clock.fastForward(addDays(MONDAY, daysAfterMonday) + 3_600_000 - now)
  // There is no reload, so the open page has to notice the new day by itself. It also requires
  // five cards to be waiting on that day.
  await expect(streak(page)).toContainText('闪卡 0/5阅读 0/5')
}

async function continueReading(page: Page): Promise<void> {
  await button(page, `继续阅读 ${BOOK}`).click()
  await bookIsShown(page)
}

/** Ends one page further on, since the book is short, and leaves it. */
async function readSixMinutes(page: Page): Promise<void> {
  // Four turns forward and three back leave the book one page on. Seven waits of 52 seconds make
  // 364 seconds, just over six minutes, while each wait stays under the minute mentioned below.
  for (const side of ['Right', 'Right', 'Left', 'Right', 'Left', 'Right', 'Left']) {
    // A page that is left alone for a minute no longer counts as being read.
    await page.clock.fastForward(52_000)
    await pressTurnKey(page, `Arrow${side}`)
  }
  await leaveBook(page)
}

/** From the home and back to it, with "good" for every card. */
async function studyAll(page: Page, start: string): Promise<void> {
  await button(page, start).click()
  // Between two cards neither the prompt nor the final screen may be there yet. isHidden() answers
  // at once without waiting, so each check of the loop needs this wait before it, or it would try
  // to rate a card that does not exist.
  const next = page.getByText(/轻触屏幕查看/).or(done(page))
  await next.waitFor()
  while (await done(page).isHidden()) {
    await rate(page, '良好')
    await next.waitFor()
  }
  await button(page, '返回牌组').click()
  // Holds only if the session has used up the cards of the day, so this helper does not suit a
  // partial session.
  await expect(button(page, '今日无待学卡片')).toBeVisible()
}

async function openDecks(page: Page): Promise<void> {
  await button(page, '更多选项').click()
  await page.getByRole('menuitem', { name: '切换牌组' }).click()
}

async function openDataPage(page: Page): Promise<void> {
  await button(page, '设置').click()
  await button(page, /^数据与备份/).click()
}

async function returnHome(page: Page): Promise<void> {
  await button(page, '返回').click()
  await button(page, '闪卡').click()
  // Expects five due reviews, so it fits the steps after the pack was chosen, not the earlier
  // days.
  await expect(button(page, '开始学习 · 复习 5 张')).toBeVisible()
}

async function openFreshProfile(browser: Browser, time: number): Promise<Page> {
  // A new context has its own storage, so the profile starts without the first one's books, cards
  // or login. The caller has to close it.
  const page = await (await browser.newContext()).newPage()
  await page.clock.install({ time })
  await page.goto('/')
  return page
}
