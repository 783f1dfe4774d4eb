/*
 * Looks words up in a text and checks what the panel shows and what is stored when AI answers come
 * late, in part, wrongly or not at all. The dictionary's meaning is the ground on which the tests
 * stand: it is there without an account, and the AI's answer is added to it or takes its place. To
 * fix the moment of an answer, tests hold a request back, replace fetch or abort the route. The
 * rest covers an older browser engine and an imported dictionary.
 */
import { expect, test } from '@playwright/test'
import { MODEL_TROUBLE } from '../../server/ai/modelTrouble'
import type { Card } from '../../src/db/records'
import { pngImage } from '../fixtures/image'
import { buildMdd, buildMdx } from '../fixtures/mdict'
import { readRecords } from '../fixtures/storedRecords'
import { button } from './steps/locators'
import { lookUp, lookupPanel, openParagraphs, signIn } from './steps/lookup'

const SENTENCE =
  'Father gave some advice that I have been turning over in my mind ever since the river froze.'

test('after signing in, even in another tab, a word is explained and its sentence analysed', async ({
  page,
  context,
}) => {
  await openParagraphs(page, [SENTENCE])
  const panel = lookupPanel(page)
  await lookUp(page, 'river')
  await expect(panel).toContainText('该功能需要登录后使用')
  await expect(panel).toContainText('河')
  // Both tabs share one context and so its storage. The first tab is not touched after the
  // sign-in, its panel has to notice by itself.
  const other = await context.newPage()
  await other.goto('/#/settings/account?mode=login&expand=1')
  await signIn(other)

  await expect(panel).toContainText('测试释义这里的 river 取它在句中的意思。')
  await button(page, '语法').click()
  await expect(panel).toContainText('3 个成分')
  // A ratio of 1 demands that each part and label is wholly on screen, without scrolling, even for
  // a sentence this long.
  for (const part of await panel.locator('[data-span], [data-label]').all()) {
    await expect(part).toBeInViewport({ ratio: 1 })
  }
  // The first Escape leaves the grammar and returns to the word, only the second closes the panel.
  await page.keyboard.press('Escape')
  await expect(button(page, '语法')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(panel).toBeHidden()

  // From here on no AI request succeeds, so the explanation and the translation after the reload
  // must come from what was kept.
  await page.route('**/v1/ai/**', (route) => route.abort())
  await page.reload()
  await lookUp(page, 'river')
  await button(page, '翻译').click()
  await expect(panel).toContainText(`译文：${SENTENCE}`)
  await button(page, '重新生成').click()
  // A failed new attempt must not wipe out the earlier answer: both it and the error are shown.
  await expect(panel).toContainText(/测试释义这里的 river.*网络连接失败，无法获取 AI 解析/)
})

test('a word that is starred before the AI has answered is taught with its answer', async ({
  page,
}) => {
  await page.goto('/#/settings/account?mode=login&expand=1')
  await signIn(page)
  // Holds the requests to the AI: each waits in the route until its function is called here.
  const answers: (() => void)[] = []
  await page.route('**/v1/ai/parse', async (route) => {
    await new Promise<void>((resolve) => answers.push(resolve))
    await route.continue()
  })
  await openParagraphs(page, [SENTENCE])
  await lookUp(page, 'river')
  await button(page, '加入学习').click()
  const definitions = async () =>
    (await readRecords<Card>(page, 'cards')).map((card) => JSON.parse(card.definitions!))
  // Starring must not wait for the AI, so the card first gets the dictionary's meaning.
  await expect.poll(definitions).toMatchObject([[{ text: '河' }]])

  // The request must have reached the route before it can be released, or there would be nothing
  // to call.
  await expect.poll(() => answers.length).toBe(1)
  answers[0]!()
  const senseNote = '这里的 river 取它在句中的意思。'
  // The answer replaces the dictionary's meaning in the stored card and adds the example, its
  // translation and the note.
  await expect.poll(definitions).toEqual([
    [
      {
        pos: 'n.',
        text: '测试释义',
        example: SENTENCE,
        exampleTranslation: `译文：${SENTENCE}`,
        senseNote,
      },
    ],
  ])
})

test('a word that is starred while its answer is still coming is taught with the meaning there', async ({
  page,
}) => {
  // The page gets an answer that begins and never ends, which a fulfilled route could not give.
  // Other requests go to the real fetch.
  await page.addInitScript(() => {
    const { fetch } = window
    const meaning = { leg: 'word', part: 'meaning', text: '河川' }
    // One server-sent event; the empty line at its end is what completes it.
    const beginning = `event: delta\ndata: ${JSON.stringify(meaning)}\n\n`
    window.fetch = async (url, init) => {
      if (!String(url).endsWith('/v1/ai/parse')) return fetch(url, init)
      // The stream is never closed, so for the app the answer is still coming throughout the test.
      const body = new ReadableStream({
        start: (answer) => answer.enqueue(new TextEncoder().encode(beginning)),
      })
      return new Response(body, { headers: { 'Content-Type': 'text/event-stream' } })
    }
  })
  await page.goto('/#/settings/account?mode=login&expand=1')
  await signIn(page)
  await openParagraphs(page, [SENTENCE])
  await lookUp(page, 'river')
  await expect(lookupPanel(page)).toContainText('河川')
  await button(page, '加入学习').click()
  // Closes the panel before the answer is complete. The card must keep the meaning that had
  // arrived, with the sentence as its example, though the part of speech is still empty.
  await button(page, '取消选词').click()
  await expect
    .poll(async () => (await readRecords<Card>(page, 'cards')).map((card) => card.definitions))
    .toEqual([JSON.stringify([{ pos: '', text: '河川', example: SENTENCE }])])
})

test('a web view of Chrome 89 looks words up', async ({ page }) => {
  // Kept as text because it is needed twice, as a script for the page and at the head of a
  // worker's source. The braces keep drop from becoming a global name. Methods of typed arrays sit
  // on a prototype shared by their kinds, hence getPrototypeOf.
  const newer = `{
    const drop = (owner, names) => names.split(' ').forEach((name) => delete owner[name])
    drop(Array.prototype, 'at findLast findLastIndex toReversed toSorted toSpliced with')
    drop(Object.getPrototypeOf(Uint8Array.prototype), 'at findLast findLastIndex toReversed toSorted with')
    drop(String.prototype, 'at isWellFormed toWellFormed')
    drop(Object, 'hasOwn groupBy')
    drop(Map, 'groupBy')
    drop(Promise, 'withResolvers try')
    drop(AbortSignal, 'timeout any abort')
    drop(AbortSignal.prototype, 'throwIfAborted')
    drop(URL, 'canParse')
    drop(Set.prototype, 'union intersection difference isSubsetOf isSupersetOf isDisjointFrom')
    drop(globalThis, 'structuredClone Iterator')
  }\n`
  await page.addInitScript(newer)
  // Init scripts do not run in workers, so the same deletions are put before the worker's own code
  // as it is delivered.
  await page.route('**/*.worker-*.js', async (route) => {
    const response = await route.fetch()
    await route.fulfill({ response, body: newer + (await response.text()) })
  })
  await openParagraphs(page, [SENTENCE])
  await lookUp(page, 'river')
  await expect(lookupPanel(page)).toContainText('河')
})

test('whatever goes wrong with the AI, the panel says so and the dictionary answers', async ({
  page,
}) => {
  await page.goto('/#/settings/account?mode=login&expand=1')
  await signIn(page)
  // The phrases in the first two sentences tell the test model how to fail: one makes its answer
  // unusable, the other breaks it off.
  await openParagraphs(page, [
    `An apple ${MODEL_TROUBLE.rambles}.`,
    `A river ${MODEL_TROUBLE.cuts}.`,
    'A horse.',
  ])
  const panel = lookupPanel(page)
  await lookUp(page, 'apple')
  await expect(panel).toContainText(/苹果.*AI 没有给出可用的回答，请重试/)
  await lookUp(page, 'river')
  await expect(panel).toContainText(/这里的.*AI 上游请求失败，请重试/)

  // Routed only now, so that the first two words still get their answers from the server.
  await page.route('**/v1/ai/**', (route) =>
    route.fulfill({ status: 503, json: { error: { code: 'AI_DISABLED' } } }),
  )
  await lookUp(page, 'horse')
  await expect(panel).toContainText(/马.*AI 暂不可用/)
  await button(page, '语法').click()
  await expect(panel).toContainText('语法分析暂不可用')
  // Trying again is of no use while the AI is switched off, so it must not be offered.
  await expect(button(page, '重试')).toBeHidden()
  // Nothing from a failed or broken answer may be kept, or it would come back at the next lookup.
  expect(await page.evaluate(() => Object.keys(localStorage).join())).not.toMatch(
    /parse_cache|grammar_cache/,
  )
})

test('an imported dictionary shows in the panel after a restart, and the AI can be switched off', async ({
  page,
}) => {
  // The entry refers to its style and picture by plain names, while the resource file lists them
  // with a leading backslash. The panel has to bring the two together.
  const mdx = buildMdx([['river', '<link href="a.css"><p>a stream</p><img src="a.png">']])
  const mdd = buildMdd([
    ['\\a.css', 'p { color: rgb(1, 2, 3) }'],
    ['\\a.png', pngImage(40, 30)],
  ])
  await page.goto('/#/settings/reading')
  const dialog = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: /导入 MDX 词典/ }).click()
  // Both files are picked at once here, so the resources need no separate step.
  await (await dialog).setFiles([
    { name: 'Own.mdx', mimeType: '', buffer: Buffer.from(mdx) },
    { name: 'Own.mdd', mimeType: '', buffer: Buffer.from(mdd) },
  ])
  await expect(page.getByText('已导入《Own》1 词')).toBeVisible()
  await page.goto('/#/settings/lookup-panel')
  // The label names what a press will do, so the explanation is on before this click.
  await page.getByRole('switch', { name: '关闭AI 解释', exact: true }).click()

  await openParagraphs(page, [SENTENCE])
  // Starts the app anew, so that the dictionary has to be read from storage and not from memory.
  await page.reload()
  await lookUp(page, 'river')
  await button(page, '词典原文').click()
  const entry = page.frameLocator('[title="词典原文"]')
  // This colour is set only in the dictionary's own style sheet, and a width of 40 is reported
  // only once the picture has been loaded and decoded.
  await expect(entry.getByText('a stream')).toHaveCSS('color', 'rgb(1, 2, 3)')
  await expect(entry.locator('img')).toHaveJSProperty('naturalWidth', 40)
  await expect(button(page, '翻译')).toBeHidden()
})
