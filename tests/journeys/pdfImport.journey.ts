/*
 * Imports PDFs whose text is recognised in background jobs, and follows those jobs through
 * reloads, cancelling, a refused session, a change of account and a clash of titles. Each test
 * chooses its first PDF while signed out, signs in and finds the import waiting on the shelf.
 * Routes on the preflight and job requests set the pace: a held job reports itself queued until
 * the routes are removed. The tests then read the outcome from the task list, the import bar or
 * the shelf.
 */
import { expect, type Page, test } from '@playwright/test'
import { buildPdf, scanOf } from '../fixtures/pdf'
import { readRecords } from '../fixtures/storedRecords'
import { chooseFile, importBook, shelfTile } from './steps/bookshelf'
import { button } from './steps/locators'
import { signIn } from './steps/lookup'
import { bookIsShown, visibleText } from './steps/reading'

/**
 * Handed to the expectations and clicks that have to outlast a whole recognition, which may take
 * longer than the usual wait.
 */
const RECOGNITION = { timeout: 90_000 }

/**
 * Signing in leaves the shelf, so this goes back to it. The chosen file is not chosen again:
 * callers go straight on to its question or its task.
 */
async function chooseAndSignIn(page: Page, name: string, bytes: Uint8Array): Promise<void> {
  await chooseFile(page, '导入书籍', { name, bytes })
  await button(page, '去登录').click()
  await signIn(page)
  await page.goto('/#/bookshelf')
}

/** Lets every job wait for as long as the route stays. */
const holdJobs = (page: Page) =>
  page.route('**/ocr/jobs/*', (route) => route.fulfill({ json: { status: 'queued' } }))

test.beforeEach(({ page }) => page.goto('/#/bookshelf').then(() => {}))

test('a PDF of text and scans waits for the sign-in and becomes a book, also after a reload', async ({
  page,
}) => {
  const pdf = buildPdf([['The ferry left at seven.'], await scanOf(['The keeper lit the lamp.'])])
  await chooseAndSignIn(page, 'Harbour.pdf', pdf)
  await expect(page.getByRole('dialog', { name: '识别这份 PDF？' })).toContainText('共 2 页')
  await button(page, '开始识别').click()
  // The reload must not overtake the storing of the job, since a job that was never stored could
  // not go on after it.
  await page.waitForFunction(() => localStorage.getItem('nuvik_ocr_jobs_v1'))
  await page.reload()
  await expect(button(page, '查看后台导入任务')).toContainText('1 项后台导入中')
  await button(page, 'Harbour').click(RECOGNITION)
  await bookIsShown(page)
  // The first sentence comes from the text page and the second from the scan, so this also proves
  // the order of the pages. The white space between them is left open.
  expect(await visibleText(page)).toMatch(/The ferry left at seven\.\s*The keeper lit the lamp\./)
})

test('a job can be cancelled, and a broken file says so', async ({ page }) => {
  await holdJobs(page)
  await chooseAndSignIn(page, 'Unwanted.pdf', buildPdf([['Never mind.']]))
  await button(page, '开始识别').click()
  // This has the opening of a PDF and nothing after it, so it can be chosen like one but not read.
  await chooseFile(page, '导入书籍', { name: 'Broken.pdf', bytes: '%PDF-1.4' })
  await button(page, '查看后台导入任务').click()
  await expect(page.locator('.ocr-task').first()).toContainText('PDF 无法识别')
  await button(page, '取消').click()
  // An array is matched in order: the broken file, though chosen second, stands above the
  // cancelled one.
  await expect(page.locator('.ocr-task')).toContainText([
    'PDF 无法识别（可能加密或损坏）',
    '已取消',
  ])
  await button(page, '完成').click()
  await expect(button(page, '查看后台导入任务')).toContainText('1 项导入失败')
  expect(await readRecords(page, 'books')).toEqual([])
})

test('a PDF whose session ended can be retried after signing in again', async ({ page }) => {
  const refusal = { status: 401, json: { error: { code: 'SESSION_REQUIRED' } } }
  // With times set to 1 the refusal meets just the first preflight. The retry further down gets
  // through to the server.
  await page.route('**/ocr/preflight', (route) => route.fulfill(refusal), { times: 1 })
  await chooseAndSignIn(page, 'Late.pdf', buildPdf([['Better than never.']]))
  await button(page, '查看后台导入任务').click()
  await button(page, '去登录').click()
  await signIn(page)
  await page.goto('/#/bookshelf')
  await button(page, '查看后台导入任务').click()
  await button(page, '重试').click()
  await expect(page.locator('.ocr-task').first()).toContainText('已完成', RECOGNITION)
})

test('running jobs wait for their own account, or are given up without it', async ({ page }) => {
  const signInAs = async (account: number) => {
    await page.goto('/#/settings/account')
    await button(page, '登录').click()
    await signIn(page, account)
    await page.goto('/#/bookshelf')
  }
  const signOut = async () => {
    await page.goto('/#/settings/account')
    await button(page, '退出登录').click()
    await expect(page.getByText('已退出登录')).toBeVisible()
  }
  await holdJobs(page)
  await chooseAndSignIn(page, 'Mine.pdf', buildPdf([['Nobody else reads this.']]))
  await button(page, '开始识别').click()
  await chooseFile(page, '导入书籍', { name: 'Unwanted.pdf', bytes: buildPdf([['Never mind.']]) })
  await button(page, '开始识别').click()
  const bar = button(page, '查看后台导入任务')
  await expect(bar).toContainText('2 项后台导入中 · 排队中')
  await signOut()
  // From here the server could answer the jobs again, so what keeps them waiting is the missing
  // account and no longer the route.
  await page.unrouteAll()
  await page.goto('/#/bookshelf')
  await expect(bar).toContainText('2 项后台导入中 · 登录后继续')
  await bar.click()
  const unwanted = page.locator('.ocr-task', { hasText: 'Unwanted' })
  await unwanted.getByRole('button', { name: '取消' }).click()
  await button(page, '完成').click()
  await expect(bar).toContainText('1 项后台导入中 · 登录后继续')
  await signInAs(1)
  await page.reload()
  // A hidden bar proves nothing on a page that is still blank, so the shelf has to be drawn first.
  await expect(button(page, '导入书籍')).toBeVisible()
  await expect(bar).toBeHidden()
  await signOut()
  // Back in the account that started the job, the import goes on to the end without being chosen
  // or confirmed again.
  await signInAs(0)
  await expect(shelfTile(page, 'Mine')).toBeVisible(RECOGNITION)
})

test('PDFs are asked about one by one, and a taken title is said first', async ({ page }) => {
  await importBook(page, { name: 'Tides.txt', bytes: 'The sea rises.' }, 'Tides')
  // Both are chosen before the first question comes.
  let answerPreflights = () => {}
  // The promise runs its function at once, so answerPreflights is already the real resolver when
  // it is called below.
  const bothChosen = new Promise<void>((resolve) => {
    answerPreflights = resolve
  })
  // Both preflights hang on the same promise and go on together, which leaves open whose question
  // comes first.
  await page.route('**/ocr/preflight', (route) => bothChosen.then(() => route.continue()))
  await chooseAndSignIn(page, 'Tides.pdf', buildPdf([['The sea falls.']]))
  await chooseFile(page, '导入书籍', { name: 'Foam.pdf', bytes: buildPdf([['White foam.'], ['']]) })
  answerPreflights()
  const question = page.getByRole('dialog', { name: '识别这份 PDF？' })
  const texts = [
    'Tides.pdf，共 1 页。《Tides》已有同名 TXT，将另存为《Tides（PDF）》',
    'Foam.pdf，共 2 页',
  ]
  // The order of the two questions is not fixed, so the first one shown decides the index. If Foam
  // comes first, first is 1 and the loop takes texts 1 and then 0.
  const first = (await question.textContent())!.includes('Tides') ? 0 : 1
  for (const at of [first, 1 - first]) {
    await expect(question).toContainText(texts[at]!)
    await button(page, '开始识别').click()
  }
  await expect(question).toBeHidden()
  for (const title of ['Tides（PDF）', 'Foam']) {
    await expect(shelfTile(page, title)).toBeVisible(RECOGNITION)
  }
})

test('the question about a title taken meanwhile comes again after the back button', async ({
  page,
}) => {
  await holdJobs(page)
  await chooseAndSignIn(page, 'Tides.pdf', buildPdf([['The sea falls.']]))
  await button(page, '开始识别').click()
  // The title was free when the recognition was confirmed. It is taken while the job is held, so
  // the clash shows only once the job is done.
  await importBook(page, { name: 'Tides.txt', bytes: 'The sea rises.' }, 'Tides')
  await page.unrouteAll()
  const question = page.getByRole('dialog', { name: '已有同名 TXT' })
  await expect(question).toBeVisible(RECOGNITION)
  // Sends the page the event that closes overlays, which puts the question away without an answer.
  await page.evaluate(() =>
    dispatchEvent(new CustomEvent('nuvik:close-overlays', { detail: { consumed: false } })),
  )
  await expect(question).toBeHidden()
  // Leaving the shelf for another page and coming back brings the unanswered question up again.
  await button(page, '阅读统计').click()
  await button(page, '返回').click()
  await button(page, '另存').click()
  await expect(shelfTile(page, 'Tides（PDF）')).toBeVisible()
})
