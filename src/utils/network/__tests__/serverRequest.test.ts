/*
 * Exercises `serverRequest` from time limits through error parsing and retries to forced sign-out.
 * The tests of time limits mostly talk to a real server that falls silent, because an aborted
 * connection or body is hard to imitate; the others replace `fetch` through `answer`, which hands
 * out prepared answers and records the calls. Failures are compared by the fields of the rejected
 * error, where status 0 stands for no usable answer from the network.
 */
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { onForcedSignOut, saveSession } from '../../../platform/account/session'
import { nativeBridge } from '../../../platform/nativeBridge'
import { serverRequest } from '../serverRequest'

type Answer = { status?: number; body?: string; headers?: Record<string, string> }

const OFFLINE = new TypeError('Failed to fetch')
const user = { id: 'u', email: 'a@example.com', nickname: '小鱼', created_at: 1 }

/** The server gives these answers in turn. */
function answer(...answers: (Answer | Error)[]) {
  const send = vi.fn(async (_url: string, _init: RequestInit) => {
    const next = answers.shift()
    // An error in the list plays a failed connection. A call beyond the end of the list throws
    // undefined.
    if (!next || next instanceof Error) throw next
    // Without a body of its own an answer holds an empty JSON object, which can be parsed.
    const { body = '{}', ...init } = next
    return new Response(body, init)
  })
  vi.stubGlobal('fetch', send)
  return send
}

/** Falls silent: for "/begun" within its answer, for other paths before. */
let silentServer: Server
beforeAll(() => {
  silentServer = createServer(({ url }, response) => {
    if (url === '/begun') response.write('{"version":')
  }).listen(0)
})
afterAll(() => {
  // The unanswered requests keep their connections open, and `close` alone would wait for them.
  silentServer.closeAllConnections()
  silentServer.close()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

// The reason tells the two limits apart: one given by the caller ends in a TimeoutError, the
// default one in an AbortError.
test.each([
  { path: '/silent', timeoutMs: 50, reason: 'TimeoutError' },
  { path: '/begun', timeoutMs: 50, reason: 'TimeoutError' },
  { path: '/silent', passes: 15_000, reason: 'AbortError' },
])('$path ends after $timeoutMs $passes ms', async ({ path, timeoutMs, passes = 0, reason }) => {
  // In the rows with 50 ms the faked clock doesn't move, so that limit has to run on a timer which
  // is not faked. Only the default limit is reached by advancing 15 seconds.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { port } = silentServer.address() as AddressInfo
  const answer = serverRequest(`http://localhost:${port}${path}`, { timeoutMs })
  vi.advanceTimersByTime(passes)
  await expect(answer).rejects.toMatchObject({ status: 0, code: 'network_error', reason })
})

test('a fetch that knows no signals ends in time as well', async () => {
  // Ignores its signal and never settles, so aborting alone would not end the request.
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  const answer = serverRequest('/', { timeoutMs: 50 })
  await expect(answer).rejects.toMatchObject({ status: 0, reason: 'TimeoutError' })
})

// The error may be a plain code or an object with code and message; the object's fields then join
// the other ones in `answer`. A wait of "30" becomes the number 30, while "0" and a date give
// undefined. A body that is not JSON gets the general code and message.
test.each([
  {
    body: '{"error":"rate_limited","message":"慢一点"}',
    wait: '30',
    error: { code: 'rate_limited', message: '慢一点', retryAfter: 30 },
  },
  { body: '{"error":"odd","message":5}', wait: '0', error: { code: 'odd', retryAfter: undefined } },
  {
    body: '{"error":{"code":"BUSY","message":"忙"},"jobId":"j"}',
    wait: '',
    error: { code: 'BUSY', message: '忙', answer: { code: 'BUSY', message: '忙', jobId: 'j' } },
  },
  {
    body: '<html>',
    wait: 'Wed, 21 Oct 2026 07:28:00 GMT',
    error: {
      code: 'unknown_error',
      message: '服务暂时不可用，请稍后再试',
      retryAfter: undefined,
      answer: undefined,
    },
  },
])('the error in $body', async ({ body, wait, error }) => {
  answer({ status: 429, body, headers: { 'Retry-After': wait } })
  await expect(serverRequest('/')).rejects.toMatchObject({ ...error, status: 429 })
})

// The last column counts the calls of `fetch`. After two failures the third answer stays unused:
// there is one retry, and the second failure is the one reported.
test.each([
  ['a lost connection', [OFFLINE, {}], {}, 2],
  ['an answer that cannot be read', [{ body: '<html>' }, {}], {}, 2],
  ['two failures', [OFFLINE, { status: 503 }, {}], { status: 503 }, 2],
  ['a failure for good', [{ status: 404 }, {}], { status: 404 }, 1],
])('%s', async (_, answers: (Answer | Error)[], outcome, attempts) => {
  const send = answer(...answers)
  // Undefined means no retry, 0 a retry without delay.
  const retryDelayMs = (failure: unknown) =>
    (failure as { status?: number }).status === 404 ? undefined : 0
  // Turns a rejection into a value, so that one comparison serves both outcomes.
  const settled = await serverRequest('/', { retryDelayMs }).catch((error) => error)
  expect(settled).toMatchObject(outcome)
  expect(send).toHaveBeenCalledTimes(attempts)
})

// Any rejection of `fetch` counts as a network error, not just a TypeError, and stays available as
// `cause`.
test.each([OFFLINE, new Error('Unable to resolve host')])(
  'offline, fetch rejects with %s',
  async (cause) => {
    answer(cause)
    await expect(serverRequest('/')).rejects.toMatchObject({
      status: 0,
      code: 'network_error',
      cause,
    })
  },
)

/**
 * Status and body both matter: the rows with 403, or with 401 but no "unauthorized" in the body,
 * leave the user signed in.
 */
const GONE = { status: 401, body: '{"error":"unauthorized"}' }
// `session: true` sends the stored token, a string is sent as it is. A refused "former" differs
// from the stored "mine", so it must not end the newer session. An expired session sends no
// header, yet ends.
test.each([
  { refusal: GONE, session: true, sent: 'Bearer mine', ends: true },
  { refusal: GONE, session: 'mine', sent: 'Bearer mine', ends: true },
  { refusal: GONE, session: 'former', sent: 'Bearer former', ends: false },
  { refusal: GONE, session: undefined, sent: undefined, ends: false },
  { refusal: GONE, session: true, expired: true, sent: undefined, ends: true },
  { refusal: { ...GONE, status: 403 }, session: true, sent: 'Bearer mine', ends: false },
  { refusal: { status: 401 }, session: true, sent: 'Bearer mine', ends: false },
] as const)('$refusal for session $session (expired: $expired) signs out: $ends', async (row) => {
  // Made anew for each row, so that calls from an earlier one don't count.
  const preferences = { get: async () => ({ value: null }), set: vi.fn(), remove: vi.fn() }
  Object.assign(nativeBridge, { preferences })
  await saveSession({ token: 'mine', expiresAt: Date.now() + (row.expired ? -1 : 60_000), user })
  const signedOut = vi.fn()
  const stopListening = onForcedSignOut(signedOut)
  const send = answer(row.refusal)
  await expect(serverRequest('/', { session: row.session })).rejects.toMatchObject({
    status: row.refusal.status,
  })
  // Otherwise this row's listener would still hear the sign-outs of later rows.
  stopListening()
  expect(new Headers(send.mock.calls[0]![1].headers).get('Authorization') ?? undefined).toBe(
    row.sent,
  )
  // Telling the listeners and removing the stored session go together: both happen or neither.
  expect([signedOut, preferences.remove].map(({ mock }) => mock.calls.length > 0)).toEqual([
    row.ends,
    row.ends,
  ])
})
