import { isRecord, isText } from '../../utils/json'
import { readCachedJson, writeCachedJson } from '../../utils/network/cachedJson'

/** A PDF that the server has, and whose book is still to come. */
interface StoredOcrJob {
  jobId: string
  fileName: string
  title: string
  pageCount?: number
  /** Missing in jobs from before it was stored; those are anybody's. */
  accountId?: string
}

const STORAGE_KEY = 'nuvik_ocr_jobs_v1'

/** The jobs that this page has found in the storage or put there. */
const seen = new Set<string>()

/** The jobs that were under way when the app was left. */
export function readStoredOcrJobs(): StoredOcrJob[] {
  const jobs = Object.values(readJobs()).filter(isStoredJob)
  for (const { jobId } of jobs) seen.add(jobId)
  return jobs
}

/** Keeps a job for the next start. */
export function storeOcrJob(job: StoredOcrJob): void {
  const { jobId, fileName, title, pageCount, accountId } = job
  const stored = { jobId, fileName, title, pageCount, accountId }
  writeCachedJson(STORAGE_KEY, { ...readJobs(), [jobId]: stored })
  if (readJobs()[jobId]) seen.add(jobId)
}

/** For a job whose book has come, or that nobody waits for. */
export function forgetOcrJob(jobId: string): void {
  const { [jobId]: job, ...others } = readJobs()
  if (job) writeCachedJson(STORAGE_KEY, others)
}

/** Whether another tab has made the job's book or given it up. */
export function isSettledElsewhere(jobId: string): boolean {
  return seen.has(jobId) && !readJobs()[jobId]
}

function readJobs(): Record<string, unknown> {
  const jobs = readCachedJson(STORAGE_KEY)
  return isRecord(jobs) ? jobs : {}
}

function isStoredJob(job: unknown): job is StoredOcrJob {
  return isRecord(job) && [job.jobId, job.fileName, job.title].every(isText)
}
