/*
 * Runs PDF imports from the file to the finished book against a fake IndexedDB, a stubbed
 * localStorage and canned server answers. A test sets the answers, starts an import, polls by hand
 * and then looks at the task state and the books. The fake database is imported first, so that it
 * is in place when the database module loads.
 */
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { stubLocalStorage } from '../../../../tests/fixtures/localStorage'
import { db } from '../../../db/database'
import { clearSession, saveSession } from '../../../platform/account/session'
import { cancelOcrConfirm, cancelOcrJob, confirmPendingOcr, startPdfOcrImport } from '../ocrImport'
import { pollOcrJobs } from '../ocrPolling'
import { resolveOcrRename } from '../ocrResult'
import { ocrImportState, updateOcrImportState } from '../ocrState'
import { readStoredOcrJobs } from '../storedOcrJobs'

vi.mock('../../../vocab/bookAnalysis')

/** By the last segment of the path. */
let answers: Record<string, [status: number, body: object]>

/**
 * The name is the same for every file, so two PDFs differ by their content alone. The confirmation
 * is skipped unless a test asks for it.
 */
const start = (skipConfirm = true, content = '%PDF') =>
  startPdfOcrImport(new File([content], 'Tides.pdf'), { skipConfirm })
/**
 * New tasks are put at the front of the list.
 */
const newest = () => ocrImportState.get().tasks[0]!
const statuses = () => ocrImportState.get().tasks.map(({ status }) => status)

beforeEach(async () => {
  stubLocalStorage()
  // The answers of an import that goes well up to the upload. A test that polls must add
  // answers.job itself, as a path without an entry makes the stub throw.
  answers = {
    preflight: [200, { page_count: 2 }],
    jobs: [202, { jobId: 'job' }],
    cancel: [200, {}],
  }
  vi.stubGlobal('fetch', async (url: string) => {
    const [status, body] = answers[url.split('/').at(-1)!]!
    return Response.json(body, { status })
  })
  // This state lives in the module and would otherwise carry over from the previous test.
  updateOcrImportState({ tasks: [], notices: [], pendingConfirm: null })
  await Promise.all(db.tables.map((table) => table.clear()))
})
afterEach(() => vi.unstubAllGlobals())

test('overlapping polls make one clean book', async () => {
  // The form feeds divide three pages: One and Two, a blank one, and Three. The markers and spare
  // line breaks disappear, and the blank page adds nothing but still counts, so page 3 is Three
  // and gets the note. The string '1' is no valid page number, which leaves an incompleteCount of
  // 1.
  const text = '<｜ref｜>One<｜/ref｜><｜box｜>[1,\n2]</｜box｜>  \r\n\n\n\nTwo\f \fThree'
  answers.job = [200, { status: 'done', text, incompletePages: ['1', 3] }]
  await start()
  await Promise.all([pollOcrJobs(), pollOcrJobs()])
  const books = await db.books.toArray()
  expect(await Promise.all(books.map(({ data }) => new Response(data).text()))).toEqual([
    'One\n\nTwo\n\nThree\n【本页识别不完整】',
  ])
  expect(newest()).toMatchObject({ status: 'done', incompleteCount: 1, file: undefined })
})

test.each([
  [
    200,
    { status: 'done', text: ' \f', incompletePages: [1] },
    { status: 'failed', error: '识别失败，请重试' },
  ],
  [200, { status: 'recognizing', elapsedSeconds: 4 }, { status: 'recognizing', pageCount: 2 }],
  [401, { error: { code: 'SESSION_REQUIRED' } }, { status: 'queued', error: '请登录后使用 AI' }],
  [404, {}, { status: 'failed', error: 'OCR 请求失败 (404)' }],
  [502, { message: 'secret' }, { status: 'queued', error: 'OCR 服务异常 (502)，请稍后重试' }],
])('a poll answered %i %j makes no book', async (status, body, task) => {
  // A 401 or 502 leaves the task queued, so a later poll can still succeed, whereas a 404 or a
  // blank text ends it. The server's own message on a 502 does not reach the user.
  answers.job = [status, body]
  await start()
  await pollOcrJobs()
  expect(newest()).toMatchObject(task)
  expect(await db.books.count()).toBe(0)
})

test('a PDF is a duplicate only while its first task runs', async () => {
  await start()
  const { key } = newest()
  await start()
  // Ends the first task, so the third start is accepted although the content is the same. The
  // expected list reads from newest to oldest.
  await cancelOcrJob(key)
  await start()
  expect(statuses()).toEqual(['queued', 'duplicate', 'cancelled'])
})

test.each([
  [{ jobId: 'old' }, { status: 'queued', jobId: 'old' }],
  [
    { jobId: 'old', bookId: 7 },
    { status: 'duplicate', existingBookId: 7 },
  ],
])('the server names the duplicate %j', async (named, task) => {
  // With just a jobId the task takes over the job already running; with a bookId there is a book
  // to point to.
  answers.jobs = [200, { duplicate: true, ...named }]
  await start()
  expect(newest()).toMatchObject(task)
})

test('a job that was running goes on after a restart, in one tab only', async () => {
  await start()
  const restart = async () => {
    // Fresh modules have lost their memory but find the same localStorage and database, as a
    // reloaded page or another tab would.
    vi.resetModules()
    return {
      poll: (await import('../ocrPolling')).pollOcrJobs,
      tasks: (await import('../ocrState')).ocrImportState.get,
    }
  }
  // Both restarts happen before any poll, so each of the two has taken up the stored job.
  const [first, second] = [await restart(), await restart()]
  answers.job = [401, { error: { code: 'SESSION_REQUIRED' } }]
  await first.poll()
  answers.job = [200, { status: 'done', text: 'One' }]
  const third = await restart()
  await third.poll()
  // This tab polls after the third one has saved the book; it must reach 'done' without adding a
  // second.
  await second.poll()
  expect([third, second].map(({ tasks }) => tasks().tasks[0]?.status)).toEqual(['done', 'done'])
  expect(await db.books.orderBy('title').keys()).toEqual(['Tides'])
  // A finished job is not stored any longer, so nothing comes back.
  expect((await restart()).tasks().tasks).toEqual([])
})

test('PDFs wait for their turn to be asked about, and the same one is not asked about twice', async () => {
  await Promise.all([start(false, 'first'), start(false, 'first')])
  // Both are hashed at the same time, and either can be done first.
  expect(statuses().sort()).toEqual(['confirming', 'duplicate'])
  const { key } = ocrImportState.get().tasks.find(({ status }) => status === 'confirming')!
  // This PDF must wait, since a question is still open; the next one repeats the content that is
  // being asked about and becomes a duplicate at once.
  await start(false, 'second')
  await start(false, 'first')
  expect(statuses().slice(0, 2)).toEqual(['duplicate', 'confirming'])
  expect(ocrImportState.get().pendingConfirm?.key).toBe(key)
  // Cancelling the first question brings up the second PDF, which is the one confirmed next.
  cancelOcrConfirm()
  await confirmPendingOcr()
  expect(statuses().slice(0, 2)).toEqual(['duplicate', 'queued'])
  expect(statuses().slice(2).sort()).toEqual(['cancelled', 'duplicate'])
  expect(ocrImportState.get().pendingConfirm).toBeNull()
})

test('a job is followed for its own account only, also after a restart', async () => {
  const signIn = (id: string) =>
    saveSession({
      token: id,
      expiresAt: Number.POSITIVE_INFINITY,
      user: { id, email: '', nickname: '', created_at: 0 },
    })
  // Where browsers keep the session.
  vi.stubGlobal('window', { localStorage })
  await signIn('first')
  await start()
  // Would fail the job if the second account asked for it; that it stays queued shows that it was
  // not polled.
  answers.job = [404, {}]
  await signIn('second')
  await pollOcrJobs()
  expect(newest().status).toBe('queued')
  expect(readStoredOcrJobs()).toMatchObject([{ jobId: 'job', accountId: 'first' }])
  answers.job = [200, { status: 'done', text: 'One' }]
  await signIn('first')
  await pollOcrJobs()
  expect(newest().status).toBe('done')
  // The session is not part of what beforeEach resets.
  await clearSession()
})

test('a taken title is asked about before the upload, even where no question was wanted', async () => {
  await db.books.add({ title: 'Tides', author: 'Unknown Author', format: 'txt' } as never)
  await start()
  // The suffix keeps the new book apart from the one that already has the title.
  expect(newest()).toMatchObject({ status: 'confirming', title: 'Tides（PDF）' })
})

test('a text whose title was taken meanwhile waits, and is saved once under another', async () => {
  answers.job = [200, { status: 'done', text: 'One' }]
  await start()
  // Added after the upload began, so the clash first shows when the text arrives.
  await db.books.add({ title: 'Tides', author: 'Unknown Author', format: 'txt' } as never)
  await pollOcrJobs()
  expect(statuses()).toEqual(['rename-pending'])
  // Two overlapping answers to the same question must still save one book.
  await Promise.all([resolveOcrRename(newest().key, true), resolveOcrRename(newest().key, true)])
  expect(await db.books.orderBy('title').keys()).toEqual(['Tides', 'Tides（PDF）'])
})
