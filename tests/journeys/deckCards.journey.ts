/*
 * Drives what a reader does with the cards of a deck and with the links between words: editing,
 * hiding, deleting, ordering and linking. Most tests write their records first, open a screen as
 * on a phone through openWith, act on it, and then compare both the screen and the database. A
 * recurring concern is going back, by the phone's button or the browser's history: it should close
 * one layer at a time and ask before typed text is lost. Two tests concerned with the browser's
 * own history steps check that the typed note is still there afterwards.
 */
import { expect, type Page, test } from '@playwright/test'
import { buildSummaryHtml } from '../../src/db/cards/cardSummary'
import { type Card, SEC_PER_DAY } from '../../src/db/records'
import { makeCard } from '../fixtures/card'
import { becomePhone, pressBack } from '../fixtures/phone'
import { makeStagedWord } from '../fixtures/stagedWord'
import { readRecords, readSetting, type StoredRecords } from '../fixtures/storedRecords'
import { chooseInDeckMenu } from './steps/decks'
import { button, heading } from './steps/locators'
import { openWithRecords } from './steps/start'

const book = (id: number, name: string) => ({
  id,
  name,
  source: 'book',
  description: '',
  createdAt: id,
})

/**
 * The back and the stored definitions come from the same list and so agree. The text of the old
 * sense is easy to tell from what the dictionary offers, which lets a test see whether it was
 * replaced.
 */
function wordCard(id: number, word: string): Card {
  const definitions = [{ pos: 'v.', text: '旧释义' }]
  const back = buildSummaryHtml({ word, definitions })
  return makeCard({ id, word, front: word, back, definitions: JSON.stringify(definitions) })
}

/**
 * Exact, because 卡片 is also part of 编辑卡片 and would match both dialogs.
 */
const dialog = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true })

async function openWith(page: Page, path: string, tables: StoredRecords) {
  await becomePhone(page)
  // Tables given by the caller come last, so a test can put its own decks in place of Emma.
  await openWithRecords(page, path, { decks: [book(1, 'Emma')], ...tables })
}

test('a card gets other senses, a link and a note; back closes one thing at a time', async ({
  page,
}) => {
  await openWith(page, '/deck/1', { cards: [wordCard(1, 'run')] })
  await button(page, /^run/).click()
  await button(page, '编辑').click()

  await button(page, '重新选择 ›').click()
  // Takes away the one sense the card has, so that saving must be refused.
  await button(page, /旧释义/).click()
  await button(page, '完成').click()
  await button(page, '保存').click()
  await expect(page.getByText('至少保留一条释义')).toBeVisible()
  await button(page, '重新选择 ›').click()
  await button(page, /跑/).first().click()
  await button(page, '完成').click()

  await button(page, '添加关联').click()
  await button(page, '反义').click()
  await page.getByPlaceholder('搜索我的摘录或词典…').fill('walk')
  // Before there are any results.
  await page.keyboard.press('Enter')
  // Enter has taken the typed word itself as the link, which closes the dialog.
  await expect(dialog(page, '添加关联')).toBeHidden()
  await page.getByRole('textbox', { name: '笔记' }).fill('一行\n两行')

  // Each round opens one layer over the edit dialog, and Back must close that layer alone. The
  // count of 1 afterwards is the edit dialog. In the last round the question itself is dismissed,
  // so the changes stay.
  for (const [opener, layer] of [
    ['添加关联', '添加关联'],
    ['重新选择 ›', '重新选择释义'],
    ['返回', '放弃修改？'],
  ]) {
    await dialog(page, '编辑卡片').getByRole('button', { name: opener }).click()
    await expect(dialog(page, layer!)).toBeVisible()
    await pressBack(page)
    await expect(page.getByRole('dialog')).toHaveCount(1)
  }
  await button(page, '保存').click()
  // The s flag lets the dots run across line breaks, so the pattern checks the order of sense,
  // link and note.
  await expect(dialog(page, '卡片')).toContainText(/跑.*反义walk.*一行\s两行/s)

  await pressBack(page)
  await expect(page.getByRole('dialog')).toHaveCount(0)
  // Opened afresh, the card must show the saved senses and not what the dialog still had in
  // memory.
  await button(page, /^run/).click()
  await expect(dialog(page, '卡片')).not.toContainText('旧释义')
  expect(await readRecords(page, 'cards')).toMatchObject([{ notes: '一行\n两行' }])
})

test("the browser's Back asks before it drops a typed note, and then leads out step by step", async ({
  page,
}) => {
  // Not set up as a phone, since this is about the browser's history and not the phone's button.
  await openWithRecords(page, '/decks', { decks: [book(1, 'Emma')], cards: [wordCard(1, 'run')] })
  await chooseInDeckMenu(page, 'Emma', '查看词表')
  await button(page, /^run/).click()
  await button(page, '编辑').click()
  await page.getByRole('textbox', { name: '笔记' }).fill('写了一半')
  // No load event follows, so Playwright's own step back would wait for one.
  const stepBack = () => page.evaluate(() => history.back())
  await stepBack()
  await expect(dialog(page, '放弃修改？')).toBeVisible()
  // A step back while the question is open answers it with no: the question goes and the text
  // stays.
  await stepBack()
  await expect(dialog(page, '放弃修改？')).toBeHidden()
  await expect(page.getByRole('textbox', { name: '笔记' })).toHaveValue('写了一半')
  await button(page, '保存').click()
  await expect(dialog(page, '卡片')).toContainText('写了一半')
  await stepBack()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await expect(page).toHaveURL(/#\/deck\/1$/)

  await page.goto('/#/stats')
  await heading(page, '学习统计').waitFor()
  await stepBack()
  await button(page, /^run/).waitFor()
  await page.evaluate(() => history.forward())
  await heading(page, '学习统计').waitFor()
  await stepBack()
  await button(page, /^run/).waitFor()
  // One step leads from the deck to the list of decks, so the dialogs opened earlier must not turn
  // up as stops in between.
  await stepBack()
  await expect(page).toHaveURL(/#\/decks$/)
})

test('a card deleted while it is edited is not reported as saved', async ({ page, context }) => {
  await openWith(page, '/deck/1', { cards: [wordCard(1, 'run')] })
  const other = await context.newPage()
  await other.goto('/#/deck/1')
  await button(page, /^run/).click()
  await button(page, '编辑').click()
  await page.getByRole('textbox', { name: '笔记' }).fill('白写了')
  await button(other, '批量').click()
  await button(other, '删除卡片').click()
  // Waits until the deletion has happened, so that the save in the first tab really meets a
  // missing card.
  await expect(other.getByText('还没有卡片')).toBeVisible()
  await button(page, '保存').click()
  await expect(page.getByText('保存失败')).toBeVisible()
  // After a failed save the typed text must still be there to copy or try again.
  await expect(page.getByRole('textbox', { name: '笔记' })).toHaveValue('白写了')
})

test('a long deck scrolls to its end, and cards are hidden or deleted as promised', async ({
  page,
}) => {
  // The index modulo 249 is 0 for the first and the last card, so ids 1 and 250 are both named
  // twice. The other 248 have names of their own, which makes 249 rows for 250 cards.
  const cards = Array.from({ length: 250 }, (_, i) =>
    wordCard(i + 1, i % 249 ? `word${i}` : 'twice'),
  )
  // A review log with an interval of 30 days, attached to card 250 alone, sets it apart from its
  // namesake.
  const mastery = { ease: 5, interval: 30 * SEC_PER_DAY, reviewAt: 1, source: 'article' }
  await openWith(page, '/deck/1', { cards, revlogs: [{ cardId: 250, ...mastery }] })

  await button(page, /^twice\s*2/).click()
  await button(page, '删除').click()
  await expect(dialog(page, '确认隐藏')).toBeVisible()
  await pressBack(page)
  await expect(page.getByRole('dialog')).toHaveCount(1)
  await button(page, '删除').click()
  await dialog(page, '确认隐藏').getByRole('button', { name: '隐藏' }).click()
  await expect(page.getByRole('dialog')).toHaveCount(0)

  // Tried again until the row shows, because the height of a list that renders just a part of its
  // rows can change while it is scrolled.
  await expect(async () => {
    await page.locator('.virtual-list').evaluate((list) => list.scrollTo(0, list.scrollHeight))
    await expect(button(page, /^twice\s*新卡/)).toBeVisible({ timeout: 500 })
  }).toPass()

  await button(page, '批量').click()
  await button(page, '全选').click()
  // The list stands at its end, where the remaining twice card is, so of 249 rows 248 stay
  // selected.
  await button(page, '取消选择').last().click()
  await expect(page.getByText('已选 248 / 249')).toBeVisible()
  await button(page, '删除 248 张卡片').click()
  await button(page, '删除').click()
  await expect(page.getByText('已选 0 / 1')).toBeVisible()
  // Card 1 was deselected and kept. Card 250 is still stored too, hidden by its review time of -1,
  // because hiding does not delete.
  expect(await readRecords(page, 'cards')).toMatchObject([{ id: 1 }, { id: 250, nextReviewAt: -1 }])
})

test('books are ordered by dragging, and sections from the keyboard', async ({ page }) => {
  const decks = [book(3, 'A'), book(7, 'B'), book(9, 'C')]
  await openWith(page, '/settings/new-card-order', { decks })
  const handle = (name: string) => button(page, `拖动调整《${name}》的顺序`)
  await handle('C').hover()
  const top = (await handle('A').boundingBox())!
  await page.mouse.down()
  // The pointer moves down and up again on each try, so that the drag gets fresh movements until C
  // is first. The button is released after that, since letting go earlier would fix a wrong order.
  await expect(async () => {
    await page.mouse.move(top.x, top.y + 20, { steps: 5 })
    await page.mouse.move(top.x, top.y, { steps: 5 })
    await expect(page.getByRole('listitem').first()).toContainText('C', { timeout: 300 })
  }).toPass()
  await page.mouse.up()
  // C has id 9 and moves ahead of 3 and 7.
  await expect.poll(() => readSetting(page, 'new_card_deck_order')).toBe('[9,3,7]')

  await page.goto('/#/settings/card-back-sections')
  await button(page, '用法').click()
  await button(page, '拖动调整「释义」的顺序').focus()
  const cancelled = ['Space', 'ArrowDown', 'Escape']
  // Space picks the section up, an arrow moves it, and Escape puts it back. The second run moves
  // it down two places and drops it, from first to third. Had the cancelled step counted, it would
  // be fourth.
  for (const key of [...cancelled, 'Space', 'ArrowDown', 'ArrowDown', 'Space'])
    await page.keyboard.press(key)
  await expect
    .poll(() => readSetting(page, 'card_back_section_order'))
    .toBe('["context","usage","definitions","links","notes"]')
  await button(page, '恢复默认').click()
  // The first press just asks, so the stored value must not have changed before the confirmation.
  expect(await readSetting(page, 'card_back_section_hidden')).toBe('["usage"]')
  await button(page, '确认恢复默认').click()
  await expect.poll(() => readSetting(page, 'card_back_section_hidden')).toBe('[]')
})

test('a link of an own type shows with its note at both ends, and goes with its type', async ({
  page,
}) => {
  const stagedWords = [
    { ...makeStagedWord(), id: 1, createdAt: 1 },
    { ...makeStagedWord({ word: 'Dash', exampleSentence: 'Dash it all.' }), id: 2, createdAt: 2 },
  ]
  await openWith(page, '/word-link/1', { stagedWords })
  await button(page, '添加关联').click()
  await dialog(page, '添加关联').getByRole('button', { name: '管理关联类型' }).click()
  await button(page, '新建关联类型').click()
  await page.getByRole('textbox', { name: '类型名' }).fill('一二三四五六七')
  // Clicking elsewhere takes the focus from the field, which is when the name is checked. Seven
  // characters are one too many.
  await page.getByRole('heading', { name: '管理关联类型' }).click()
  await expect(page.getByText('名称最长 6 个字符')).toBeVisible()
  await page.getByRole('textbox', { name: '类型名' }).fill('近义')
  // Back also ends the entry of a name: one that exists is refused with a message, and the free
  // one below is accepted.
  await pressBack(page)
  await expect(page.getByText('该名称已存在')).toBeVisible()
  await page.getByRole('textbox', { name: '类型名' }).fill('易混')
  await pressBack(page)

  await button(page, '易混').click()
  // Capitals that differ from the stored Dash must not keep it from being found.
  await page.getByPlaceholder('搜索我的摘录或词典…').fill('DA')
  // The first search waits until the dictionary is installed.
  await page.getByRole('heading', { name: '我的摘录' }).waitFor()
  await button(page, 'Dash it all.').click()
  await button(page, 'Dash').click()
  await button(page, '编辑注释').click()
  await expect(page.getByRole('textbox', { name: '关联注释' })).toBeFocused()
  await page.keyboard.type('更急')
  await button(page, '确认').click()
  await page.getByRole('textbox', { name: '笔记' }).fill('我的笔记')
  // Links stay a draft of this screen until they are saved.
  expect(await readRecords(page, 'wordLinkItems')).toEqual([])
  await button(page, '保存').click()
  await expect(page.getByText('已保存', { exact: true })).toBeVisible()

  // The link was made from run, and here it is seen from the other word with the same note.
  await page.goto('/#/word-link/2')
  await expect(page.getByRole('main').last()).toContainText(/易混Dashrun更急/)
  await button(page, 'run').click()
  await button(page, '查看「run」').click()
  await expect(dialog(page, 'run')).toContainText('我的笔记')
  await pressBack(page)
  await expect(page.getByRole('dialog')).toHaveCount(0)

  await button(page, '管理关联类型').click()
  await button(page, '编辑「易混」').click()
  await button(page, '删除「易混」').click()
  await expect(dialog(page, '删除关联类型')).toContainText('该类型下 1 条关联')
  await button(page, '删除').click()
  await expect(button(page, 'run')).toBeHidden()
  // The note on the pair of words has to go together with the type and its link.
  expect(await readRecords(page, 'wordPairNotes')).toEqual([])
})

test("the browser's Forward asks before it drops a typed note", async ({ page }) => {
  const stagedWords = [1, 2].map((id) => ({ ...makeStagedWord({ word: `word ${id}` }), id }))
  await openWith(page, '/word-link/1', { stagedWords })
  const note = page.getByRole('textbox', { name: '笔记' })
  await note.waitFor()
  // Visiting the second word and stepping back leaves an entry ahead in the history, without which
  // Forward would do nothing. Each step waits for its word, so the next one does not start from
  // the wrong page.
  await page.goto('/#/word-link/2')
  await page.getByText('word 2').first().waitFor()
  await page.evaluate(() => history.back())
  await page.getByText('word 1').first().waitFor()
  await note.fill('写了一半')
  await page.evaluate(() => history.forward())
  await expect(dialog(page, '放弃修改？')).toBeVisible()
  await expect(note).toHaveValue('写了一半')
})
