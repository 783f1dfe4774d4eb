/*
 * Serves the upload, progress and cancelling of OCR jobs. A request first passes the account
 * check, then an upload is limited in size, read from its form and counted for pages before
 * `OcrJobs` receives it. Jobs are looked up together with the account, and refusals are thrown as
 * `AiRefusal`.
 */
import { createHash } from 'node:crypto'
import { type Context, Hono } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { type AiAccess, requireAccount } from '../ai/aiAccess'
import { AiRefusal } from '../ai/aiRefusal'
import { type OcrJob, OcrJobs } from './ocrJobs'
import { countPdfPages } from './readPdf'

type SignedIn = { Variables: { accountId: string } }

const LARGEST_PDF = 100 * 1024 * 1024
/**
 * Room for the form's boundaries and headers, so that a PDF of exactly 100 MiB still fits.
 */
const FORM_OVERHEAD = 64 * 1024

const limitUpload = bodyLimit({
  maxSize: LARGEST_PDF + FORM_OVERHEAD,
  onError() {
    throw new AiRefusal(413, 'FILE_TOO_LARGE', '文件超过 100 MiB')
  },
})

/** Turns PDFs into text, below /v1/ai/ocr. Needs neither a model nor the network. */
export function ocrRoutes(access: AiAccess): Hono<SignedIn> {
  const routes = new Hono<SignedIn>()
  const jobs = new OcrJobs()

  function requestedJob(c: Context<SignedIn>): OcrJob {
    const job = jobs.find(c.var.accountId, c.req.param('id') ?? '')
    if (!job) throw new AiRefusal(404, 'JOB_NOT_FOUND', '识别任务已不存在，请重新导入这份 PDF')
    return job
  }

  // Before any upload is read.
  routes.use((c, next) => {
    // Hono runs handlers in the order they are registered, so this must stay above the routes,
    // which rely on `accountId`.
    c.set('accountId', requireAccount(c, access).id)
    return next()
  })

  routes.post('/preflight', limitUpload, async (c) =>
    c.json({ page_count: (await readUpload(c)).pageCount }),
  )

  routes.post('/jobs', limitUpload, async (c) => {
    const { bytes, pageCount } = await readUpload(c)
    // Taken from the content alone, so a renamed copy still counts as the same file.
    const sha256 = createHash('sha256').update(bytes).digest('hex')
    const upload = { accountId: c.var.accountId, sha256, pageCount }
    const same = jobs.findUnfinished(upload)
    if (same) return c.json({ duplicate: true, jobId: same.id })
    return c.json({ jobId: jobs.add(upload, bytes).id, status: 'queued' }, 202)
  })

  routes.get('/jobs/:id', (c) => {
    // A running job is measured up to now. A queued one has no start, which then falls back to
    // `endedAt` and gives 0 seconds; that default needs `endedAt` to stand before it.
    const { id, state, pageCount, endedAt = Date.now(), startedAt = endedAt } = requestedJob(c)
    const elapsedSeconds = Math.round((endedAt - startedAt) / 1000)
    return c.json({ jobId: id, ...state, pageCount, elapsedSeconds })
  })

  routes.post('/jobs/:id/cancel', (c) => {
    const job = requestedJob(c)
    jobs.cancel(job)
    // Read after the cancel: a job that had already ended reports "done" or "failed" instead.
    return c.json({ jobId: job.id, status: job.state.status })
  })
  return routes
}

async function readUpload(c: Context): Promise<{ bytes: Uint8Array; pageCount: number }> {
  // A body that is no form ends up like a form without a file: both are refused with 400.
  const file = (await c.req.formData().catch(() => undefined))?.get('file')
  if (!(file instanceof Blob)) throw new AiRefusal(400, 'INVALID_INPUT', '请求里没有文件')
  const bytes = new Uint8Array(await file.arrayBuffer())
  const pageCount = await countPdfPages(bytes)
  if (pageCount === 0) throw new AiRefusal(400, 'INVALID_PDF', 'PDF 无法识别（可能加密或损坏）')
  return { bytes, pageCount }
}
