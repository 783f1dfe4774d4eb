/*
 * Follows the jobs on the server and writes their progress to the shared `ocrImportState`. While
 * the hook's conditions hold, a timer calls `pollOcrJobs`, which asks for the live tasks side by
 * side and hands each outcome to `applyJobStatus` or `applyPollFailure`. Both look the task up
 * again, as it may have been cancelled or finished while the request was under way.
 */
import { useEffect, useSyncExternalStore } from 'react'
import { useAuth } from '../../platform/account/AuthProvider'
import { errorMessage } from '../../utils/errorMessage'
import { useStore } from '../../utils/useStore'
import { AiServiceError, isGateErrorCode } from '../aiService'
import { getOcrJob, type OcrJobStatus } from './ocrClient'
import { finishOcrJob, OCR_FAILED_TEXT } from './ocrResult'
import {
  cancelOcrTask,
  failOcrTask,
  findOcrTask,
  isOcrTaskLive,
  isOfAnotherAccount,
  type OcrImportState,
  type OcrTaskStatus,
  ocrImportState,
  patchOcrTask,
} from './ocrState'

const OCR_POLL_INTERVAL_MS = 5000

/**
 * The imports' state without the tasks of other accounts. Jobs are polled while the one view that uses
 * this is mounted, the page is visible and their user is signed in.
 */
export function useOcrImportState(): OcrImportState {
  const state = useStore(ocrImportState)
  const isVisible = useSyncExternalStore(watchVisibility, () => !document.hidden)
  const isSignedIn = useAuth().status === 'authenticated'
  const tasks = state.tasks.filter((task) => !isOfAnotherAccount(task))
  const shouldPoll = isVisible && isSignedIn && tasks.some(isOcrTaskLive)
  // Depends on the boolean alone, so the store's changes after a poll don't restart the timer. The
  // first poll comes 5 seconds after the start, and the timer ends with the last live task.
  useEffect(() => {
    if (!shouldPoll) return
    const timer = setInterval(pollOcrJobs, OCR_POLL_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [shouldPoll])
  return { ...state, tasks }
}

export async function pollOcrJobs(): Promise<void> {
  const live = ocrImportState
    .get()
    .tasks.filter(isOcrTaskLive)
    .filter((task) => !isOfAnotherAccount(task))
  // A failure is handled per task and doesn't stop the others. Rounds may overlap, since a request
  // can take 15 seconds and the next round starts after 5.
  await Promise.all(
    live.map(({ key, jobId }) =>
      getOcrJob(jobId).then(
        (job) => applyJobStatus(key, job),
        (error) => applyPollFailure(key, error),
      ),
    ),
  )
}

async function applyJobStatus(key: string, job: OcrJobStatus): Promise<void> {
  const task = findOcrTask(key)
  if (!isOcrTaskLive(task)) return
  // An answer without a page count keeps the one from the preflight.
  const { status, elapsedSeconds, pageCount = task.pageCount } = job
  if (status === 'done') await finishOcrJob(key, job.text, job.incompletePages)
  else if (status === 'cancelled') cancelOcrTask(key, job.error)
  else if (status === 'failed')
    patchOcrTask(key, { status, error: job.error || OCR_FAILED_TEXT, code: job.errorCode })
  // A status that this version doesn't know ends the polling of its task.
  else
    patchOcrTask(key, {
      status: status as OcrTaskStatus,
      elapsedSeconds,
      pageCount,
      code: undefined,
    })
}

function applyPollFailure(key: string, error: unknown): void {
  if (!isOcrTaskLive(findOcrTask(key))) return
  // An error of another kind has no `retryable` and counts as retryable, so it leaves the task
  // live.
  const { code, retryable = true } = error instanceof AiServiceError ? error : {}
  // The status stays untouched here, so the next round asks again. The code is kept because
  // `waitsForSignIn` reads it.
  if (retryable || isGateErrorCode(code)) patchOcrTask(key, { error: errorMessage(error), code })
  else failOcrTask(key, error)
}

function watchVisibility(listener: () => void): () => void {
  document.addEventListener('visibilitychange', listener)
  return () => document.removeEventListener('visibilitychange', listener)
}
