/*
 * Runs the real provider, session store and API calls in a browser against a test server, and
 * follows what starts, replaces or ends a session. `openPage` mounts a new provider, and `Screen`
 * copies each rendered context value into `account`, which the tests use to act and to read the
 * outcome. State arrives by later renders, so most checks on it wait. Session memory belongs to
 * the module and outlives a mount, hence the reset before each test.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { TEST_ACCOUNTS } from '../../../../server/testAccounts'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import { API_BASE } from '../../../utils/network/serverOrigin'
import { type AuthContextValue, AuthProvider, useAuth } from '../AuthProvider'
import { authRequest } from '../accountApi'
import { getSession, loadSession, saveSession } from '../session'

const { email, password, nickname } = TEST_ACCOUNTS[0]!
const DAY = 86_400_000
const user = { id: 'u1', email: 'stored@example.com', nickname: '旧名', created_at: 1 }

let root: Root
let account: AuthContextValue
function Screen() {
  account = useAuth()
  return null
}

/** Starts the account as a fresh page does. */
async function openPage(): Promise<void> {
  // Unmounting stops the former account's timer and listeners. Clearing `account` keeps the wait
  // below from passing on the status of the former page.
  root?.unmount()
  account = undefined!
  root = createRoot(document.createElement('div'))
  root.render(
    <AuthProvider>
      <Screen />
    </AuthProvider>,
  )
  await waitFor(() => expect(account?.status).toMatch(/authenticated|anonymous/))
}

beforeEach(async () => {
  localStorage.clear()
  // With storage empty this also sets the session held in memory to null, which clearing storage
  // alone would not do.
  await loadSession()
})
afterEach(() => vi.restoreAllMocks())

test('an account is opened, survives a reload and ends when the server forgets the session', async () => {
  await openPage()
  // The time in the address lets the test run again on a server that already knows earlier ones.
  const fresh = `${Date.now()}@example.com`
  await authRequest('/v1/auth/email/code', {
    method: 'POST',
    body: { email: fresh, purpose: 'register' },
  })
  const { code } = await (await fetch(`/__test/codes/${fresh}`)).json()
  const terms = { acceptedTerms: true, termsVersion: '1', privacyVersion: '1' }
  await account.signUp({ email: fresh, code, password: 'eight-or-more', ...terms })
  await account.updateNickname('小满')

  await openPage()
  await waitFor(() => expect(account.identities).toHaveLength(1))
  expect([account.status, account.user?.nickname]).toEqual(['authenticated', '小满'])

  // The logout goes straight to the server, so the client still believes in its session. The next
  // operation is refused with that very token, which triggers the forced sign-out.
  const { token } = getSession()!
  await fetch(`${API_BASE}/v1/auth/logout`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${token}` },
  })
  await expect(account.updateNickname('大满')).rejects.toMatchObject({ code: 'unauthorized' })
  await waitFor(() => expect(account.status).toBe('anonymous'))
  // `getSession` has to come first, since `loadSession` overwrites the session in memory with the
  // stored one.
  expect([getSession(), await loadSession()]).toEqual([null, null])
})

test('a late refusal of an old session leaves the new one alone', async () => {
  await openPage()
  await account.signIn(email, password)
  const { token } = getSession()!
  await account.signOut()
  await account.signIn(email, password)
  // The refusal names the first token while the second is current, so it must not sign anyone out.
  await expect(authRequest('/v1/auth/me', { token })).rejects.toMatchObject({ status: 401 })
  expect([getSession()?.user.nickname, account.status]).toEqual([nickname, 'authenticated'])
  // A wrong password is a 401 too, but says nothing about the session that is open.
  await expect(account.signIn(email, 'wrong-one')).rejects.toMatchObject({ status: 401 })
  expect(account.status).toBe('authenticated')
})

test('an answer that arrives after signing out does not bring the user back', async () => {
  await openPage()
  await account.signIn(email, password)
  let answer = () => {}
  const signedOut = new Promise<void>((resolve) => {
    answer = resolve
  })
  // Taken before the spy is set, because `window.fetch` inside the mock would call the mock
  // itself.
  const request = window.fetch
  vi.spyOn(window, 'fetch').mockImplementation(async (url, init) => {
    const response = await request(url, init)
    // Holds back the profile that the server has already sent until `answer` is called, after the
    // sign-out. `keepUser` then finds no session with that token and drops it.
    if (String(url).endsWith('/me')) await signedOut
    return response
  })
  const late = account.refresh()
  await account.signOut()
  answer()
  await late
  await waitFor(() => expect(account.user).toBeNull())
  expect([getSession(), await loadSession()]).toEqual([null, null])
})

test('whoever signs in or out in another tab does so here', async () => {
  await openPage()
  await account.signIn(email, password)
  // Keeps the stored text of the first account's session; the sign-in below overwrites it, but
  // does not end it on the server.
  const [key, first] = Object.entries(localStorage).find(([name]) => name.includes('session'))!
  await account.signIn(TEST_ACCOUNTS[1]!.email, password)

  // Storage events reach other documents, not the one that wrote, so a frame of the same origin
  // plays the other tab.
  const frame = document.body.appendChild(document.createElement('iframe'))
  const otherTab = frame.contentWindow!.localStorage
  otherTab.setItem(key, first)
  await waitFor(() => expect(account.user?.nickname).toBe(nickname))
  // The nickname comes with the stored session, the identities only with the profile read
  // afterwards, so they need a wait of their own.
  await waitFor(() =>
    expect(account.identities).toEqual([expect.objectContaining({ identifier: email })]),
  )
  otherTab.removeItem(key)
  await waitFor(() => expect(account.status).toBe('anonymous'))
  expect(getSession()).toBeNull()
  frame.remove()
})

test('a session that the browser cannot store holds until the page closes', async () => {
  await openPage()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // `saveSession` sets the session in memory before it writes, so the failed write is logged and
  // the sign-in still succeeds.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  await account.signIn(email, password)
  expect([getSession()?.user.nickname, account.status]).toEqual([nickname, 'authenticated'])
})

// Only 401 and 403 count as a refusal. A failed request or a 500 leaves the stored session in
// place, and an expired one is removed without asking the server, hence 0 calls.
test.each([
  { name: 'an expired session', expiresIn: -1, status: 'anonymous', calls: 0 },
  { name: 'no network', expiresIn: DAY, status: 'authenticated', calls: 1 },
  { name: 'a server in trouble', expiresIn: DAY, answer: 500, status: 'authenticated', calls: 1 },
  { name: 'a disabled account', expiresIn: DAY, answer: 403, status: 'anonymous', calls: 1 },
])('starting with $name', async ({ expiresIn, answer, status, calls }) => {
  await saveSession({ token: 't', expiresAt: Date.now() + expiresIn, user })
  const request = vi.spyOn(window, 'fetch').mockImplementation(async () => {
    if (!answer) throw new TypeError('Failed to fetch')
    return new Response('', { status: answer })
  })
  await openPage()
  await waitFor(() => expect(account.status).toBe(status))
  await waitFor(() => expect(request).toHaveBeenCalledTimes(calls))
  expect((await loadSession())?.user).toEqual(status === 'anonymous' ? undefined : user)
})

test('a session that ends while the app is open signs the user out', async () => {
  // Set before the page opens, so that the expiry check is created on the fake clock. `setTimeout`
  // stays real for whatever waits by it.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
  try {
    await openPage()
    await account.signIn(email, password)
    // A session counts as expired from the exact moment of `expiresAt`. Setting the clock fires no
    // timer; the 60 seconds then cover two checks, 30 seconds apart.
    vi.setSystemTime(getSession()!.expiresAt)
    vi.advanceTimersByTime(60_000)
    await waitFor(() => expect(account.status).toBe('anonymous'))
    expect(await loadSession()).toBeNull()
  } finally {
    vi.useRealTimers()
  }
})

test('a stored session with a damaged user is removed', async () => {
  await saveSession({ token: 't', expiresAt: Date.now() + DAY, user })
  // Found by its ending, because the browser stores preferences under a longer name.
  const key = Object.keys(localStorage).find((name) => name.endsWith('nuvik_auth_session_v1'))!
  // Turns `created_at` from a number into a string. The text is still valid JSON, so it is the
  // check of the user's fields that rejects it.
  localStorage.setItem(
    key,
    localStorage.getItem(key)!.replace('"created_at":1', '"created_at":"1"'),
  )
  expect([await loadSession(), localStorage.getItem(key)]).toEqual([null, null])
})
