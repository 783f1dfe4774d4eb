import { sleep } from '../async'
import { isRecord, isText, parseJsonRecord } from '../json'
import { getDeviceId } from './deviceId'
import { fetchWithTimeout, SHORT_ANSWER_MS } from './request'

/** Why a request to the server failed; the message is for the user. */
export class ServerError extends Error {
  override name = 'ServerError'
  /** What a refusal says, if it is in JSON; the page of a gateway is not. */
  readonly answer?: RefusalAnswer
  /** Seconds until the request may be tried again, when the server names them. */
  readonly retryAfter?: number
  /** Whether an answer had begun when the connection failed. */
  readonly isCutOff: boolean

  constructor(
    /** HTTP status, 0 when no answer came. */
    readonly status: number,
    readonly code: string,
    message: string,
    details: {
      answer?: RefusalAnswer
      retryAfter?: number
      isCutOff?: boolean
      cause?: unknown
    } = {},
  ) {
    super(message, { cause: details.cause })
    this.answer = details.answer
    this.retryAfter = details.retryAfter
    this.isCutOff = details.isCutOff ?? false
  }

  /** What ended a request without an answer: "TimeoutError", "AbortError" or a failed connection. */
  get reason(): string {
    return this.cause instanceof Error ? this.cause.name : ''
  }
}

interface RefusalAnswer {
  code?: string
  message?: string
  [field: string]: unknown
}

export interface ServerRequest<Answer = unknown> {
  method?: 'GET' | 'POST' | 'DELETE'
  /** A form is sent as it is, anything else as JSON. */
  body?: unknown
  /** The token of a session, or `true` for the signed-in user's session, if there is one. */
  session?: string | true
  /** Names the app and this device to the services that ask for it. */
  appToken?: string
  headers?: Record<string, string>
  cache?: RequestCache
  /** For the whole exchange. Without it, an answer has 15 s to begin and 30 s to end. */
  timeoutMs?: number
  /** Takes the place of the time limits. */
  signal?: AbortSignal
  /** The pause before the one further attempt that this failure deserves; none when undefined. */
  retryDelayMs?: (failure: unknown) => number | undefined
  /** Takes the answer out of a response, as JSON by default; when it throws, the attempt has failed. */
  read?: (response: Response) => Answer | Promise<Answer>
  fetch?: (url: string, init: RequestInit) => Promise<Response>
}

/** What requests need of the account, which stands above this module and registers itself. */
interface SessionKeeper {
  /** The signed-in user's token. */
  currentToken: () => string | undefined
  /** Signs the user out when the refusal says that the session has ended; `token` is what was sent. */
  onRefusal: (refusal: ServerError, token: string | undefined) => Promise<void>
}

let sessionKeeper: SessionKeeper | undefined

export function registerSessionKeeper(keeper: SessionKeeper): void {
  sessionKeeper = keeper
}

/** Rejects with a `ServerError`, or with what `read` finds wrong with the answer. */
export async function serverRequest<Answer = unknown>(
  url: string,
  request: ServerRequest<Answer> = {},
): Promise<Answer> {
  try {
    return await attempt(url, request)
  } catch (error) {
    const delayMs = request.retryDelayMs?.(error)
    if (delayMs === undefined) throw error
    await sleep(delayMs)
    return attempt(url, request)
  }
}

async function attempt<Answer>(url: string, request: ServerRequest<Answer>): Promise<Answer> {
  const { method, body, session, appToken, cache, timeoutMs, read = readJson } = request
  const token = session === true ? sessionKeeper?.currentToken() : session
  const isJson = body !== undefined && !(body instanceof FormData)
  // Where the caller sets the time, an answer may take all of it to begin.
  const send = request.fetch ?? (timeoutMs || request.signal ? fetch : fetchWithTimeout)
  const signal = request.signal ?? AbortSignal.timeout(timeoutMs ?? SHORT_ANSWER_MS)
  const sent = send(url, {
    method,
    cache,
    headers: {
      ...(isJson && { 'Content-Type': 'application/json' }),
      ...(appToken && { 'X-App-Token': appToken, 'X-Device-Id': getDeviceId() }),
      ...(token && { Authorization: `Bearer ${token}` }),
      ...request.headers,
    },
    body: isJson ? JSON.stringify(body) : (body as FormData | undefined),
    signal,
  })
  const response = await Promise.race([sent, rejectOnAbort(signal)]).catch(failConnection)
  if (!response.ok) {
    const refusal = await readRefusal(response)
    if (session) await sessionKeeper?.onRefusal(refusal, token)
    throw refusal
  }
  try {
    return await read(response)
  } catch (error) {
    if (error instanceof TypeError || error instanceof DOMException) failConnection(error, true)
    throw error
  }
}

/** Ends the wait for the phone app's `fetch`, which knows no signals. */
function rejectOnAbort(signal: AbortSignal): Promise<never> {
  return new Promise((_resolve, reject) => {
    // Older web views name no reason.
    const end = () => reject(signal.reason ?? new DOMException('Aborted', 'AbortError'))
    if (signal.aborted) end()
    signal.addEventListener('abort', end, { once: true })
  })
}

/** The phone app's `fetch` rejects with errors of its own, so every kind of error counts. */
function failConnection(cause: unknown, isCutOff = false): never {
  throw new ServerError(0, 'network_error', '网络连接失败，请检查网络后重试', { cause, isCutOff })
}

async function readJson(response: Response) {
  return response.status === 204 ? undefined : response.json()
}

/** Some services put code and message into the body itself, others into its `error`. */
async function readRefusal(response: Response): Promise<ServerError> {
  const body = parseJsonRecord(await response.text().catch(() => ''))
  const { error } = body ?? {}
  const said = { ...body, ...(isRecord(error) ? error : isText(error) && { code: error }) }
  const code = isText(said.code) ? said.code : undefined
  const message = isText(said.message) ? said.message : undefined
  const retryAfter = Number(response.headers.get('Retry-After'))
  return new ServerError(
    response.status,
    code ?? 'unknown_error',
    message ?? '服务暂时不可用，请稍后再试',
    {
      answer: body && { ...said, code, message },
      retryAfter: retryAfter > 0 && Number.isFinite(retryAfter) ? retryAfter : undefined,
    },
  )
}
