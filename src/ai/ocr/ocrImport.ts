/*
 * Takes a PDF from the chosen file to a queued job on the server and records each step in the
 * shared `ocrImportState`. The file is hashed, compared with the tasks under way, given a free
 * title and sent to the preflight; then it is submitted or waits as 'confirming' for the user's
 * answer. Once the task has a `jobId`, polling takes over. Refusals of the preflight and of the
 * submission both end in `settleRefusal`. Tasks are replaced on each change, so functions pass the
 * key and look the task up again.
 */
import { titleFromFileName } from '../../db/books/bookFiles'
import { getSession } from '../../platform/account/session'
import { errorMessage } from '../../utils/errorMessage'
import { sha256Hex } from '../../utils/sha256'
import {
  createOcrJob,
  DuplicatePdfError,
  OCR_DUPLICATE_TEXT,
  OCR_TOO_LARGE_CODE,
  OCR_TOO_LARGE_TEXT,
  preflightPdfOcr,
  requestOcrCancel,
} from './ocrClient'
import {
  cancelOcrTask,
  failOcrTask,
  findOcrTask,
  isOcrTaskActive,
  isOcrTaskLive,
  isOfAnotherAccount,
  newOcrId,
  type OcrTask,
  ocrImportState,
  type PendingOcrConfirmation,
  patchOcrTask,
  pushOcrNotice,
  updateOcrImportState,
} from './ocrState'
import { findFreeTitle } from './ocrTitle'

const OCR_MAX_FILE_BYTES = 100 * 1024 * 1024

/**
 * Adds a task for a PDF and runs it up to the user's confirmation. Every failure is stored in the
 * task.
 */
export async function startPdfOcrImport(file: File, { skipConfirm = false } = {}): Promise<void> {
  const key = addTask(file.name)
  // Exactly 104,857,600 bytes still pass. A larger file is refused before it is read into memory,
  // and as `file` isn't stored in its task, `retryOcrTask` does nothing for it.
  if (file.size > OCR_MAX_FILE_BYTES)
    return patchOcrTask(key, {
      status: 'failed',
      error: OCR_TOO_LARGE_TEXT,
      code: OCR_TOO_LARGE_CODE,
    })
  patchOcrTask(key, { file })
  try {
    const sha256 = await sha256Hex(await file.arrayBuffer())
    // Must run before the hash is stored: this task is 'preparing' and so counts as active, and
    // would find itself.
    if (isUnderWay(sha256))
      return patchOcrTask(key, { status: 'duplicate', error: OCR_DUPLICATE_TEXT, file: undefined })
    patchOcrTask(key, { sha256 })

    const ownTitle = titleFromFileName(file.name)
    // If there is a text book "A" already, this gives "A（PDF）", which differs from `ownTitle`, so
    // the user is asked even with `skipConfirm`.
    const title = await findFreeTitle(ownTitle)
    const pageCount = await preflightPdfOcr(file)
    // Stored before the status turns to 'confirming', because a task without a page count is never
    // offered for confirmation.
    patchOcrTask(key, { title, pageCount })
    // Nobody has agreed to another title yet.
    if (skipConfirm && title === ownTitle) await submitOcrJob({ key, file, sha256, pageCount })
    else patchOcrTask(key, { status: 'confirming' })
  } catch (error) {
    settleRefusal(key, file, error)
  }
}

export async function confirmPendingOcr(): Promise<void> {
  const { pendingConfirm } = ocrImportState.get()
  if (pendingConfirm) await submitOcrJob(pendingConfirm)
}

export function cancelOcrConfirm(): void {
  const { pendingConfirm } = ocrImportState.get()
  if (pendingConfirm) cancelUnsentPdf(pendingConfirm.key)
}

export function cancelUnsentPdf(key: string): void {
  cancelOcrTask(key, '已取消，未提交')
}

/** Takes back a job that the server has not begun. */
export async function cancelOcrJob(key: string): Promise<void> {
  const task = findOcrTask(key)
  if (!task?.jobId || task.status !== 'queued') return
  try {
    // The server is asked first. If it refuses, the task stays 'queued' with the error shown, and
    // polling goes on.
    await requestOcrCancel(task.jobId)
    // A poll may have brought the book meanwhile.
    if (isOcrTaskLive(findOcrTask(key))) cancelOcrTask(key)
  } catch (error) {
    patchOcrTask(key, { error: errorMessage(error) })
  }
}

export async function retryOcrTask(key: string): Promise<void> {
  const task = findOcrTask(key)
  if (task?.status !== 'failed' || !task.file) return
  // Drops the file from the stored task, but `task` is the object from before the change and still
  // holds it for the new import.
  cancelOcrTask(key)
  await startPdfOcrImport(task.file, { skipConfirm: true })
}

function addTask(fileName: string): string {
  const task: OcrTask = {
    key: newOcrId(),
    fileName,
    title: titleFromFileName(fileName),
    status: 'preparing',
    elapsedSeconds: 0,
    incompleteCount: 0,
  }
  // New tasks go to the front; the choice of the next question relies on the oldest being last.
  updateOcrImportState({ tasks: [task, ...ocrImportState.get().tasks] })
  return task.key
}

/** Whether the same PDF would be recognised a second time for the user. */
function isUnderWay(sha256: string): boolean {
  return ocrImportState
    .get()
    .tasks.some(
      (task) => task.sha256 === sha256 && isOcrTaskActive(task) && !isOfAnotherAccount(task),
    )
}

async function submitOcrJob({
  key,
  file,
  sha256,
  pageCount,
}: Pick<PendingOcrConfirmation, 'key' | 'file' | 'sha256' | 'pageCount'>): Promise<void> {
  // Happens before anything is awaited, so the task leaves 'confirming' at once: the next question
  // moves up, and a second confirmation can't send this PDF again.
  patchOcrTask(key, { status: 'preparing', accountId: getSession()?.user.id })
  try {
    // The id is awaited before the patch is made, so status and `jobId` arrive together, and the
    // patch also stores the job for the next start.
    patchOcrTask(key, { status: 'queued', jobId: await createOcrJob(file, sha256, pageCount) })
  } catch (error) {
    settleRefusal(key, file, error)
  }
}

function settleRefusal(key: string, file: File, error: unknown): void {
  if (!(error instanceof DuplicatePdfError)) {
    failOcrTask(key, error)
    return
  }
  const { jobId, bookId, message } = error
  // With a job id, no book and no task following that job, this task takes the job over. If the
  // book exists or another task has the job, it ends as a duplicate.
  if (jobId && bookId === undefined && !isJobFollowed(jobId)) {
    // A job from before a restart, whose text only this task can still fetch.
    patchOcrTask(key, { status: 'queued', jobId, accountId: getSession()?.user.id })
    return
  }
  patchOcrTask(key, {
    status: 'duplicate',
    existingBookId: bookId,
    error: message,
    file: undefined,
  })
  pushOcrNotice({ kind: 'duplicate', title: file.name, incompleteCount: 0, bookId })
}

function isJobFollowed(jobId: string): boolean {
  // A task that is 'done' still counts; after a failed or cancelled one the job may be picked up
  // again.
  return ocrImportState
    .get()
    .tasks.some(
      (task) => task.jobId === jobId && task.status !== 'failed' && task.status !== 'cancelled',
    )
}
