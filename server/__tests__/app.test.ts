/*
 * Sends requests straight to the server object, without opening a port, and checks accounts,
 * speech and the routes made for tests. Each test starts with a new server whose clock reads the
 * variable `now`, so time passes by adding to it. Codes are read back through a test route instead
 * of a mailbox or a phone. Within a test the state builds up, so its calls depend on their order.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { DUMMY_SPEECH_TOKEN } from '../../src/utils/network/appTokens'
import { createServer } from '../app'
import { TEST_ACCOUNTS } from '../testAccounts'

const MINUTE = 60_000
const [reader] = TEST_ACCOUNTS

let now: number
let server: ReturnType<typeof createServer>

beforeEach(() => {
  now = Date.UTC(2026, 0, 1)
  server = createServer({ forTests: true, now: () => now })
})

/**
 * Without a body it sends a GET, otherwise a POST with JSON. The fields of the answer are spread
 * beside status and headers, so a test can read `.error` or `.token` directly.
 */
async function call(path: string, body?: unknown, token?: string) {
  const response = await server.request(path, {
    method: body === undefined ? 'GET' : 'POST',
    headers: token ? { Authorization: `Bearer ${token}` } : {},
    body: body === undefined ? undefined : JSON.stringify(body),
  })
  // Read as text first, because a 204 has no body and JSON.parse would throw on it.
  const text = await response.text()
  return { status: response.status, headers: response.headers, ...(text ? JSON.parse(text) : {}) }
}

const auth = (path: string, body?: unknown, token?: string) =>
  call(`/api/v1/auth${path}`, body, token)
const sentCode = async (recipient: string) => (await call(`/__test/codes/${recipient}`)).code

test('over-long URLs and bodies are refused', async () => {
  // This body is small enough to be read, so the address itself is refused: at some 60,000
  // characters it is far over the limit of 254. The next one, of 300,000, is turned away for the
  // size of the body.
  const dots = await auth('/email/login', { email: `a@${'.'.repeat(60_000)}@` })
  expect(dots.error).toBe('invalid_email')
  expect((await auth('/email/login', { email: 'a'.repeat(300_000) })).status).toBe(413)
  expect((await call(`/v1/tts/audio?word=${'.'.repeat(5000)}`)).status).toBe(414)
})

test('guessing a password locks the sign-in for a while', async () => {
  for (let guess = 0; guess < 5; guess++) {
    expect((await auth('/email/login', { ...reader, password: `guess-${guess}` })).status).toBe(401)
  }
  // The sixth attempt has the right password and is still refused. The 300 seconds of Retry-After
  // are the five minutes by which the clock then moves.
  const locked = await auth('/email/login', reader)
  expect([locked.status, locked.headers.get('Retry-After')]).toEqual([429, '300'])
  now += 5 * MINUTE
  expect((await auth('/email/login', reader)).status).toBe(200)
})

test('an account lives from its code to its deletion', async () => {
  const email = 'new@example.com'
  const signUp = { email, password: 'eight-or-more', accepted_terms: true }
  expect((await auth('/email/code', { email, purpose: 'register' })).retry_after_s).toBe(60)
  // The clock has not moved since the first code, so the whole minute is left to wait.
  const early = await auth('/email/code', { email, purpose: 'register' })
  expect([early.status, early.error, early.headers.get('Retry-After')]).toEqual([
    429,
    'rate_limited',
    '60',
  ])
  // One wrong try leaves the code alive: the right one is accepted just below.
  expect((await auth('/email/register', { ...signUp, code: 'wrong' })).error).toBe('code_invalid')

  const code = await sentCode(email)
  const session = await auth('/email/register', { ...signUp, code })
  expect(session.user).toMatchObject({ email, created_at: now })
  expect(session.expires_at).toBeGreaterThan(now)
  expect((await auth('/me', undefined, session.token)).identities).toEqual([
    { provider: 'email', identifier: email },
  ])
  // The route looks for an existing account before it looks at the code, so the used code is not
  // what the answer complains about.
  expect((await auth('/email/register', { ...signUp, code })).error).toBe(
    'email_already_registered',
  )

  const proof = (password: string) => ({ method: 'password', payload: { password } })
  // A wrong password answers 403 and not 401, and the session survives it: the next call succeeds
  // with the same token.
  expect((await auth('/account/delete', proof('wrong'), session.token)).status).toBe(403)
  expect((await auth('/account/delete', proof(signUp.password), session.token)).status).toBe(204)
  expect((await auth('/me', undefined, session.token)).status).toBe(401)
})

test('a reset password ends old sessions, and a code dies with time and after five wrong tries', async () => {
  const { email } = reader!
  const { token } = await auth('/email/login', reader)
  const reset = (code: string) =>
    auth('/email/password/reset', { email, code, new_password: 'changed-1' })

  await auth('/email/code', { email, purpose: 'reset' })
  // Past the life of the code, and also past the minute that must lie between two codes, so that
  // the next one can be sent.
  now += 11 * MINUTE
  expect((await reset(await sentCode(email))).error).toBe('code_invalid')

  await auth('/email/code', { email, purpose: 'reset' })
  // Five wrong tries use the code up; after them even the right one is refused.
  for (let i = 0; i < 5; i++) await reset('000000x')
  expect((await reset(await sentCode(email))).error).toBe('code_invalid')

  // Without this minute the request for a new code would be refused, and the last part would run
  // against the dead one.
  now += MINUTE
  await auth('/email/code', { email, purpose: 'reset' })
  expect((await reset(await sentCode(email))).status).toBe(204)
  // The token from before the reset is refused, then the old password, and only the new password
  // signs in.
  expect((await auth('/me', undefined, token)).status).toBe(401)
  expect((await auth('/email/login', reader)).error).toBe('invalid_credentials')
  expect((await auth('/email/login', { email, password: 'changed-1' })).status).toBe(200)
})

test('a phone is bound, found again and cannot be the last way in to go', async () => {
  const { token } = await auth('/email/login', reader)
  const phone = '13800138000'
  await auth('/sms/code', { phone, purpose: 'bind' })
  const bind = { provider: 'phone', identifier: phone, code: await sentCode(phone) }
  expect((await auth('/identity/bind', bind, token)).status).toBe(204)
  // The e-mail address may go because the phone was bound just before. The phone is then the last
  // identity, so the same request for it is refused.
  expect((await auth('/identity/unlink', { provider: 'email' }, token)).status).toBe(204)
  expect((await auth('/identity/unlink', { provider: 'phone' }, token)).error).toBe('last_identity')
  const byPassword = { method: 'password', payload: { password: reader!.password } }
  // Unlinking the e-mail address also removed the password, so the one that was right before no
  // longer proves anything.
  expect((await auth('/account/delete', byPassword, token)).error).toBe('invalid_credentials')

  await auth('/sms/code', { phone, purpose: 'login' })
  const login = { phone, code: await sentCode(phone), accepted_terms: true }
  // A phone login creates an account when it finds none, so the nickname shows that this one led
  // back to the reader.
  expect((await auth('/phone/login', login)).user.nickname).toBe(reader!.nickname)
})

test('ended sessions leave the account file, and a damaged one is named but not quoted', async () => {
  const accountFile = join(mkdtempSync(join(tmpdir(), 'vantrel-')), 'accounts.json')
  const start = () => createServer({ forTests: true, now: () => now, accountFile })
  server = start()
  await auth('/email/login', reader)
  // Sixty days on, the first session has run out, and the file written at the second sign-in holds
  // the new one alone.
  now += 60 * 24 * 60 * MINUTE
  await auth('/email/login', reader)
  const text = readFileSync(accountFile, 'utf8')
  expect(Object.keys(JSON.parse(text).sessions)).toHaveLength(1)

  // Cutting off the end leaves text that is no longer valid JSON. Given an Error, toThrow compares
  // the whole message, so any content quoted from the file would fail the test.
  writeFileSync(accountFile, text.slice(0, -9))
  expect(start).toThrow(
    new Error(`${accountFile} is damaged: put a copy in its place, or move it away to start anew.`),
  )
})

test('speech answers MP3 to the app, and 404 for what is no word', async () => {
  // Goes past `call`, which would parse the answer as JSON, and sends the token in the header that
  // the speech routes read.
  const speak = (path: string, token = DUMMY_SPEECH_TOKEN) =>
    server.request(`/v1/tts${path}`, { headers: { 'X-App-Token': token } })
  const spoken = await speak('/sentence?text=Call+me+Ishmael.&voice=male')
  const bytes = new Uint8Array(await spoken.arrayBuffer())
  expect(spoken.headers.get('Content-Type')).toBe('audio/mpeg')
  // An MPEG audio frame starts with eleven set bits: all of the first byte and the top three of
  // the second, which the mask 0xe0 picks out.
  expect([bytes[0], bytes[1]! & 0xe0]).toEqual([0xff, 0xe0])
  expect(bytes.length).toBeGreaterThan(3000)
  expect((await speak('/audio?word=%E4%BD%A0')).status).toBe(404)
  expect((await speak('/audio?word=hello', 'other')).status).toBe(401)
})

test('a spoiled path fails as often as asked, then works again', async () => {
  const path = '/api/v1/content/pages'
  await call('/__test/faults', { path, kind: 429, times: 1 })
  // With `times: 1` a single answer is spoiled: the first call is told to wait 30 seconds, the
  // second gets its content.
  expect((await call(path)).headers.get('Retry-After')).toBe('30')
  expect((await call(path)).version).toBe(1)
  expect((await call('/v1/nowhere')).status).toBe(404)
})
