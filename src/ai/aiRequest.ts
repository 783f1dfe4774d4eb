import { getDeviceId } from '../db/deviceId'
import { forceSignOut, getSession, isSessionGoneCode } from '../platform/account/session'
import { buildSettings } from '../utils/buildSettings'
import { parseJson } from '../utils/json'

export interface AiRequest {
  url: string
  method?: 'GET' | 'POST' | 'DELETE'
  /** A form is sent as it is, anything else as JSON. */
  body?: unknown
  /** Covers the whole exchange, the reading of the answer included. */
  timeoutMs: number
  requestId: string
}

/** The errors of one service: the only thing in which the services' requests differ. */
export interface AiFailures {
  /** A status outside 2xx. `token` is the session that was sent, for `accountErrorFromStatus`. */
  refused: (status: number, bodyText: string, token: string | undefined) => Error
  /** A 2xx answer that is not JSON. */
  unreadable: (status: number) => Error
  network: () => Error
  timeout: () => Error
  /** The browser stopped the transfer; counts as a network failure when not given. */
  aborted?: () => Error
}

/** One request to an AI service of the server. Resolves with the parsed answer and never retries. */
export async function sendAiRequest(
  { url, method = 'POST', body, timeoutMs, requestId }: AiRequest,
  failures: AiFailures,
): Promise<unknown> {
  const token = getSession()?.token
  const isJson = body !== undefined && !(body instanceof FormData)
  let response: Response
  let text: string
  try {
    response = await fetch(url, {
      method,
      headers: isJson ? aiJsonHeaders(requestId) : aiFeatureHeaders(requestId),
      body: isJson ? JSON.stringify(body) : (body as FormData | undefined),
      signal: AbortSignal.timeout(timeoutMs),
    })
    text = await response.text()
  } catch (error) {
    const name = error instanceof Error ? error.name : ''
    if (name === 'TimeoutError') throw failures.timeout()
    throw (name === 'AbortError' && failures.aborted?.()) || failures.network()
  }
  if (!response.ok) throw failures.refused(response.status, text, token)
  const answer = parseJson(text)
  if (answer === undefined) throw failures.unreadable(response.status)
  return answer
}

export function aiStreamHeaders(requestId: string): Record<string, string> {
  return { ...aiJsonHeaders(requestId), Accept: 'text/event-stream' }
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

function aiJsonHeaders(requestId: string): Record<string, string> {
  return { 'Content-Type': 'application/json', ...aiFeatureHeaders(requestId) }
}

function aiFeatureHeaders(requestId: string): Record<string, string> {
  const session = getSession()
  return {
    'X-App-Token': buildSettings.featureAppToken,
    'X-Device-Id': getDeviceId(),
    'X-Request-Id': requestId,
    ...(session && { Authorization: `Bearer ${session.token}` }),
  }
}
