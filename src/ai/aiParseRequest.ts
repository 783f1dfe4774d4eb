import { forceSignOut, getSession, isSessionGoneCode } from '../platform/account/session'
import { parseJson } from '../utils/json'
import { AiLocalRateLimitError, acquireAiToken } from './aiRateLimit'
import {
  AI_REQUEST_TIMEOUT_MS,
  AiServiceError,
  aiRequestHeaders,
  isJsonObjectText,
  parseAiErrorCode,
} from './aiService'

/** Waits until this device may send another analysis; fails when that takes too long. */
export async function awaitAiRateLimit(): Promise<void> {
  try {
    await acquireAiToken()
  } catch (error) {
    if (!(error instanceof AiLocalRateLimitError)) throw error
    throw new AiServiceError(error.message, error.retryable, error.code)
  }
}

/** One plain analysis request, once the device's own limit lets it through. */
export async function requestAiParseLimited(
  url: string,
  body: unknown,
  requestId: string,
): Promise<unknown> {
  await awaitAiRateLimit()
  return postAiParse(url, body, AI_REQUEST_TIMEOUT_MS, requestId)
}

/** Sends an analysis request and gives its parsed answer; fails with `AiServiceError` only. */
export async function postAiParse(
  url: string,
  body: unknown,
  timeoutMs: number,
  requestId: string,
): Promise<unknown> {
  const token = getSession()?.token
  let status: number
  let text: string
  try {
    const response = await fetch(url, {
      method: 'POST',
      headers: aiRequestHeaders(requestId),
      body: JSON.stringify(body),
      signal: AbortSignal.timeout(timeoutMs),
    })
    status = response.status
    text = await response.text()
  } catch (error) {
    throw connectionError(error)
  }
  if (status < 200 || status > 299) throw aiHttpError(status, text, token)
  const answer = parseJson(text)
  if (answer === undefined) throw new AiServiceError('AI 返回内容无法解析', true)
  return answer
}

/** What a refused analysis request tells the user; `token` is the one it was sent with. */
export function aiHttpError(status: number, bodyText: string, token?: string): AiServiceError {
  const code = parseAiErrorCode(bodyText)
  const account = accountErrorFromStatus(status, code, token)
  if (account) return new AiServiceError(account.message, account.retryable, account.code)
  switch (status) {
    case 400:
      return new AiServiceError('AI 请求参数异常', false)
    case 401:
    case 403:
      return new AiServiceError('AI 服务鉴权失败', false)
    case 429:
      return new AiServiceError('AI 请求过于频繁，请稍后再试', true)
    case 502:
      return new AiServiceError('AI 上游请求失败，请重试', true)
    case 503:
      // An answer without the service's own words comes from a gateway that is under load.
      if (!isJsonObjectText(bodyText)) {
        return new AiServiceError('操作太频繁，请稍后重试', true, 'RATE_LIMITED')
      }
      if (code === 'AI_DISABLED') return new AiServiceError('AI 暂不可用', true)
      if (code === 'BUDGET_EXHAUSTED') return new AiServiceError('AI 今日额度已用完', true)
      return new AiServiceError('AI 服务暂不可用', true)
    case 504:
      return new AiServiceError('AI 解析超时，请重试', true)
    default:
      return new AiServiceError(`AI 请求失败 (${status})`, status >= 500)
  }
}

/** The refusals that are about the account; one of an ended session also signs the user out here. */
export function accountErrorFromStatus(
  status: number,
  code: string | null,
  token?: string,
): { message: string; code: string; retryable: boolean } | null {
  // A request that was sent signed out says nothing about somebody who has signed in since.
  const isAboutSession = token !== undefined || !getSession()
  if (status === 401 && isSessionGoneCode(code) && isAboutSession) forceSignOut(token)
  const wantsSession = code === 'SESSION_REQUIRED' || code === 'UNAUTHORIZED'
  if (!wantsSession || (status !== 401 && status !== 403)) return null
  return { message: '请登录后使用 AI', code: 'SESSION_REQUIRED', retryable: false }
}

function connectionError(error: unknown): AiServiceError {
  const name = error instanceof Error ? error.name : ''
  if (name === 'TimeoutError') {
    console.error('[AI] XHR timeout')
    return new AiServiceError('AI 解析超时，请重试', true)
  }
  if (name === 'AbortError') return new AiServiceError('AI 请求已取消', true)
  console.error('[AI] XHR onerror')
  return new AiServiceError('网络连接失败，无法获取 AI 解析', true, 'NETWORK')
}
