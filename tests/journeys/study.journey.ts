/*
 * Plays through sittings on the study page in a real browser and checks what the page shows and,
 * in many tests, what its database holds afterwards. `study` fills the database with sample cards
 * and opens the page at a fixed morning; the steps `flip` and `rate` then act on the card in view.
 * Whatever has to hold from the first load, such as settings, init scripts or phone mode, must be
 * in place before or in the call of `study`. Time runs on from nine by itself, and tests that
 * depend on a wait move it forward.
 */
import { expect, type Page, test } from '@playwright/test'
import { buildSummaryHtml } from '../../src/db/cards/cardSummary'
import { type Card, CardType, type RevlogEntry, type SchedulingFields } from '../../src/db/records'
import { schedulingFieldsOf } from '../../src/db/study/rating'
import { makeCard } from '../fixtures/card'
import { becomePhone, pressBack } from '../fixtures/phone'
import { wavTone } from '../fixtures/sound'
import { readRecords, type StoredRecords } from '../fixtures/storedRecords'
import { makeStudyDecks } from '../fixtures/studyDecks'
import { heading } from './steps/locators'
import { openWithRecords } from './steps/start'
import { done, flip, rate } from './steps/study'

/**
 * Has no zone, so it is nine in local time; the midnight test counts its fifteen hours from here.
 */
const MORNING = new Date('2024-05-10T09:00')
const MINUTE = 60_000
const samples = makeStudyDecks(MORNING.getTime())
const book = samples.decks[0]!

/**
 * Both hold scheduling fields alone, so that spreading them over a card leaves its text as it is.
 */
const NEW = schedulingFieldsOf(makeCard({ id: 0 }))
const DUE = schedulingFieldsOf(samples.cards[0]!)

/** The first cards of the sample book, each with the schedule that the day needs. */
function cardsOf(...schedules: SchedulingFields[]): Card[] {
  // The schedule is spread last and wins over the card's own. Position decides: `cardsOf(DUE, NEW,
  // NEW)` makes 'ceaselessly' due, and 'vulnerable' and 'advantage' new. Ask for no more schedules
  // than there are sample cards, since one beyond them would yield a card without any text.
  return schedules.map((schedule, i) => ({ ...samples.cards[i]!, ...schedule }))
}

/** Opens the study page on these cards, at nine in the morning. */
async function study(page: Page, cards: readonly Card[], tables: StoredRecords = {}) {
  // Comes before the first navigation, so that the app never runs by the real date, by which the
  // sample schedules would mean something else.
  await page.clock.install({ time: MORNING })
  // `tables` is spread last, so a test that passes `decks` or `cards` there replaces these.
  await openWithRecords(page, '/study', { decks: [book], cards, ...tables })
  // Navigation ends before the records are read. This wait also means that `study` fails for cards
  // of which none is up for study.
  await page.locator('.study-face').waitFor()
}

const counts = (page: Page) => page.locator('.study-counts')

async function chooseInMenu(page: Page, name: string | RegExp) {
  await page.getByRole('button', { name: '更多操作' }).click()
  await page.getByRole('menuitem', { name }).click()
}

test('a whole day: a review, a new card with its steps, the end and what was done', async ({
  page,
}) => {
  // With a cap of 1, the two new cards count as one: the numbers start at 新卡1, not 新卡2.
  const settings = [{ key: 'daily_card_cap', value: '1' }]
  await study(page, cardsOf(DUE, NEW, NEW), { settings })
  await expect(heading(page, 'ceaselessly')).toBeVisible()
  await expect(counts(page)).toHaveText(/新卡1.*学习中0.*待复习1/)
  await rate(page, '良好')
  await expect(heading(page, 'vulnerable')).toBeVisible()
  await expect(counts(page)).toHaveText(/新卡1.*学习中0.*待复习0/)
  // Moves the new card into learning, so 新卡 falls to 0 and 学习中 rises to 1.
  await rate(page, '重来')

  // The minute may be waited for; the card is there all the while.
  await expect(counts(page)).toHaveText(/新卡0.*学习中1.*待复习0/)
  // Ends the wait of the learning step; the two ratings that follow take the card through the rest
  // of its steps.
  await page.clock.fastForward(MINUTE)
  await rate(page, '良好')
  await rate(page, '良好')
  await expect(done(page)).toBeVisible()

  // Counts cards, not ratings: there were four ratings, one of 'ceaselessly' and three of
  // 'vulnerable', which make 2 张.
  await page.getByRole('button', { name: '今日回顾 · 2 张' }).click()
  await expect(
    page.getByRole('button', { name: /^vulnerable，复习 3 次，最近一次良好/ }),
  ).toBeVisible()

  // The book has more new words, but not for today.
  await page.goto('/#/')
  // 'advantage' is still new in the database, but the cap of 1 is used up, so the home page offers
  // nothing.
  await expect(page.getByRole('button', { name: '今日无待学卡片' })).toBeDisabled()
  await expect(page.locator('.home-task')).toContainText('0 待复习 · 0 新卡')
  await expect(page.getByRole('button', { name: '查看学习统计' })).toContainText('2 张 · 1 天')
})

test('leaving and coming back goes on with the same numbers', async ({ page }) => {
  await study(page, cardsOf(DUE, DUE, NEW, NEW))
  await rate(page, '良好')
  // This one falls on a new card: of two new and two due cards one each is left, and one is
  // learning. A due card would have left 待复习0.
  await rate(page, '重来')
  await expect(heading(page, 'vulnerable')).toBeVisible()
  await expect(counts(page)).toHaveText(/新卡1.*学习中1.*待复习1/)
  const numbers = await counts(page).textContent()
  await page.getByRole('button', { name: '返回' }).click()
  // Waits until the study page is really left; otherwise the next step could find it still open
  // and prove nothing.
  await expect(heading(page, 'Vantrel')).toBeVisible()
  // Only the hash changes, so the app keeps running and may still have the session in memory.
  await page.goto('/#/study')
  await expect(counts(page)).toHaveText(numbers!)
  // Drops all memory of the app, so the same numbers must now come from what was stored.
  await page.reload()
  await expect(counts(page)).toHaveText(numbers!)
  await expect(heading(page, 'vulnerable')).toBeVisible()
})

test('a page that dies right after a rating has kept it', async ({ page, context }) => {
  await study(page, cardsOf(NEW, NEW, NEW))
  await rate(page, '简单')
  await expect(heading(page, 'vulnerable')).toBeVisible()
  // By default `close` runs no `beforeunload` handlers, so the app can't catch up on saving here.
  // The rating has to be stored by the time the next card shows.
  await page.close()

  // A page of the same context shares its storage, so it finds the database that the closed page
  // left.
  const next = await context.newPage()
  await next.clock.install({ time: MORNING })
  await next.goto('/#/study')
  await expect(heading(next, 'vulnerable')).toBeVisible()
  await expect(counts(next)).toHaveText(/新卡2/)
  expect(await readRecords<RevlogEntry>(next, 'revlogs')).toHaveLength(1)
})

test('an undo brings the first card back, and nothing of its rating stays', async ({ page }) => {
  await study(page, cardsOf(NEW, NEW))
  await rate(page, '简单')
  await expect(heading(page, 'vulnerable')).toBeVisible()
  await chooseInMenu(page, '撤回上次评分')
  await expect(heading(page, 'ceaselessly')).toBeVisible()
  await expect(page.getByText('轻触屏幕查看释义')).toBeVisible()
  await expect(counts(page)).toHaveText(/新卡2/)
  // The log entry is gone altogether, not kept beside a second one that cancels it.
  expect(await readRecords(page, 'revlogs')).toEqual([])
  const [first] = await readRecords<Card>(page, 'cards')
  // The schedule goes back too: the card counts as new and as never reviewed.
  expect(first).toMatchObject({ type: CardType.New, lastReviewAt: 0 })
})

test('a timer that ends leaves the card that is being read alone', async ({ page }) => {
  await study(page, cardsOf(NEW, NEW))
  await rate(page, '重来')
  await expect(heading(page, 'vulnerable')).toBeVisible()
  // The answer must be open before the time moves, for the test is about a card in the middle of
  // being read.
  await flip(page)
  // Twice the one-minute step, so the card rated first is certainly due again by now.
  await page.clock.fastForward(2 * MINUTE)
  await expect(heading(page, 'vulnerable')).toBeVisible()
  await expect(page.getByText('易受伤害的')).toBeVisible()
  // Not `rate`, which would turn the card first and wait in vain for the text of a front that is
  // already turned.
  await page.getByRole('button', { name: '简单' }).click()
  // The card whose wait is over comes only now, and with its front up.
  await expect(heading(page, 'ceaselessly')).toBeVisible()
  await expect(page.getByText('轻触屏幕查看释义')).toBeVisible()
})

test('midnight begins a new day on the open page', async ({ page }) => {
  await study(page, cardsOf(DUE, NEW, NEW), { settings: [{ key: 'daily_card_cap', value: '1' }] })
  await rate(page, '良好')
  // Uses up the cap of 1, so 'advantage' has to wait for another day.
  await rate(page, '简单')
  await expect(done(page)).toBeVisible()
  await page.getByRole('button', { name: '今日回顾 · 2 张' }).click()
  // From 09:00 this leads to 00:00:10, just past midnight, while the list of the day is open.
  await page.clock.fastForward('15:00:10')
  await expect(page.getByText('已跨过零点，回顾已切换到新的一天')).toBeVisible()
  await expect(page.getByText('今天还没有学习记录')).toBeVisible()
  await page.getByRole('button', { name: '关闭', exact: true }).click()
  // The new day has a cap of its own, so the card held back yesterday is served without a reload.
  await expect(heading(page, 'advantage')).toBeVisible()
  await expect(counts(page)).toHaveText(/新卡1/)
})

test('other cards pass the last minute of waiting and are not rated', async ({ page }) => {
  // Three days later than the sample's own time, so neither card is due today and they can serve
  // only as fillers.
  const later = { ...DUE, nextReviewAt: DUE.nextReviewAt + 3 * 24 * 60 * MINUTE }
  const settings = [{ key: 'study_tail_filler_enabled', value: 'true' }]
  await study(page, cardsOf(NEW, later, later), { settings })
  await rate(page, '重来')
  for (const filler of ['vulnerable', 'advantage']) {
    await expect(heading(page, filler)).toBeVisible()
    await expect(page.getByTitle('补位 · 不计入进度')).toBeVisible()
    // The focused element has to tell of the filler as well, or those who only hear the page would
    // take it for a real review.
    await expect(page.locator(':focus')).toHaveAccessibleDescription(
      new RegExp(`补位 · 不计入进度 ${filler}`),
    )
    // The minute runs out while the last filler is open, so the waiting card is the next to come.
    if (filler === 'advantage') await page.clock.fastForward(MINUTE)
    await rate(page, '良好')
  }
  await expect(heading(page, 'ceaselessly')).toBeVisible()
  await expect(counts(page)).toHaveText(/学习中1.*待复习0.*本轮补位卡数2/)
  // Three ratings were tapped, but only the one of 'ceaselessly' is logged; the two fillers appear
  // in their own count alone.
  expect(await readRecords(page, 'revlogs')).toHaveLength(1)
})

test('edited cards keep their text for the rest of the day', async ({ page }) => {
  await study(page, cardsOf(NEW, NEW))
  // Each round edits the card in view and sends it back with 重来, so the first card gets 第一次 and
  // the second 第二次.
  for (const text of ['第一次', '第二次']) {
    await chooseInMenu(page, '编辑卡片')
    await page.getByRole('textbox', { name: '笔记' }).fill(text)
    await page.getByRole('button', { name: '保存' }).click()
    await expect(page.getByRole('dialog')).toBeHidden()
    await flip(page)
    await expect(page.getByText(text)).toBeVisible()
    await page.getByRole('button', { name: '重来' }).click()
  }
  // The third turn is the first card again. It must come with its edited text, not with the one it
  // had when the session was loaded.
  await flip(page)
  await expect(page.getByText('第一次')).toBeVisible()
})

test('a rating that could not be stored says so and leaves the card', async ({ page }) => {
  await study(page, cardsOf(DUE, DUE))
  // Makes just the first write to `revlogs` fail. Other stores pass through, and the real `add` is
  // put back before the throw, so the second attempt succeeds.
  await page.evaluate(() => {
    const { add } = IDBObjectStore.prototype
    IDBObjectStore.prototype.add = function (...record) {
      if (this.name !== 'revlogs') return add.apply(this, record)
      IDBObjectStore.prototype.add = add
      throw new DOMException('no space left', 'QuotaExceededError')
    }
  })
  await rate(page, '良好')
  await expect(page.getByRole('alert')).toHaveText('评分保存失败，请重试')
  await expect(heading(page, 'ceaselessly')).toBeVisible()
  // The card is still turned over after the failure, so the button is tapped directly, without
  // `rate`.
  await page.getByRole('button', { name: '良好' }).click()
  await expect(heading(page, 'vulnerable')).toBeVisible()
  // One entry for two attempts: the failed one left nothing behind.
  expect(await readRecords(page, 'revlogs')).toHaveLength(1)
})

test('a card from a pack shows its picture, plays its sound and runs none of its scripts', async ({
  page,
}) => {
  const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"/>'
  // Script, event attributes and the closed style tag all try to set `window.hurt`, and the CSS
  // tries to hide the buttons. The picture is named "0", which `apkg_media_map` below turns into
  // lantern.svg.
  const card = makeCard({
    id: 1,
    guid: 'hostile',
    word: 'lantern',
    front: '<b>once = 一次</b>[sound:tone.wav]<img src="0"><img src="x" onerror="window.hurt = 1">',
    back: '<script>window.hurt = 1</script><iframe srcdoc="x"></iframe><p>灯笼</p>',
    templateCss: '</style><img src=x onerror="window.hurt = 1"><style>button { display: none }',
  })
  const sound = { filename: 'tone.wav', mimeType: 'audio/wav', bytes: [...wavTone()] }
  const image = {
    filename: 'lantern.svg',
    mimeType: 'image/svg+xml',
    bytes: [...new TextEncoder().encode(picture)],
  }
  // Has to be registered before `study` loads a page. It notes the source of whatever is played
  // and then plays it as usual.
  await page.addInitScript(() => {
    const { play } = HTMLMediaElement.prototype
    HTMLMediaElement.prototype.play = function () {
      Object.assign(window, { played: this.src })
      return play.call(this)
    }
  })
  await study(page, [card], {
    media: [
      { id: 1, ...sound },
      { id: 2, ...image },
    ],
    settings: [{ key: 'apkg_media_map', value: '{"0":"lantern.svg"}' }],
  })
  // The text looks like an event attribute, `on…=`, yet it must be shown whole.
  await expect(page.getByText('once = 一次')).toBeVisible()
  // 40 is the width in the SVG above, so the stored file itself was loaded; a broken picture would
  // report 0.
  await expect(page.locator('.anki-card img').first()).toHaveJSProperty('naturalWidth', 40)
  await expect.poll(() => page.evaluate(() => 'played' in window)).toBe(true)
  await flip(page)
  await expect(page.getByText('灯笼')).toBeVisible()
  await expect(page.locator('.anki-card iframe')).toHaveCount(0)
  await expect(page.getByRole('button', { name: '良好' })).toBeVisible()
  // Asked last, when both sides have been shown and each of the handlers has had its chance.
  expect(await page.evaluate(() => 'hurt' in window)).toBe(false)
})

test('a look into the book ends at the same card, still turned over', async ({ page }) => {
  const [saved] = samples.stagedWords
  // Nothing of the book is left but the place of the sentence.
  const withoutText = { ...saved, id: 1, cardId: 101, snapshotText: undefined }
  await study(page, cardsOf(DUE, DUE, DUE), { stagedWords: [withoutText] })
  await rate(page, '良好')
  await flip(page)
  await page.getByRole('button', { name: '查看上下文 ›' }).click()
  await expect(page.getByText('无法载入该句原文上下文')).toBeVisible()
  await page.getByRole('button', { name: '在阅读器中查看 ›' }).click()
  await expect(page).toHaveURL(/#\/epub\/1$/)
  await expect(page.getByText('Book not found')).toBeVisible()
  await page.getByRole('button', { name: '返回' }).click()
  await expect(heading(page, 'vulnerable')).toBeVisible()
  // The rating buttons are there without another `flip`, so the card came back turned over.
  await expect(page.getByRole('button', { name: '良好' })).toBeVisible()
  // Three were due and one was rated; the look into the book took none away.
  await expect(counts(page)).toHaveText(/待复习2/)
  await chooseInMenu(page, /^今日回顾/)
  await expect(page.getByText('1 张', { exact: true })).toBeVisible()
})

test('the back button closes the menu, then a card, then its list, then the page', async ({
  page,
}) => {
  // Comes before `study`, so that the app already starts as on a phone.
  await becomePhone(page)
  await study(page, cardsOf(DUE, DUE))
  await rate(page, '良好')
  const menu = page.getByRole('menu')
  await page.getByRole('button', { name: '更多操作' }).click()
  await pressBack(page)
  await expect(menu).toBeHidden()

  await chooseInMenu(page, /^今日回顾/)
  const list = page.getByRole('dialog', { name: '今日回顾' })
  await list.getByRole('button', { name: /^ceaselessly/ }).click()
  const detail = page.getByRole('dialog', { name: '卡片' })
  await expect(detail).toBeVisible()
  // Closes the topmost layer alone: the list beneath the card stays until the next press.
  await pressBack(page)
  await expect(detail).toBeHidden()
  await expect(list).toBeVisible()
  await pressBack(page)
  await expect(list).toBeHidden()
  await expect(heading(page, 'vulnerable')).toBeVisible()
  // Nothing is open over the page any more, so this press leaves it for the home page.
  await pressBack(page)
  await expect(page).toHaveURL(/#\/$/)
})

// Edit and download both write to the same card. Run in either order, they show that the later one
// doesn't overwrite what the earlier one stored.
for (const first of ['edit', 'download']) {
  test(`a card is edited while its sound is fetched again: the ${first} ends first`, async ({
    page,
  }) => {
    const sound = { id: 1, filename: 'old.mp3', mimeType: 'audio/mpeg', bytes: [0] }
    const [card] = cardsOf(DUE)
    const front = '[sound:old.mp3]ceaselessly'
    await study(page, [{ ...card!, front }], { media: [sound] })
    // Replaced at once, since a promise runs its executor synchronously; after that, calling it
    // lets the held request go.
    let answer = () => {}
    const isAnswered = new Promise<void>((resolve) => {
      answer = resolve
    })
    // Holds the request for the sound until `answer` is called, so the download is surely still
    // under way when the edit begins.
    await page.route('**/v1/tts/audio**', async (route) => {
      await isAnswered
      await route.continue()
    })
    await chooseInMenu(page, '修复发音')
    await chooseInMenu(page, '编辑卡片')
    await page.getByRole('textbox', { name: '笔记' }).fill('新的笔记')
    const ends = {
      edit: async () => {
        await page.getByRole('button', { name: '保存' }).click()
        await expect(page.getByRole('dialog')).toBeHidden()
      },
      download: async () => {
        answer()
        await expect(page.getByRole('status').filter({ hasText: '发音已更新' })).toBeVisible()
      },
    }
    await (first === 'edit' ? ends.edit() : ends.download())
    await (first === 'edit' ? ends.download() : ends.edit())

    const playButton = page.locator('.study-head .vesk-play-btn')
    await expect(playButton).toHaveAttribute('data-sound', 'ceaselessly.mp3')
    await expect(playButton).not.toHaveClass(/missing/)
    await flip(page)
    await expect(page.getByText('新的笔记')).toBeVisible()
    // The stored record must carry the new sound on both sides, with the word on the front
    // unchanged.
    const [stored] = await readRecords<Card>(page, 'cards')
    expect(stored).toMatchObject({ front: '[sound:ceaselessly.mp3]ceaselessly' })
    expect(stored!.back).toContain('data-sound="ceaselessly.mp3"')
  })
}

test('a double tap takes one step: it neither rates unseen nor gives the next answer away', async ({
  page,
}) => {
  await study(page, cardsOf(DUE, DUE))
  await expect(heading(page, 'ceaselessly')).toBeVisible()
  const again = page.locator('.rate').first()
  // Measured while the front is still up, because the taps go to a point and not to an element:
  // the first must land where the key will appear.
  const { x, y } = await again.evaluate((key) => key.getBoundingClientRect().toJSON())
  // The clock stands, so that a busy machine cannot pull the two taps apart.
  await page.clock.pauseAt(MORNING.getTime() + 10 * MINUTE)
  // The clock moves by these milliseconds only, so the taps fall at 0, 150, 1150 and 1300.
  const tapAfter = async (ms: number) => {
    await page.clock.runFor(ms)
    await page.mouse.click(x + 30, y + 30)
  }
  await tapAfter(0)
  await expect(again).toBeVisible()
  // Hits 重来 only 150 ms after the card turned, and must not count as a rating.
  await tapAfter(150)
  expect(await readRecords(page, 'revlogs')).toEqual([])
  await tapAfter(1000)
  await expect(heading(page, 'vulnerable')).toBeVisible()
  // The same the other way round: so soon after a rating, the tap must not turn the next card.
  await tapAfter(150)
  await expect(page.getByText('轻触屏幕查看释义')).toBeVisible()
})

test('the keyboard is enough to study', async ({ page }) => {
  await study(page, cardsOf(DUE, DUE))
  const steps = [
    { word: 'ceaselessly', meaning: /不停地/, next: heading(page, 'vulnerable') },
    { word: 'vulnerable', meaning: /易受伤害的/, next: done(page) },
  ]
  for (const { word, meaning, next } of steps) {
    const focused = page.locator(':focus')
    // A screen reader reads out the name and the description of what has the focus.
    await expect(focused).toHaveAccessibleName(/轻触屏幕查看/)
    await expect(focused).toHaveAccessibleDescription(word)
    // Turns the card and moves the focus to 良好, so a second Enter rates it without any Tab
    // between.
    await page.keyboard.press('Enter')
    await expect(focused).toHaveAccessibleName(/^良好/)
    await expect(focused).toHaveAccessibleDescription(meaning)
    await page.keyboard.press('Enter')
    await expect(next).toBeVisible()
  }
})

test('in a low window a tap beside the card brings its answer into sight', async ({ page }) => {
  await page.setViewportSize({ width: 800, height: 260 })
  await study(page, cardsOf(DUE))
  await page.mouse.click(20, 100)
  const keys = (await page.getByRole('button', { name: '良好' }).boundingBox())!
  const meaning = (await page.getByText('不停地，持续不断地').boundingBox())!
  // Both boxes are measured from the top of the window: the meaning has to end above the keys, not
  // behind them.
  expect(meaning.y + meaning.height).toBeLessThan(keys.y)
})

test("with the system's own colours the answer scrolls out of sight behind the word", async ({
  page,
}) => {
  await page.emulateMedia({ forcedColors: 'active', reducedMotion: 'reduce' })
  await page.setViewportSize({ width: 390, height: 500 })
  await study(page, cardsOf(DUE))
  await flip(page)
  // These two stay in place while the answer scrolls behind them.
  const covers = [heading(page, 'ceaselessly'), page.locator('.study-tray')]
  const shots = () => Promise.all(covers.map((cover) => cover.screenshot()))
  const before = await shots()
  // The browser limits `scrollTop` to what can be scrolled, so reading back 100 proves that the
  // answer really moved.
  const scrolled = await page.locator('.study-face').evaluate((face) => {
    face.scrollTop = 100
    return face.scrollTop
  })
  expect(scrolled).toBe(100)
  // Equal to the byte: if anything of the answer showed through, the pictures would differ.
  expect((await shots()).map((shot, i) => shot.equals(before[i]!))).toEqual([true, true])
})

test.describe('on a touch screen', () => {
  // Without it `touchscreen.tap` throws.
  test.use({ hasTouch: true })

  test('the answer in focus gets no ring from a tap on the card', async ({ page }) => {
    await study(page, cardsOf(DUE))
    await page.touchscreen.tap(195, 300)
    await expect(page.getByRole('button', { name: '良好' })).toBeFocused()
    // The key does have the focus, but the browser must not count it as one to be marked.
    await expect(page.locator(':focus-visible')).toHaveCount(0)
  })
})

test('after an edit the next Enter goes on with the card', async ({ page }) => {
  await study(page, cardsOf(DUE))
  await page.getByRole('button', { name: '更多操作' }).press('Enter')
  await page.getByRole('menuitem', { name: '编辑卡片' }).press('Enter')
  await page.getByRole('button', { name: '保存' }).press('Enter')
  await expect(page.getByRole('dialog')).toBeHidden()
  // Goes to whatever has the focus, unlike the presses above, which focus their element first. It
  // turns the card only if the closed dialog gave the focus back to it.
  await page.keyboard.press('Enter')
  await expect(page.getByRole('button', { name: '良好' })).toBeFocused()
})

test('Space reads a long answer to its end before it rates', async ({ page }) => {
  // 2700 characters, far more than fit on the page at once.
  const text = 'a long definition '.repeat(150)
  const long = { back: buildSummaryHtml({ word: 'set', definitions: [{ pos: 'v.', text }] }) }
  await study(page, [{ ...cardsOf(DUE)[0]!, ...long, definitions: '' }])
  await page.keyboard.press('Space')
  const scrolled = () => page.locator('.study-face').evaluate((face) => face.scrollTop)
  await expect(page.getByRole('button', { name: '良好' })).toBeFocused()
  // 良好 has the focus, where Space would normally press it; while there is more to read it must
  // scroll instead.
  await page.keyboard.press('Space')
  await expect.poll(scrolled).toBeGreaterThan(100)
  await page.keyboard.press('PageUp')
  await expect.poll(scrolled).toBe(0)
  expect(await readRecords(page, 'revlogs')).toHaveLength(0)
  // Jumps to the very end, where Space has nothing left to scroll and therefore rates the card.
  await page.locator('.study-face').evaluate((face) => face.scrollTo(0, face.scrollHeight))
  await page.keyboard.press('Space')
  await expect(done(page)).toBeVisible()
})
