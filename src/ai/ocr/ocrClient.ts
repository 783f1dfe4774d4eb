/*
 * Talks to the server's OCR endpoints and turns their answers into typed values or an
 * `AiServiceError`. Calls go through `ocrRequest`, which reduces an answer that isn't an object to
 * an empty record, so callers read single fields with `textOf` and `numberOf` and decide what a
 * missing one means. Refusals become errors in `ocrRefusal`, other failures in `FAILURES`.
 * Creating a job needs the page count that the preflight yields. Nothing is kept between calls.
 */
import { isRecord } from '../../utils/json'
import { SERVER_ORIGIN } from '../../utils/network/serverOrigin'
import type { ServerError } from '../../utils/network/serverRequest'
import { type AiFailures, type AiRequest, sendAiRequest } from '../aiRequest'
import { AiServiceError } from '../aiService'

export interface OcrJobStatus {
  status: string
  elapsedSeconds: number
  pageCount?: number
  /** Pages are separated by form feeds. */
  text?: string
  /** Page numbers, from 1. */
  incompletePages?: number[]
  error?: string
  errorCode?: string
}

type Answer = Record<string, unknown>

const OCR_DUPLICATE_CODE = 'DUPLICATE_SHA256'
export const OCR_DUPLICATE_TEXT = '这份 PDF 已在导入队列/书架中'
export const OCR_TOO_LARGE_CODE = 'FILE_TOO_LARGE'
export const OCR_TOO_LARGE_TEXT = '文件超过 100 MiB，请拆分后再导入'

const UPLOAD_TIMEOUT_MS = 120_000
const STATUS_TIMEOUT_MS = 15_000

/** The server has the same PDF already: in a job, and perhaps in the book made from it. */
export class DuplicatePdfError extends AiServiceError {
  readonly jobId?: string
  readonly bookId?: number

  /**
   * Takes the raw answer of either a successful or a refused request. An id of the wrong type
   * becomes undefined, so both may be missing.
   */
  constructor({ jobId, bookId }: Answer) {
    super(OCR_DUPLICATE_TEXT, false, OCR_DUPLICATE_CODE)
    this.jobId = textOf(jobId)
    this.bookId = numberOf(bookId)
  }
}

const FAILURES: AiFailures = {
  refused: ocrRefusal,
  // This failure and the next two are marked retryable, which lets a polled task stay live instead
  // of failing.
  unreadable: () => new AiServiceError('OCR 返回内容无法解析', true),
  network: () => new AiServiceError('网络连接失败', true, 'NETWORK'),
  timeout: () => new AiServiceError('OCR 请求超时，请重试', true, 'TIMEOUT'),
}

/** Resolves with the number of pages. */
export async function preflightPdfOcr(file: File): Promise<number> {
  const answer = await ocrRequest('/preflight', {
    body: formOf(file),
    timeoutMs: UPLOAD_TIMEOUT_MS,
  })
  // Both spellings of the field are accepted. A missing count falls to 0 and is refused like a
  // negative one.
  const pageCount = numberOf(answer.page_count) ?? numberOf(answer.pageCount) ?? 0
  if (pageCount <= 0)
    throw new AiServiceError('无法读取 PDF 页数（可能加密或损坏）', false, 'INVALID_PDF')
  return pageCount
}

/** Resolves with the id of the queued job. */
export async function createOcrJob(file: File, sha256: string, pageCount: number): Promise<string> {
  const body = formOf(file)
  body.set('sha256', sha256)
  body.set('page_count', String(pageCount))
  // Derived from the hash, so sending the same PDF again repeats the id: `ocr-` and the first 24
  // characters of the hash.
  const requestId = `ocr-${sha256.slice(0, 24)}`
  const answer = await ocrRequest('/jobs', { body, requestId, timeoutMs: UPLOAD_TIMEOUT_MS })
  // Must come before the look at `jobId`: the answer for a duplicate may name the existing job,
  // which would otherwise be returned as a new one.
  if (answer.duplicate === true || answer.deduplicated === true) throw new DuplicatePdfError(answer)
  if (typeof answer.jobId !== 'string')
    throw new AiServiceError('OCR 任务创建失败', true, 'JOB_ID_MISSING')
  return answer.jobId
}

export async function getOcrJob(jobId: string): Promise<OcrJobStatus> {
  const answer = await ocrRequest(`/jobs/${encodeURIComponent(jobId)}`, { method: 'GET' })
  const { incompletePages } = answer
  // An empty answer reads as 'queued' with 0 seconds, so the task goes on being polled. Entries of
  // `incompletePages` that aren't finite numbers are dropped: [2, "3", null] gives [2].
  return {
    status: textOf(answer.status) ?? 'queued',
    elapsedSeconds: numberOf(answer.elapsedSeconds) ?? 0,
    pageCount: numberOf(answer.pageCount) ?? numberOf(answer.page_count),
    text: textOf(answer.text),
    incompletePages: Array.isArray(incompletePages)
      ? incompletePages.filter(Number.isFinite)
      : undefined,
    error: textOf(answer.error),
    errorCode: textOf(answer.errorCode),
  }
}

export async function requestOcrCancel(jobId: string): Promise<void> {
  await ocrRequest(`/jobs/${encodeURIComponent(jobId)}/cancel`)
}

async function ocrRequest(path: string, request: Partial<AiRequest> = {}): Promise<Answer> {
  const url = `${SERVER_ORIGIN}/v1/ai/ocr${path}`
  // The caller's fields are spread last, so an upload's 120 s replace the 15 s given here.
  const answer = await sendAiRequest({ url, timeoutMs: STATUS_TIMEOUT_MS, ...request }, FAILURES)
  return isRecord(answer) ? answer : {}
}

/**
 * The order of the checks decides. A duplicate is recognised by its code whatever the status is,
 * and 503 must stand before the general check for 500 and above: 503 may show the server's
 * message, while 502 gets the fixed text with its number. A code sent by the server wins over the
 * default one.
 */
function ocrRefusal({ status, answer = {} }: ServerError): AiServiceError {
  const { code, message } = answer
  const refusal = (text: string, defaultCode?: string) =>
    new AiServiceError(text, status === 429 || status >= 500, code ?? defaultCode)

  if (status === 409 || code === OCR_DUPLICATE_CODE) return new DuplicatePdfError(answer)
  if (status === 413) return refusal(OCR_TOO_LARGE_TEXT, OCR_TOO_LARGE_CODE)
  if (status === 400) return refusal(message || 'PDF 无法识别（可能加密或损坏）')
  if (status === 408) return refusal(message || '处理超时，请重试')
  if (status === 401 || status === 403)
    return refusal(message || '请先登录后再导入 PDF', 'NEED_LOGIN')
  if (status === 429) return refusal('操作过于频繁，请稍后再试', 'RATE_LIMITED')
  if (status === 503) return refusal(message || 'AI 服务暂不可用，请稍后重试')
  if (status >= 500) return refusal(`OCR 服务异常 (${status})，请稍后重试`)
  return refusal(message || `OCR 请求失败 (${status})`)
}

function formOf(file: File): FormData {
  const form = new FormData()
  form.set('file', file)
  return form
}

function textOf(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined
}

function numberOf(value: unknown): number | undefined {
  // `Number.isFinite` converts nothing, so "12" gives undefined, as NaN does.
  return Number.isFinite(value) ? (value as number) : undefined
}
