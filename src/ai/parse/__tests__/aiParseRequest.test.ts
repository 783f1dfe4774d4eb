/*
 * Checks how a parse request is built, sent and answered: which replies become results or errors,
 * which refusals end the session, when a request is repeated and how long texts are cut. `fetch`
 * is stubbed in the tests that send, so none reaches a server. Each test starts with a freshly
 * saved session, which the sending tests rely on for the Authorization header.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clearSession, getSession, saveSession } from '../../../platform/account/session'
import { nativeBridge } from '../../../platform/nativeBridge'
import { buildAiParseBody, postAiParse, requestAiParse } from '../aiParseRequest'

const user = { id: 'u', email: 'a@example.com', nickname: '小鱼', created_at: 1 }

beforeEach(async () => {
  // Reads find nothing and writes are dropped, so no session is carried from one test to the next
  // through the preferences. It is a plain assignment, which `unstubAllGlobals` doesn't undo.
  nativeBridge.preferences = {
    get: async () => ({ value: null }),
    set: async () => {},
    remove: async () => {},
  }
  await saveSession({ token: 'secret', expiresAt: Date.now() + 60_000, user })
})
afterEach(() => vi.unstubAllGlobals())

const refusal = (code: string) => JSON.stringify({ error: { code } })
// What a row has besides the named columns is gathered in `error`, and only those fields are
// compared. Among the rows with refusals, both with 401 end the session, while 403 with
// SESSION_REQUIRED leaves it in place.
test.each([
  { status: 200, body: '{"meaning":"河"}', result: { meaning: '河' } },
  { status: 200, body: '<html>', message: 'AI 返回内容无法解析', retryable: true },
  { status: 429, body: '', message: 'AI 请求过于频繁，请稍后再试', retryable: true },
  { status: 503, body: refusal('AI_DISABLED'), message: 'AI 暂不可用', retryable: true },
  { status: 503, body: 'busy', message: '操作太频繁，请稍后重试', code: 'RATE_LIMITED' },
  { status: 418, body: '{"error":"teapot"}', message: 'AI 请求失败 (418)', retryable: false },
  {
    status: 401,
    body: refusal('UNAUTHORIZED'),
    message: '请登录后使用 AI',
    code: 'SESSION_REQUIRED',
    signedOut: true,
  },
  { status: 401, body: refusal('unauthorized'), message: 'AI 服务鉴权失败', signedOut: true },
  { status: 403, body: refusal('SESSION_REQUIRED'), message: '请登录后使用 AI', retryable: false },
])('$status $body', async ({ status, body, result, signedOut = false, ...error }) => {
  const send = vi.fn(async (_url: string, _init: RequestInit) => new Response(body, { status }))
  vi.stubGlobal('fetch', send)
  const answer = postAiParse('/v1/ai/parse', { lemma: 'river' }, 1000, 'id-1')
  if (result) expect(await answer).toEqual(result)
  else await expect(answer).rejects.toMatchObject({ name: 'AiServiceError', ...error })
  // Checked for failures too: the token and the given request id must have been sent whatever the
  // reply was.
  expect(send.mock.calls[0]![1].headers).toMatchObject({
    Authorization: 'Bearer secret',
    'X-Request-Id': 'id-1',
  })
  expect(getSession() === null).toBe(signedOut)
})

test('a late refusal of a request that was sent signed out leaves a new session alone', async () => {
  const session = getSession()!
  await clearSession()
  vi.stubGlobal('fetch', async () => {
    // Saving inside the stub puts the new sign-in between the sending of the request and its
    // refusal. The request carried no session, so its 401 must not end this one.
    await saveSession(session)
    return new Response(refusal('SESSION_REQUIRED'), { status: 401 })
  })
  await expect(postAiParse('/v1/ai/parse', {}, 1000, 'id-2')).rejects.toMatchObject({
    code: 'SESSION_REQUIRED',
  })
  // `toBe` asks for the very same object, so a session that was cleared and built anew would not
  // pass.
  expect(getSession()).toBe(session)
})

test('a busy gateway is asked once more with the same request, cut to its limits', async () => {
  const send = vi.fn(async (_url: string, _init: RequestInit) => new Response('', { status: 503 }))
  vi.stubGlobal('fetch', send)
  const snapshot = { snapshotText: 's'.repeat(500), hlStart: 300, hlEnd: 305 }
  // Each field meets a rule: the lemma of 70 letters is cut to 64, the sentence is trimmed, and
  // the blank inflection and the empty `legs` are left out of the body.
  const request = { lemma: 'w'.repeat(70), sentence: ' One. ', inflection: ' ', legs: [], snapshot }
  await expect(requestAiParse(request)).rejects.toThrow('服务繁忙，请稍后重试')

  const [first, second] = send.mock.calls.map(([, { headers, body }]) => ({ headers, body }))
  // Headers are compared along with the body, so the repeated request must also keep its request
  // id.
  expect(second).toEqual(first)
  expect(JSON.parse(String(first!.body))).toEqual({
    lemma: 'w'.repeat(64),
    sentence: 'One.',
    snapshot: { text: 's'.repeat(500), hlStart: 300, hlEnd: 305 },
  })
})

// The counts follow from the lengths. "He saw Mr. Brown. " has 18 characters, so 33 make 594 and
// 34 would make 612; "and so forth " has 13, so 46 make 598 and 47 would make 611. Both cuts thus
// end just below 600.
test.each([
  ['ends with a sentence', `${'He saw Mr. Brown. '.repeat(40)}`, /^(He saw Mr\. Brown\. ?){33}$/],
  [
    'ends with a word where one sentence is too long',
    'and so forth '.repeat(60),
    /^(and so forth ?){46}$/,
  ],
  ['stays whole when it is short', 'One.\nTwo', /^One\.\nTwo$/],
])('the part of a passage that is sent %s', (_, selection, sent) => {
  const request = { lemma: selection, sentence: selection, inflection: null, snapshot: null }
  expect(buildAiParseBody({ ...request, selection }).selection).toMatch(sent)
})

test('of the paragraphs around a sentence, what stands next to it is sent', () => {
  // The three parts are 1000, 1400 and 1200 characters long, so the text has to be cut on both
  // sides of the sentence.
  const [earlier, before, after] = ['Yes. ', 'before ', ' after'].map((words) => words.repeat(200))
  const hlStart = earlier!.length
  const snapshotText = `${earlier}${before}“She said ‘yes’.”${after}`
  const snapshot = { snapshotText, hlStart, hlEnd: snapshotText.length }
  // The sentence has straight quotes and the snapshot curly ones, so it is found only if the
  // search treats them as equal.
  const request = { lemma: 'yes', sentence: 'She said "yes".', inflection: null, snapshot }
  const { text, hlStart: start, hlEnd: end } = buildAiParseBody(request).snapshot!
  expect(text).toMatch(/^(before ){35,}“She said ‘yes’.”( after){35,}$/)
  expect(text.length).toBeGreaterThan(600)
  // The highlight ran from the first "before" to the end of the text. All that is left lies inside
  // it, so it must now span the whole cut text, counted from its new start.
  expect([start, end]).toEqual([0, text.length])
  const passage = { ...request, selection: snapshotText.slice(hlStart) }
  // With a long selection in the same body, the snapshot must still keep to 1200 characters.
  expect(buildAiParseBody(passage).snapshot!.text.length).toBeLessThanOrEqual(1200)
})
