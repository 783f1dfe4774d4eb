import { getSession } from '../../platform/account/session'
import { errorMessage } from '../../utils/errorMessage'
import { newRequestId } from '../../utils/network/request'
import { createStore } from '../../utils/store'
import { AiServiceError } from '../aiService'
import { forgetOcrJob, readStoredOcrJobs, storeOcrJob } from './storedOcrJobs'

export type OcrTaskStatus =
  | 'preparing'
  | 'confirming'
  | 'queued'
  | 'recognizing'
  | 'rename-pending'
  | 'done'
  | 'duplicate'
  | 'failed'
  | 'cancelled'

/** One PDF on its way to a text book. */
export interface OcrTask {
  key: string
  fileName: string
  title: string
  status: OcrTaskStatus
  elapsedSeconds: number
  incompleteCount: number
  /** Kept for the upload and for a retry. */
  file?: File
  sha256?: string
  pageCount?: number
  jobId?: string
  /** The user whose job it is; the server tells nobody else about it. */
  accountId?: string
  error?: string
  code?: string
  /** The book made from the same PDF, or the one that has the same title. */
  existingBookId?: number
  bookId?: number
  /** The result, while it waits for the user's decision about the title. */
  txtText?: string
  incompletePages?: number[]
}

/** A PDF that is uploaded once the user agrees. */
export type PendingOcrConfirmation = OcrTask &
  Required<Pick<OcrTask, 'file' | 'sha256' | 'pageCount'>>

export interface OcrImportNotice {
  id: string
  kind: 'done' | 'duplicate'
  title: string
  incompleteCount: number
  bookId?: number
}

export interface OcrImportState {
  /** Newest first. */
  tasks: OcrTask[]
  panelOpen: boolean
  notices: OcrImportNotice[]
  /** The one task that the user is asked about; others wait for their turn. */
  pendingConfirm: PendingOcrConfirmation | null
}

/**
 * Lives as long as the page, and begins with the jobs that the last one followed. Views read it through
 * `useOcrImportState`, which also follows the jobs.
 */
export const ocrImportState = createStore<OcrImportState>({
  tasks: readStoredOcrJobs().map((job) => ({
    ...job,
    key: newOcrId(),
    status: 'queued',
    elapsedSeconds: 0,
    incompleteCount: 0,
  })),
  panelOpen: false,
  notices: [],
  pendingConfirm: null,
})

export function updateOcrImportState(change: Partial<OcrImportState>): void {
  const state = { ...ocrImportState.get(), ...change }
  ocrImportState.set({ ...state, pendingConfirm: findPendingConfirm(state) })
}

/** A question stays until it is answered, then the oldest one is next. */
function findPendingConfirm({ tasks, pendingConfirm }: OcrImportState) {
  const waiting = tasks.filter(needsConfirmation)
  return waiting.find(({ key }) => key === pendingConfirm?.key) ?? waiting.at(-1) ?? null
}

function needsConfirmation(task: OcrTask): task is PendingOcrConfirmation {
  const { status, file, sha256, pageCount } = task
  return status === 'confirming' && Boolean(file && sha256 && pageCount)
}

export function newOcrId(): string {
  return `ocr-${newRequestId()}`
}

export function findOcrTask(key: string): OcrTask | undefined {
  return ocrImportState.get().tasks.find((task) => task.key === key)
}

/** Whether the server is working on the task, or will. */
export function isOcrTaskLive(task: OcrTask | undefined): task is OcrTask & { jobId: string } {
  return task?.jobId !== undefined && (task.status === 'queued' || task.status === 'recognizing')
}

const ACTIVE_STATUSES: readonly OcrTaskStatus[] = [
  'preparing',
  'confirming',
  'queued',
  'recognizing',
  'rename-pending',
]

/** Whether the task may still become a book, perhaps after a question to the user. */
export function isOcrTaskActive({ status }: OcrTask): boolean {
  return ACTIVE_STATUSES.includes(status)
}

export function patchOcrTask(key: string, fields: Partial<OcrTask>): void {
  const tasks = ocrImportState
    .get()
    .tasks.map((task) => (task.key === key ? { ...task, ...fields } : task))
  updateOcrImportState({ tasks })
  const task = findOcrTask(key)
  if (task && fields.jobId) storeOcrJob({ ...task, jobId: fields.jobId })
  else if (task?.jobId && !isAwaited(task)) forgetOcrJob(task.jobId)
}

/** Whether the server still has what the task needs to become a book. */
function isAwaited(task: OcrTask): boolean {
  return isOcrTaskLive(task) || task.status === 'rename-pending'
}

export const SIGN_IN_TO_GO_ON = '登录后继续'

/** Whether a job goes on as soon as its user has signed in; the server may also refuse a session. */
export function waitsForSignIn(task: OcrTask): boolean {
  return isOcrTaskLive(task) && (!getSession() || task.code === 'NEED_LOGIN')
}

/** Whether somebody else is signed in than the task's user. */
export function isOfAnotherAccount({ accountId }: OcrTask): boolean {
  const session = getSession()
  return accountId !== undefined && session !== null && session.user.id !== accountId
}

export function failOcrTask(key: string, error: unknown): void {
  const code = error instanceof AiServiceError ? error.code : undefined
  patchOcrTask(key, { status: 'failed', error: errorMessage(error), code })
}

export function cancelOcrTask(key: string, error?: string): void {
  patchOcrTask(key, { status: 'cancelled', error, file: undefined, txtText: undefined })
}

export function pushOcrNotice(notice: Omit<OcrImportNotice, 'id'>): void {
  updateOcrImportState({
    notices: [...ocrImportState.get().notices, { ...notice, id: newOcrId() }],
  })
}

export function dismissOcrNotice(id: string): void {
  updateOcrImportState({
    notices: ocrImportState.get().notices.filter((notice) => notice.id !== id),
  })
}

export function openOcrPanel(): void {
  updateOcrImportState({ panelOpen: true })
}

export function closeOcrPanel(): void {
  updateOcrImportState({ panelOpen: false })
}
