/*
 * Takes staged words through the notebook, its filters, search and links, and on to cards,
 * wordbooks and study. Most tests write rows straight into storage and then work the app by role
 * and accessible name, comparing the order and text of the entries or the stored cards. The
 * sentence that stagedWord builds doubles as the name of the entry's button, so the helpers and
 * tests that open an entry depend on its exact wording.
 */
import { expect, type Page, test } from '@playwright/test'
import type { Card, StagedWord } from '../../src/db/records'
import { addDays } from '../../src/utils/time/days'
import { becomePhone, pressBack } from '../fixtures/phone'
import { makeStagedWord, manyStagedWords } from '../fixtures/stagedWord'
import { putRecords, readRecords, type StoredRecords } from '../fixtures/storedRecords'
import { button, heading } from './steps/locators'
import { lookUp, openParagraphs } from './steps/lookup'
import { bookIsShown, leaveBook } from './steps/reading'
import { openWithRecords } from './steps/start'

const dialog = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true })
const entries = (page: Page) => page.getByRole('article')
const searchBox = (page: Page) => page.getByRole('textbox', { name: '搜索生词' })
const chosenSenses = (page: Page) => button(page, /^已选：/)

/**
 * The given fields are spread last and so win over the id and the creation time. Without a
 * createdAt the word counts as collected today.
 */
function stagedWord(id: number, word: string, fields: Partial<StagedWord> = {}): StagedWord {
  const exampleSentence = `She wrote ${word} down.`
  return { ...makeStagedWord({ word, exampleSentence }), id, createdAt: Date.now(), ...fields }
}

async function openNotebook(page: Page, tables: StoredRecords) {
  await becomePhone(page)
  await openWithRecords(page, '/staging', tables)
}

async function chooseFilter(page: Page, panel: string, choice: string | RegExp) {
  await button(page, '筛选').click()
  await button(page, panel).click()
  // The choice is sought inside the dialog, because a button of the same name may stand on the
  // page behind it.
  await dialog(page, '筛选').getByRole('button', { name: choice, exact: true }).click()
}

async function cardifyFrom(page: Page, word: string) {
  await button(page, `She wrote ${word} down.`).first().click()
  await button(page, '制卡').click()
  await heading(page, '生词制卡').waitFor()
  // Waiting for the senses' heading as well lets callers pick a sense straight away.
  await heading(page, '释义').waitFor()
}

test('staged words are found by day, book, state and search, and lead to their card', async ({
  page,
}) => {
  const today = new Date('2026-03-17T09:00').getTime()
  // The clock is set before the first page loads. With today at 17 March, the word created a day
  // earlier falls under the filter 3月16日.
  await page.clock.install({ time: today })
  await openParagraphs(page, ['The lantern burned low.'])
  await lookUp(page, 'lantern')
  await button(page, '加入学习').click()
  await expect.poll(() => readRecords(page, 'cards')).toHaveLength(1)
  await page.goto('/#/staging')
  await expect(entries(page)).toHaveText([/《Words》The lantern burned low/])

  // Ids start at 2 because the word looked up above already holds the first row. The falling
  // creation times fix the order in which the entries are expected, newest first.
  const stagedWords = [
    stagedWord(2, "don't", { bookId: 2, createdAt: addDays(today, -1) }),
    stagedWord(3, 'déjà vu', { bookId: 2, createdAt: 2 }),
    stagedWord(4, 'c++', { bookId: -1, bookTitle: '词典', createdAt: 1 }),
  ]
  await putRecords(page, { stagedWords })
  // The rows were written while the notebook was open, and the reload makes it read them.
  await page.reload()
  await chooseFilter(page, '日期', '3月16日')
  await page.keyboard.press('Escape')
  await expect(entries(page)).toHaveText([/don't/])
  await button(page, /^移除筛选：/).click()
  await expect(entries(page)).toHaveCount(4)

  // Covers a curly apostrophe for a straight one, another letter case, two swapped letters, a word
  // found only in the sentence, and a Chinese meaning. The one-element array demands exactly one
  // entry for each query.
  for (const [query, found] of [
    ['don’t', /don't/],
    ['déjà vu', /déjà vu/],
    ['C++', /c\+\+/],
    ['lantren', /lantern/],
    ['burned', /lantern/],
    ['灯', /lantern.*灯/],
  ] as const) {
    await searchBox(page).fill(query)
    await expect(entries(page)).toHaveText([found])
  }
  await button(page, '清除搜索').click()
  await chooseFilter(page, '书籍', /^《Emma》\s*2 词/)
  await expect(entries(page)).toHaveText([/don't/, /déjà vu/])
  // Filters add up: the only word with a card, lantern, comes from another book than the chosen
  // one, so nothing is left.
  await chooseFilter(page, '制卡状态', '已制卡')
  await expect(heading(page, '没有匹配的词条')).toBeVisible()
  await page.getByText('全部清除').click()

  await button(page, '精简').click()
  await page.reload()
  await button(page, /^lantern.*已制卡$/).click()
  await button(page, '去牌组').click()
  await expect(page).toHaveURL(/#\/deck\/1$/)
})

test('a search finds the word itself on any day, until a date is chosen for it', async ({
  page,
}) => {
  const createdAt = addDays(Date.now(), -1)
  const earlier = ['swarm', 'art', 'give up', 'look up', 'put on'].map((word, at) =>
    stagedWord(at + 1, word, { createdAt }),
  )
  const later = ['warm', 'article', 'never', 'look up to', 'put'].map((word, at) =>
    stagedWord(at + 6, word),
  )
  // Puts "give up" and "swarm" into the sentence of one of today's words. A mere mention there
  // must not keep the search from yesterday's entry for the word itself.
  later[2]!.exampleSentence = 'Never give up on a swarm.'
  await openNotebook(page, { stagedWords: [...earlier, ...later] })
  const today = button(page, /^今天/)
  await expect(entries(page)).toHaveCount(5)
  // The last column tells whether the filter for today stays on. "art" is itself a word of
  // yesterday, so the filter gives way; "artic" is no entry, only the start of today's "article",
  // so it stays. With no match on any day, as for "zebra", it is off too.
  for (const [query, found, isToday] of [
    ['swarm', [/swarm/, /warm/], false],
    ['art', [/art down/, /article/], false],
    ['artic', [/article/], true],
    ['give up', [/give up down/], false],
    ['give up on', [/Never/], true],
    ['look up', [/look up to/, /look up down/], false],
    ['look up to', [/look up to/], true],
    ['put on', [/put down/, /put on down/], false],
    ['swarms', [/swarm/, /warm/], false],
    ['zebra', [], false],
    ['swarm', [/swarm/, /warm/], false],
  ] as const) {
    await searchBox(page).fill(query)
    // An empty list could also be a passing state, so the message for this very query is awaited
    // first.
    if (found.length === 0) await heading(page, `没有找到 "${query}"`).waitFor()
    await expect(entries(page)).toHaveText([...found])
    await expect(today).toHaveAttribute('aria-pressed', String(isToday))
  }

  // Pressing today during a search limits that search to the day, which leaves warm without swarm.
  // The next query, "art", again finds yesterday's word, and clearing the search brings back
  // today's five.
  await today.click()
  await expect(entries(page)).toHaveText([/warm/])
  await searchBox(page).fill('art')
  await expect(entries(page)).toHaveCount(2)
  await button(page, '清除搜索').click()
  await expect(entries(page)).toHaveCount(5)
  await expect(today).toHaveAttribute('aria-pressed', 'true')
})

test('a long notebook is shown page by page', async ({ page }) => {
  await openNotebook(page, { stagedWords: manyStagedWords(95, addDays(Date.now(), -1)) })
  // All 95 words are from yesterday, so the opening view of today is empty until the filters are
  // cleared. The list then grows by 40: 40, 80, and the last 15 make 95.
  await heading(page, '今天还没有摘录').waitFor()
  await button(page, '清除搜索与筛选').click()
  for (const count of [40, 80]) {
    await expect(entries(page)).toHaveCount(count)
    await button(page, '加载更多').click()
  }
  await expect(entries(page)).toHaveCount(95)
  await expect(button(page, '加载更多')).toBeHidden()
})

test('a link shows from its other end and on the card; back closes one thing at a time', async ({
  page,
}) => {
  await openNotebook(page, { stagedWords: [stagedWord(1, 'run'), stagedWord(2, 'dash')] })
  await button(page, 'She wrote run down.').click()
  await button(page, '编辑').click()
  await expect(heading(page, /^编辑/)).toBeFocused()
  await button(page, '添加关联').click()
  await button(page, '近义').click()
  const size = page.viewportSize()!
  // As a keyboard does in the phone app.
  await page.setViewportSize({ ...size, height: 300 })
  // A ratio of 1 asks for the whole field to be in view, not just an edge of it, while the window
  // is only 300 high.
  await expect(dialog(page, '添加关联').getByRole('textbox')).toBeInViewport({ ratio: 1 })
  await page.setViewportSize(size)
  await dialog(page, '添加关联').getByRole('button', { name: 'She wrote dash down.' }).click()
  await page.getByRole('textbox', { name: '笔记' }).fill('常用词')
  await button(page, '保存').click()
  await page.getByText('已保存', { exact: true }).waitFor()
  await pressBack(page)
  await expect(button(page, 'She wrote run down.')).toBeFocused()
  // The link was made on run alone, yet dash shows it too. The note stays with run.
  await expect(entries(page)).toHaveText([/近义dashrun$/, /近义rundash常用词$/])

  await button(page, 'run').click()
  await expect(page.getByText('聚焦：dash ⟷ run')).toBeVisible()
  await expect(searchBox(page)).not.toBeEditable()
  await pressBack(page)
  await button(page, 'She wrote run down.').click()
  await button(page, '删除').click()
  // The entry and the question about deleting it are both open, making two dialogs. Two presses of
  // back close them one by one on the same address, and the third leaves for the bookshelf.
  for (const left of [2, 1, 0]) {
    await expect(page.getByRole('dialog')).toHaveCount(left)
    await expect(page).toHaveURL(/#\/staging$/)
    await pressBack(page)
  }
  await expect(page).toHaveURL(/#\/bookshelf$/)

  await page.goto('/#/staging')
  await cardifyFrom(page, 'run')
  await expect(page.getByText('随卡带入：关联 1 · 有笔记')).toBeVisible()
  await button(page, /^v.*跑/)
    .first()
    .click()
  await button(page, '自定义释义…').click()
  for (const opener of ['预览', '选择词性', /^《Emma》/, '切换卡片', '删除当前词']) {
    await button(page, opener).click()
    await expect(page.getByRole('dialog')).toHaveCount(1)
    await pressBack(page)
    await expect(page.getByRole('dialog')).toHaveCount(0)
  }
  await button(page, '制作卡片').click()
  await heading(page, 'dash').waitFor()
  await page.goto('/#/study')
  await page.getByText(/轻触屏幕查看/).click()
  // The s flag lets the dots run across line breaks in the card's text.
  await expect(page.locator('.nuvik-detail')).toContainText(/跑.*近义dash.*常用词/s)

  await page.goto('/#/staging')
  await button(page, 'She wrote run down.').click()
  await button(page, '编辑').click()
  await page.getByRole('textbox', { name: '笔记' }).fill('后来写的')
  await button(page, '返回').click()
  await expect(dialog(page, '放弃修改？')).toBeVisible()
  await button(page, '继续编辑').click()
  await button(page, '保存').click()
  await page.getByText('已保存', { exact: true }).waitFor()
  await button(page, '返回').click()
  await expect(page).toHaveURL(/#\/staging$/)
  // The card was made before this note was written, so the study page must show the entry's
  // present note and not the one it was made with.
  await page.goto('/#/study')
  await page.getByText(/轻触屏幕查看/).click()
  await expect(page.locator('.nuvik-detail')).toContainText(/近义dash.*后来写的/s)
})

test('words become cards with chosen and own senses, and the last step can be undone', async ({
  page,
}) => {
  const stagedWords = ['apple', 'apple', 'river', 'zebra'].map((word, at) =>
    stagedWord(at + 1, word),
  )
  await openNotebook(page, { stagedWords })
  await page.goto('/#/cardify')
  await button(page, /^n\.\s*苹果/)
    .first()
    .click()
  await button(page, '展开例句编辑').click()
  await page.getByPlaceholder('英文例句（可选）').fill('An apple a day.')
  await button(page, '自定义释义…').click()
  await button(page, '选择词性').click()
  await button(page, /短语/).click()
  await page.getByPlaceholder('释义（必填）').fill('掌上明珠')
  await button(page, '加入').click()
  await button(page, '制作卡片').click()

  await expect(button(page, /苹果.*已制卡/)).toHaveAttribute('aria-pressed', 'true')
  // The definitions are stored as a JSON string. The array must match in length, so the card holds
  // just the picked sense and the learner's own.
  const [card] = await readRecords<Card>(page, 'cards')
  expect(JSON.parse(card!.definitions!)).toMatchObject([
    { pos: 'n.', example: 'An apple a day.' },
    { pos: 'phr.', text: '掌上明珠' },
  ])
  await button(page, '撤销上一步').click()
  await expect(button(page, /已制卡/)).toBeHidden()
  // Undoing removes the card but gives back both senses, so that the word can be corrected without
  // starting over.
  await expect(chosenSenses(page)).toHaveCount(2)
  expect(await readRecords(page, 'cards')).toEqual([])

  await button(page, /^《Emma》/).click()
  await button(page, '新建词书…').click()
  await page.getByLabel('词书名称').fill('水果')
  await button(page, '创建').click()
  await button(page, '水果').waitFor()
  await button(page, '制作卡片').click()
  // The new wordbook was chosen for one word only; the next word is offered its own book again.
  await expect(button(page, /^《Emma》/)).toBeVisible()
  await button(page, '跳过').click()
  await heading(page, 'river').waitFor()
  await button(page, '删除当前词').click()
  await button(page, '删除').click()
  await heading(page, 'zebra').waitFor()
  await expect(button(page, '撤销上一步')).toBeHidden()
  await button(page, '切换卡片').click()
  // Each row reads as place, word, a number where the word occurs more than once, and state:
  // "2apple2已跳过" is the second row and the second apple. River occurs once and has no number.
  await expect(dialog(page, '切换卡片')).toContainText(
    '1apple1已制卡2apple2已跳过3river已删除4zebra待处理',
  )
  await pressBack(page)
  await button(page, '跳过').click()
  // The skipped ones are the second apple and zebra. The deleted river is in neither count.
  await expect(page.getByText(/制卡 1 张\s·\s跳过 2 个/)).toBeVisible()
  await button(page, '去牌组看看').click()
  await expect(button(page, /^apple/)).toBeVisible()
})

test('a word far down the list is chosen and opens with its senses', async ({ page }) => {
  const words = [...Array<string>(60).fill('apple'), 'zebra']
  await openNotebook(page, { stagedWords: words.map((word, at) => stagedWord(at + 1, word)) })
  await page.goto('/#/cardify')
  await button(page, '切换卡片').click()
  // The wheel acts on what lies under the mouse, so the pointer must be over the list first.
  await dialog(page, '切换卡片').hover()
  await page.mouse.wheel(0, 10_000)
  await button(page, /zebra/).click()
  await expect(button(page, /^n\.\s*斑马/)).toBeVisible()
})

test('a draft and the place outlast a reload and a visit to the book', async ({ page }) => {
  // The paragraph holds none of the staged words, so their sentences cannot be found in the book
  // and only the cfi tells the place.
  await openParagraphs(page, ['A text that has changed since.'])
  await bookIsShown(page)
  const cfi = 'epubcfi(/6/2!/4/2)'
  const stagedWords = ['apple', 'horse', 'river'].map((word, at) =>
    stagedWord(at + 1, word, { cfi }),
  )
  await putRecords(page, { stagedWords })
  await page.goto('/#/staging')
  await page.reload()
  await cardifyFrom(page, 'apple')
  await button(page, /^n\./).first().click()
  await button(page, '自定义释义…').click()
  await page.getByPlaceholder('释义（必填）').fill('写了一半')
  await page.reload()
  await expect(page.getByPlaceholder('释义（必填）')).toHaveValue('写了一半')
  await button(page, '制作卡片').click()
  await heading(page, 'horse').waitFor()
  await button(page, /^n\./).first().click()

  // The ways back are kept as functions, so that each runs only after the book has been opened in
  // its round. Both the reader's own button and the browser's history must return to the same word
  // with its sense still chosen.
  for (const comeBack of [() => leaveBook(page), () => page.goBack()]) {
    await button(page, '查看上下文 ›').click()
    await button(page, '在阅读器中查看 ›').click()
    await bookIsShown(page)
    await comeBack()
    await expect(heading(page, 'horse')).toBeVisible()
    await expect(chosenSenses(page)).toHaveCount(1)
  }
})

test('typed and pasted words are added to a new wordbook and studied', async ({ page }) => {
  await page.goto('/#/decks')
  await button(page, /^我的词书/).click()
  await button(page, '新建词书').click()
  await page.getByLabel('词书名称').fill('六级')
  await button(page, '创建').click()
  await button(page, '更多操作').click()
  await page.getByRole('menuitem', { name: '切换学习' }).click()
  await page.getByText('已切换到「六级」').waitFor()
  await page.goto('/#/deck/1')
  await button(page, '添加到词书').click()

  await page.getByPlaceholder('输入单词…').fill('river')
  await button(page, /^river /)
    .first()
    .click()
  await button(page, /^n\./).first().click()
  await button(page, '添加到词书').click()
  await page.getByText('已添加到「六级」').waitFor()
  await page.getByPlaceholder('输入单词…').fill('river')
  await button(page, /^river .*已在词书$/).click()
  await expect(button(page, '添加到词书')).toBeDisabled()

  await button(page, '批量').click()
  // Five words with mixed separators: apple and Apple count as one, which leaves 4. The dictionary
  // lacks qqzzx and zebra is unticked, so 2 are added, and with river the wordbook holds 3.
  await page.getByRole('textbox', { name: '单词列表' }).fill('apple，Apple、horse\nqqzzx; zebra')
  await expect(page.getByText('共 4 个词待查询（自动去重）')).toBeVisible()
  await button(page, '查询词典').click()
  await expect(page.getByText('1 个词词典无收录，将跳过')).toBeVisible()
  await page.getByRole('checkbox', { name: /^zebra/ }).uncheck()
  await button(page, '添加 2 个词').click()
  await page.getByText('已添加 2 个词到「六级」').waitFor()
  await button(page, '返回').click()
  await expect(button(page, /^(river|apple|horse)/)).toHaveCount(3)

  await page.goto('/#/')
  await button(page, /^开始学习/).click()
  await page.getByText(/轻触屏幕查看/).click()
  // Which of the three words comes up first is left open, so the meaning of any one will do.
  await expect(page.locator('.nuvik-detail')).toContainText(/河|苹果|马/)
})
