import { isRecord, parseJsonRecord } from '../../utils/json'
import { newRequestId } from '../../utils/network/request'
import { SERVER_ORIGIN } from '../../utils/network/serverOrigin'
import {
  type AiFailures,
  type AiRequest,
  accountErrorFromStatus,
  sendAiRequest,
} from '../aiRequest'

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

export const OCR_DUPLICATE_CODE = 'DUPLICATE_SHA256'
export const OCR_DUPLICATE_TEXT = '这份 PDF 已在导入队列/书架中'
export const OCR_TOO_LARGE_CODE = 'FILE_TOO_LARGE'
export const OCR_TOO_LARGE_TEXT = '文件超过 100 MiB，请拆分后再导入'

const UPLOAD_TIMEOUT_MS = 120_000
const STATUS_TIMEOUT_MS = 15_000

/** A failed request of the recognition service; its message is for the user. */
export class PdfOcrError extends Error {
  override name = 'PdfOcrError'

  constructor(
    message: string,
    /** 0 when no answer came. */
    readonly status: number,
    readonly code?: string,
    readonly retryable = false,
    /** Of a duplicate: the job that holds the same PDF, and the book made from it. */
    readonly jobId?: string,
    readonly bookId?: number,
  ) {
    super(message)
  }
}

const FAILURES: AiFailures = {
  refused: ocrHttpError,
  unreadable: (status) => new PdfOcrError('OCR 返回内容无法解析', status, undefined, true),
  network: () => new PdfOcrError('网络连接失败', 0, 'NETWORK', true),
  timeout: () => new PdfOcrError('OCR 请求超时，请重试', 0, 'TIMEOUT', true),
}

/** Resolves with the number of pages. */
export async function preflightPdfOcr(file: File): Promise<number> {
  const answer = await ocrRequest('/preflight', {
    body: formOf(file),
    timeoutMs: UPLOAD_TIMEOUT_MS,
  })
  const pageCount = numberOf(answer.page_count) ?? numberOf(answer.pageCount) ?? 0
  if (pageCount <= 0)
    throw new PdfOcrError('无法读取 PDF 页数（可能加密或损坏）', 400, 'INVALID_PDF')
  return pageCount
}

/** Resolves with the id of the queued job. */
export async function createOcrJob(file: File, sha256: string, pageCount: number): Promise<string> {
  const body = formOf(file)
  body.set('sha256', sha256)
  body.set('page_count', String(pageCount))
  const requestId = `ocr-${sha256.slice(0, 24)}`
  const answer = await ocrRequest('/jobs', { body, requestId, timeoutMs: UPLOAD_TIMEOUT_MS })
  if (answer.duplicate === true || answer.deduplicated === true) throw duplicateError(409, answer)
  if (typeof answer.jobId !== 'string')
    throw new PdfOcrError('OCR 任务创建失败', 500, 'JOB_ID_MISSING', true)
  return answer.jobId
}

export async function getOcrJob(jobId: string): Promise<OcrJobStatus> {
  const answer = await ocrRequest(`/jobs/${encodeURIComponent(jobId)}`, { method: 'GET' })
  const { incompletePages } = answer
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
  const answer = await sendAiRequest(
    { url, timeoutMs: STATUS_TIMEOUT_MS, requestId: newRequestId(), ...request },
    FAILURES,
  )
  return isRecord(answer) ? answer : {}
}

function ocrHttpError(status: number, bodyText: string, token?: string): PdfOcrError {
  const body = parseJsonRecord(bodyText) ?? {}
  const nested = isRecord(body.error) ? body.error : {}
  const code = textOf(nested.code) ?? textOf(body.code)
  const message = textOf(nested.message) || textOf(body.message)
  const refusal = (text: string, defaultCode?: string) =>
    new PdfOcrError(text, status, code ?? defaultCode, status === 429 || status >= 500)

  const account = accountErrorFromStatus(status, code ?? null, token)
  if (account) return new PdfOcrError(account.message, status, account.code, account.retryable)
  if (status === 409 || code === OCR_DUPLICATE_CODE) return duplicateError(status, body)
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

function duplicateError(status: number, { jobId, bookId }: Answer): PdfOcrError {
  return new PdfOcrError(
    OCR_DUPLICATE_TEXT,
    status,
    OCR_DUPLICATE_CODE,
    false,
    textOf(jobId),
    numberOf(bookId),
  )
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
  return Number.isFinite(value) ? (value as number) : undefined
}
