/*
 * Runs scans made by `createBookScan` from access check to import, with a faked native bridge and
 * the app's own database. The helper fills the bridge, lists the files and selects them; a test
 * then starts the import and reads the outcome from the summary text and the scan's state. The
 * database, the session and the access mock are shared by the tests, so they are reset before each
 * one.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { db } from '../../../db/database'
import { type AuthSession, clearSession, saveSession } from '../../../platform/account/session'
import { nativeBridge } from '../../../platform/nativeBridge'
import { localImportSummary } from '../localImport'
import type { PdfRecognition } from '../scanImport'
import { createBookScan } from '../useLocalBookScan'

const checkAllFilesAccess = vi.fn(async () => ({ granted: true }))

beforeEach(async () => {
  // The settings hold the cached scan, which would be listed in place of the next test's files; a
  // leftover book would turn its row into `inShelf`.
  await Promise.all([db.books.clear(), db.settings.clear(), clearSession()])
  // Without this, the refusal set by the test on lost access would carry over to later tests.
  checkAllFilesAccess.mockReset()
})

/** A scan with all its files selected. Each holds its own name; one called "gone" can't be read. */
async function selectAll(names: string[], pdf?: PdfRecognition) {
  const files = names.map((name) => ({ path: name, name, relativePath: name, size: name.length }))
  const info = { root: '/', dirsVisited: 1, filesVisited: 1, elapsedMs: 1, truncated: false }
  // The path serves as the content, so differently named files differ in their bytes. No object
  // URL is registered as `blob:gone`, so reading it fails.
  nativeBridge.convertFileSrc = (path) =>
    path.includes('gone') ? 'blob:gone' : URL.createObjectURL(new Blob([path]))
  nativeBridge.localBookScan = {
    checkAllFilesAccess,
    requestAllFilesAccess: checkAllFilesAccess,
    scanBooks: async () => ({ ...info, files }),
  }
  const scan = createBookScan(pdf)
  await scan.checkAccess(new AbortController().signal)
  scan.toggleSelectAllNew()
  return { scan, summary: () => localImportSummary(scan.state.get().summary!) }
}

test('a file that fails does not stop the run', async () => {
  const { scan, summary } = await selectAll(['a gone.txt', 'b.docx', 'c.txt'])
  await scan.startImport()
  expect(summary()).toBe('导入完成：成功 1 本 · 失败 2 本')
  // The statuses are read again after the run, which is why the imported third row now counts as
  // on the shelf.
  expect(scan.state.get().rows).toMatchObject([
    { state: 'failed' },
    { failure: '不支持的文件格式：b.docx' },
    { status: 'inShelf' },
  ])
})

test('lost file access stops the run and keeps the rest selected', async () => {
  const { scan, summary } = await selectAll(['a.txt', 'b gone.txt', 'c.txt'])
  // Refused after the list is filled, since loading needs access too. The import of `a.txt`
  // succeeds without asking; the failure of the second file triggers the check.
  checkAllFilesAccess.mockResolvedValue({ granted: false })
  await scan.startImport()
  expect(summary()).toBe('已取消：成功 1 本')
  expect(scan.state.get()).toMatchObject({
    question: { kind: 'permission' },
    selection: new Set(['b gone.txt', 'c.txt']),
  })
})

test('a cancel lets the current file finish, and nothing else can start meanwhile', async () => {
  const { scan, summary } = await selectAll(['a.txt', 'b.txt'])
  // Not awaited: the call runs up to its first file read before it returns, so the phase is
  // `importing` and the cancel below comes after the check for `a.txt`.
  const running = scan.startImport()
  scan.cancelImport()
  await Promise.all([scan.clearExclusions(), scan.startImport()])
  expect(scan.state.get().phase).toBe('importing')
  await running
  expect(summary()).toBe('已取消：成功 1 本')
})

test('PDF files need a sign-in and a yes, then go to recognition', async () => {
  const start = vi.fn()
  const { scan, summary } = await selectAll(['a.pdf', 'b.pdf', 'c.txt'], {
    preflight: async () => 7,
    start,
  })
  await scan.startImport()
  expect(scan.state.get().error?.action).toBe('login')

  await saveSession({ token: 't', expiresAt: Date.now() + 3_600_000 } as AuthSession)
  await scan.startImport()
  const { question } = scan.state.get()
  // Two PDF files at 7 pages each make 14.
  expect(question).toMatchObject({ kind: 'pdf', pages: 14 })
  expect(start).not.toHaveBeenCalled()
  if (question?.kind === 'pdf') await scan.confirmOcrImport(question.files)
  expect(start.mock.calls.map(([file]) => file.name)).toEqual(['a.pdf', 'b.pdf'])
  expect(summary()).toBe('导入完成：成功 1 本 · PDF 后台识别 2 份')
})
