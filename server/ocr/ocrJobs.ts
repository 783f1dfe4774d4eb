/*
 * Holds each recognition job from upload to a day after its end. `add` queues a job, `run` reads
 * its pages and turns them into a result, and `end` records the outcome. A cancel can arrive at
 * any point, so `endedAt` decides: once it is set, the state no longer changes.
 */
import { randomUUID } from 'node:crypto'
import { createSerialQueue } from '../../src/utils/async'
import { DAY_MS } from '../../src/utils/time/days'
import { rebuildParagraphs } from './paragraphs'
import { type PdfPage, readPdfPages } from './readPdf'

type JobState =
  | { status: 'queued' | 'recognizing' | 'cancelled' }
  | { status: 'done'; text: string; incompletePages: number[] }
  | { status: 'failed'; error: string; errorCode: string }

interface Upload {
  accountId: string
  sha256: string
  pageCount: number
}

/**
 * A job cancelled in the queue has `endedAt` but no `startedAt`.
 */
export interface OcrJob extends Upload {
  id: string
  state: JobState
  startedAt?: number
  endedAt?: number
  stop: AbortController
}

const LOWEST_CONFIDENCE = 60

/** The recognition jobs, in memory. They run one after another, and are forgotten a day after their end. */
export class OcrJobs {
  private readonly jobs = new Map<string, OcrJob>()
  private readonly enqueue = createSerialQueue()

  add(upload: Upload, bytes: Uint8Array): OcrJob {
    const job: OcrJob = {
      ...upload,
      id: randomUUID(),
      state: { status: 'queued' },
      stop: new AbortController(),
    }
    this.jobs.set(job.id, job)
    // Not awaited: the caller gets the job while it is still queued. The closure keeps the bytes
    // in memory until its turn.
    this.enqueue(() => this.run(job, bytes))
    return job
  }

  find(accountId: string, id: string): OcrJob | undefined {
    const job = this.jobs.get(id)
    // Another account's job looks the same as one that does not exist.
    return job?.accountId === accountId ? job : undefined
  }

  /** The user's queued or running job for the same file. */
  findUnfinished({ accountId, sha256 }: Upload): OcrJob | undefined {
    return [...this.jobs.values()].find(
      (job) => job.accountId === accountId && job.sha256 === sha256 && !job.endedAt,
    )
  }

  cancel(job: OcrJob): void {
    this.end(job, { status: 'cancelled' })
    // Only after `end`: stopping the reader makes `run` fail, and with `endedAt` already set that
    // failure is neither logged nor recorded.
    job.stop.abort()
  }

  private async run(job: OcrJob, bytes: Uint8Array): Promise<void> {
    // Cancelled while it waited in the queue.
    if (job.endedAt) return
    job.state = { status: 'recognizing' }
    job.startedAt = Date.now()
    try {
      this.end(job, resultOf(await readPdfPages(bytes, job.stop.signal)))
    } catch (error) {
      if (!job.endedAt) console.warn('[ocr]', error)
      this.end(job, { status: 'failed', error: '识别失败，请重试', errorCode: 'OCR_FAILED' })
    }
  }

  private end(job: OcrJob, state: JobState): void {
    if (job.endedAt) return
    job.state = state
    job.endedAt = Date.now()
    // `unref` lets the process exit without waiting a day for this timer.
    setTimeout(() => this.jobs.delete(job.id), DAY_MS).unref()
  }
}

function resultOf(pages: PdfPage[]): JobState {
  const texts = pages.map(rebuildParagraphs)
  if (!texts.some(Boolean))
    return { status: 'failed', error: '这份 PDF 里没有识别到文字', errorCode: 'NO_TEXT' }
  // Pages with a text layer have no confidence and count as 100. Confidences of none, 45 and 30
  // with texts "a", "b" and "" give [2]: the third page has no text to be incomplete.
  const incompletePages = pages.flatMap(({ confidence = 100 }, index) =>
    texts[index] && confidence < LOWEST_CONFIDENCE ? index + 1 : [],
  )
  // Empty pages keep their place, so splitting at the form feeds gives one text per page.
  return { status: 'done', text: texts.join('\f'), incompletePages }
}
