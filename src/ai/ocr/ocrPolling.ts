import { useEffect, useSyncExternalStore } from 'react'
import { errorMessage } from '../../utils/errorMessage'
import { useStore } from '../../utils/useStore'
import { AiServiceError } from '../aiService'
import { getOcrJob, type OcrJobStatus } from './ocrClient'
import { finishOcrJob, OCR_FAILED_TEXT } from './ocrResult'
import {
  cancelOcrTask,
  failOcrTask,
  findOcrTask,
  isOcrTaskLive,
  type OcrImportState,
  type OcrTaskStatus,
  ocrImportState,
  patchOcrTask,
} from './ocrState'

const OCR_POLL_INTERVAL_MS = 5000

/** The imports' state. Jobs are polled while the one view that uses this is mounted and the page is visible. */
export function useOcrImportState(): OcrImportState {
  const state = useStore(ocrImportState)
  const isVisible = useSyncExternalStore(watchVisibility, () => !document.hidden)
  const shouldPoll = isVisible && state.tasks.some(isOcrTaskLive)
  useEffect(() => {
    if (!shouldPoll) return
    const timer = setInterval(pollOcrJobs, OCR_POLL_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [shouldPoll])
  return state
}

export async function pollOcrJobs(): Promise<void> {
  const live = ocrImportState.get().tasks.filter(isOcrTaskLive)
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
  const { status, elapsedSeconds, pageCount = task.pageCount } = job
  if (status === 'done') await finishOcrJob(key, job.text, job.incompletePages)
  else if (status === 'cancelled') cancelOcrTask(key, job.error)
  else if (status === 'failed')
    patchOcrTask(key, { status, error: job.error || OCR_FAILED_TEXT, code: job.errorCode })
  // A status that this version doesn't know ends the polling of its task.
  else patchOcrTask(key, { status: status as OcrTaskStatus, elapsedSeconds, pageCount })
}

function applyPollFailure(key: string, error: unknown): void {
  if (!isOcrTaskLive(findOcrTask(key))) return
  if (error instanceof AiServiceError && !error.retryable) failOcrTask(key, error)
  else patchOcrTask(key, { error: errorMessage(error) })
}

function watchVisibility(listener: () => void): () => void {
  document.addEventListener('visibilitychange', listener)
  return () => document.removeEventListener('visibilitychange', listener)
}
