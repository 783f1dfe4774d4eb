/*
 * Tests reading aloud in the reader, from signing in to the end of a book, and the page that
 * manages voice models on a phone. The listening tests begin with signInToListen, which leaves the
 * book open with listening under way. Before that each installs its own version of the browser's
 * play method: one lets the sound run and notes its end, the others never let a sentence finish.
 * What the page has played is noted as comment nodes in its body, which the test counts in the
 * page's source.
 */
import { expect, type Page, test } from '@playwright/test'
import { buildEpub } from '../fixtures/epub'
import { becomePhone } from '../fixtures/phone'
import { putRecords, readRecords } from '../fixtures/storedRecords'
import { importBook } from './steps/bookshelf'
import { button } from './steps/locators'
import { signIn } from './steps/lookup'
import { bookIsShown, dragOver, leaveBook, showControls } from './steps/reading'

const TITLE = 'Four Lines'
const SENTENCES = ['The sea was calm.', 'A gull cried.', 'Night came down.', 'The lamp was lit.']
/**
 * The middle chapter holds only a rule and no words, so both listening on and stepping must pass
 * over it to reach the third sentence.
 */
const BOOK = buildEpub({
  title: TITLE,
  chapters: [
    { body: `<p>${SENTENCES.slice(0, 2).join(' ')}</p>` },
    { body: '<hr/>' },
    { body: `<p>${SENTENCES.slice(2).join(' ')}</p>` },
  ],
})

const panel = (page: Page) => page.getByRole('region', { name: '听书' })

async function openBook(page: Page) {
  await button(page, TITLE).click()
  await bookIsShown(page)
}

/** Presses listen without an account, and signs in where that leads. */
async function signInToListen(page: Page) {
  await page.goto('/#/bookshelf')
  await importBook(page, { name: 'lines.epub', bytes: BOOK }, TITLE)
  // Written after the import, when the app has its storage, and before the book is opened, when
  // the reading mode is needed.
  await putRecords(page, { settings: [{ key: 'epub_reading_mode', value: 'paginated' }] })
  await openBook(page)
  await showControls(page)
  await button(page, '登录后可朗读').click()
  await button(page, '去登录').click()
  await button(page, '登录').click()
  await signIn(page)
  // Listening begins by itself on the way back to the book. The tests rely on this and do not
  // press the button again.
  await button(page, '返回').click()
}

test('after signing in the book is read aloud across an empty chapter to its end', async ({
  page,
}) => {
  // Runs before the app's own scripts, so the app only ever sees the wrapped method. The sound
  // still plays; each call adds a single note once it has ended.
  await page.addInitScript(() => {
    const { play } = HTMLMediaElement.prototype
    HTMLMediaElement.prototype.play = function () {
      const note = () => document.body.append(document.createComment('heard'))
      this.addEventListener('ended', note, { once: true })
      return play.call(this)
    }
  })
  const asked: (string | null)[] = []
  // Set up before signing in, as the first sentences are requested as soon as the reader returns
  // to the book.
  page.on('request', (request) => {
    const { pathname, searchParams } = new URL(request.url())
    if (pathname === '/v1/tts/sentence') asked.push(searchParams.get('text'))
  })
  await signInToListen(page)

  await expect(page.locator('[data-tts-fab]')).toBeVisible()
  // The sentences are played at their real length, which takes longer than the usual timeout.
  await expect(page.locator('[data-tts-fab]')).toBeHidden({ timeout: 45_000 })
  await expect(page.locator('[data-tts-resume]')).toBeHidden()
  // Sorted, because sentences may be requested in another order than they are read. Equal lists
  // also mean that none was requested twice.
  expect(asked.toSorted()).toEqual(SENTENCES.toSorted())
  expect((await page.content()).match(/<!--heard-->/g)).toHaveLength(SENTENCES.length)
})

test('the panel steps, saves a sentence and changes the voice; listening goes on there later', async ({
  page,
}) => {
  // No sentence ends by itself, so only the buttons move on.
  await page.addInitScript(() => {
    HTMLMediaElement.prototype.play = async () => {}
  })
  await signInToListen(page)
  await button(page, '展开听书面板').click()
  await expect(panel(page)).toContainText(SENTENCES[0]!)
  // The step from the second sentence to the third leads across the empty chapter.
  for (const sentence of SENTENCES.slice(1)) {
    await button(page, '下一句').click()
    await expect(panel(page)).toContainText(sentence)
  }
  await button(page, '存为摘录').click()
  await expect(page.getByText('已加入我的摘录')).toBeVisible()
  // The word kept is the sentence's first one, in lower case. It has no definition and is not
  // marked in the text, since the excerpt is about the sentence.
  expect(await readRecords(page, 'stagedWords')).toMatchObject([
    { word: 'the', exampleSentence: SENTENCES[3], definition: '', highlightInReader: false },
  ])

  await button(page, '1.5×').click()
  await page.getByRole('button', { name: /^音色/ }).click()
  // Waiting starts before the click that causes the request. The current sentence has to be
  // fetched again in the new voice; spaces arrive as plus signs in the address.
  const spokenAgain = page.waitForRequest(/text=The\+lamp.*voice=male/)
  await button(page, '男声').click()
  await spokenAgain
  await leaveBook(page)

  // After a reload only stored values are left, so the sentence, the voice and the speed found
  // below must have been saved.
  await page.reload()
  await openBook(page)
  await button(page, '从上次进度继续朗读').click()
  await button(page, '展开听书面板').click()
  await expect(panel(page)).toContainText(SENTENCES[3]!)
  await expect(panel(page)).toContainText('男声')
  await expect(button(page, '1.5×')).toHaveAttribute('aria-pressed', 'true')
  // Stopping still leaves the offer to go on later, and that has to be closed separately.
  await button(page, '停止朗读').click()
  await button(page, '关闭续播').click()
  await expect(page.locator('[data-tts-resume]')).toBeHidden()
})

test('listening stays paused while other words are selected', async ({ page }) => {
  await page.addInitScript(() => {
    HTMLMediaElement.prototype.play = async () => {
      document.body.append(document.createComment('played'))
    }
  })
  // Gives undefined, not 0, before the first note, as match finds nothing then.
  const timesPlayed = async () => (await page.content()).match(/<!--played-->/g)?.length
  await signInToListen(page)
  await expect.poll(timesPlayed).toBe(1)
  // Each round drags from the same word to a later one, and the selection is changed without being
  // dropped in between. Playing again after any of them would raise the count above 1.
  for (const word of ['sea', 'calm', 'gull']) {
    await dragOver(page, 'sea', word)
    await button(page, '划线').waitFor()
  }
  expect(await timesPlayed()).toBe(1)
  // Dropping the selection is what lets listening go on, which shows as the second call of play.
  await page.keyboard.press('Escape')
  await expect.poll(timesPlayed).toBe(2)
})

test('on a phone a voice model is downloaded, checked and deleted', async ({ page }) => {
  const files = [{ name: 'model.onnx', sha256: 'a'.repeat(64), sizeBytes: 1 }]
  // Changes what the phone's side answers when asked about the model. The page must believe this
  // answer and not the mere end of a download or a deletion.
  const setInstalled = (installed: boolean) =>
    page.evaluate((installed) => {
      window.phone.answers['LocalTts.modelStatus'] = { installed, sizeBytes: 2 ** 20 }
    }, installed)
  // Looks inside the dialog only, because the button in the row behind it can have the same name.
  const confirm = (name: string) => page.getByRole('dialog').getByRole('button', { name }).click()
  const downloadMicro = async () => {
    await page.locator('.row', { hasText: 'Micro' }).getByRole('button', { name: '下载' }).click()
    await confirm('下载')
  }
  await becomePhone(page, { 'Preferences.get': { value: null } })
  await page.route('**/tts/manifest.json', (route) =>
    route.fulfill({ json: { models: { micro: { files } } } }),
  )
  await page.goto('/#/settings/tts-models')
  await expect(page.getByText('当前使用：未下载。已占用 0.0MB。')).toBeVisible()

  // The status does not say installed yet, so this download must be reported as failed. With the
  // next status the same steps succeed.
  await downloadMicro()
  await expect(page.getByRole('alert')).toHaveText('下载完成但校验未通过，请重试。')
  await setInstalled(true)
  await downloadMicro()
  await expect(page.getByText('当前使用：Micro。')).toBeVisible()

  // The status still says installed, so the deletion counts as failed until it is changed below.
  await button(page, '删除 Micro').click()
  await confirm('删除')
  await expect(page.getByRole('alert')).toHaveText('删除失败，请重试。')
  await setInstalled(false)
  await button(page, '删除 Micro').click()
  await confirm('删除')
  await expect(page.getByText('41MB · 未下载')).toBeVisible()
})
