/*
 * Sends one analysis request and turns the reply into an answer. `streamAiParse` waits for a
 * token, then runs `openStream` and `readAnswer` under one signal that stands for both the
 * caller's cancel and the time limit. `readAnswer` passes decoded pieces to the event parser;
 * progress goes straight to the callbacks, while the answer or the first error is put aside until
 * reading ends. Errors from both steps meet in one `catch`, and the `finally` block releases the
 * timer, the listener and the browser fetch.
 */
import { openBrowserFetch } from '../../platform/browserFetch'
import { nativeBridge } from '../../platform/nativeBridge'
import { isRecord, parseJson, textOrEmpty } from '../../utils/json'
import { ServerError } from '../../utils/network/serverRequest'
import { sendAiRequest } from '../aiRequest'
import {
  AI_REQUEST_TIMEOUT_MS,
  AiServiceError,
  aiParseUrl,
  aiRetryDelayMs,
  isAiLeg,
} from '../aiService'
import {
  aiCancelledError,
  aiFormatError,
  awaitAiRateLimit,
  buildAiParseBody,
  checkAiParseRequest,
  PARSE_FAILURES,
  parseAiDonePayload,
  toAiParseAnswer,
} from './aiParseRequest'
import type { AiParseAnswer, AiParseRequest, AiStreamCallbacks } from './aiParseTypes'
import { parseEventStream } from './eventStream'

/** Asks for an analysis and reports its text as it arrives; fails with `AiServiceError` only. */
export async function streamAiParse(
  request: AiParseRequest,
  callbacks: AiStreamCallbacks,
  signal?: AbortSignal,
): Promise<AiParseAnswer> {
  checkAiParseRequest(request)
  // Waiting in line comes before the timer is set, so it does not use up the time limit.
  await awaitAiRateLimit(signal)

  const controller = new AbortController()
  const abort = () => controller.abort()
  // The signal may have been aborted during the wait, and a listener added now would not hear of
  // it.
  if (signal?.aborted) abort()
  signal?.addEventListener('abort', abort, { once: true })
  let timedOut = false
  const timer = setTimeout(() => {
    timedOut = true
    abort()
  }, AI_REQUEST_TIMEOUT_MS)

  const browser = openStreamingFetch()
  let hasAnswerBegun = false
  try {
    const response = await openStream(request, controller.signal, browser.fetch)
    hasAnswerBegun = true
    // The `await` keeps the reading inside this block; without it, `finally` would stop the timer
    // and remove the browser fetch before the answer was read.
    return await readAnswer(response, callbacks)
  } catch (error) {
    // The time limit aborts the same controller, so it has to be told apart first. The last
    // argument is true only if no response had begun.
    if (timedOut) throw new AiServiceError('AI 解析超时，请重试', true, 'TIMEOUT', !hasAnswerBegun)
    if (signal?.aborted) throw aiCancelledError()
    if (error instanceof AiServiceError) throw error
    // The connection broke in the middle of the answer.
    throw new AiServiceError('AI 请求失败，请重试', true, 'NETWORK')
  } finally {
    clearTimeout(timer)
    signal?.removeEventListener('abort', abort)
    browser.remove()
  }
}

type Fetch = (url: string, init: RequestInit) => Promise<Response>

/** Sends requests whose answers arrive piece by piece, also in the native app. */
function openStreamingFetch(): { fetch: Fetch; remove: () => void } {
  if (!nativeBridge.isNative() || !document.body) return { fetch, remove() {} }
  const browser = openBrowserFetch()
  return {
    async fetch(url, init) {
      // A missing or failing `browser.fetch` gives `undefined`, which leads to the page's own
      // `fetch` below. A cancel ends up as `undefined` too.
      const response = await browser.fetch?.(url, init).catch(() => undefined)
      // The page's own `fetch` knows no signals and would send the request again.
      init.signal?.throwIfAborted()
      return response ?? fetch(url, init)
    },
    remove: browser.remove,
  }
}

function openStream(request: AiParseRequest, signal: AbortSignal, fetch: Fetch) {
  return sendAiRequest(
    {
      url: aiParseUrl(),
      headers: { Accept: 'text/event-stream' },
      body: { ...buildAiParseBody(request), stream: true },
      signal,
      fetch,
      read: (response) => response,
      retryDelayMs: (error) => (isUnexplained503(error) ? aiRetryDelayMs() : undefined),
    },
    PARSE_FAILURES,
  )
}

/** Comes from a gateway that is under load for a moment. */
function isUnexplained503(error: unknown): boolean {
  return error instanceof ServerError && error.status === 503 && !error.answer?.code
}

async function readAnswer(response: Response, callbacks: AiStreamCallbacks) {
  // A reply without a stream has to hold all three texts; a `done` event may lack some, which
  // become empty.
  if (!response.headers.get('content-type')?.includes('text/event-stream')) {
    return parseAiDonePayload(parseJson(await response.text()))
  }
  const outcome: { answer?: AiParseAnswer; error?: AiServiceError } = {}
  const events = parseEventStream((name, text) => {
    const data = parseJson(text)
    if (data === undefined) return
    const fields = isRecord(data) ? data : {}
    if (name === 'done') outcome.answer = toAiParseAnswer(fields)
    else if (name === 'error') outcome.error ??= toStreamError(fields)
    else reportProgress(name, fields, callbacks)
  })
  for await (const text of bodyPieces(response)) {
    events.push(text)
    if (outcome.error) break
  }
  events.flush()
  // An error outweighs an answer, even one that came before it.
  if (outcome.error) throw outcome.error
  if (!outcome.answer) throw aiFormatError()
  return outcome.answer
}

/** Leaving the loop early cancels the body. */
async function* bodyPieces(response: Response): AsyncGenerator<string> {
  const reader = response.body?.getReader()
  if (!reader) return yield await response.text()
  const decoder = new TextDecoder()
  try {
    for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
      // `stream: true` holds back the bytes of a character that is cut in two until the rest
      // arrives.
      yield decoder.decode(piece.value, { stream: true })
    }
    yield decoder.decode()
  } finally {
    // Cancelling a stream that has failed rejects, which would otherwise go unhandled.
    reader.cancel().catch(() => {})
  }
}

function reportProgress(name: string, data: Record<string, unknown>, on: AiStreamCallbacks): void {
  const { leg, legs, part, text } = data
  if (name === 'start') on.onStart?.(Array.isArray(legs) ? legs.filter(isAiLeg) : [])
  if (!isAiLeg(leg)) return
  if (name === 'leg-error') {
    on.onLegError?.(
      leg,
      textOr(data.code, 'UPSTREAM_ERROR'),
      textOr(data.message, 'AI 上游请求失败'),
    )
  } else if (leg === 'word') {
    const isPart = part === 'pos' || part === 'meaning' || part === 'sense'
    if (name === 'delta' && isPart && typeof text === 'string') on.onWordDelta?.(part, text)
    if (name === 'leg-done') {
      on.onWordDone?.(textOrEmpty(data.pos), textOrEmpty(data.meaning), textOrEmpty(data.sense))
    }
  } else if (typeof text === 'string') {
    if (name === 'delta') on.onDelta?.(leg, text)
    if (name === 'leg-done') on.onLegDone?.(leg, text)
  }
}

function toStreamError({ message, retryable, code }: Record<string, unknown>): AiServiceError {
  // Only an explicit `false` rules out a retry; a missing field does not.
  return new AiServiceError(
    textOr(message, 'AI 解析失败'),
    retryable !== false,
    textOr(code, undefined),
  )
}

function textOr<Fallback>(value: unknown, fallback: Fallback): string | Fallback {
  return typeof value === 'string' ? value : fallback
}
