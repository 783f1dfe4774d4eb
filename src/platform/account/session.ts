import { parseJsonRecord } from '../../utils/json'
import { registerSessionKeeper, type ServerError } from '../../utils/network/serverRequest'
import { createEmitter } from '../../utils/store'
import { nativeBridge } from '../nativeBridge'

/** The signed-in user as the server last described it. */
export interface AuthUser {
  id: string
  email: string
  nickname: string
  created_at: number
}

export interface AuthSession {
  /** Grants full access to the account: never logged, never in a backup or an error text. */
  token: string
  expiresAt: number
  user: AuthUser
}

const STORAGE_KEY = 'nuvik_auth_session_v1'
const SESSION_GONE_CODES = ['SESSION_REQUIRED', 'UNAUTHORIZED']

let current: AuthSession | null = null
const forcedSignOuts = createEmitter((error) => {
  console.error('[auth] Sign-out listener error:', error)
})

registerSessionKeeper({
  currentToken: () => getSession()?.token,
  onRefusal: endRefusedSession,
})

/** The session whose token requests carry, or null when nobody is signed in. */
export function getSession(now = Date.now()): AuthSession | null {
  return current && !isSessionExpired(current, now) ? current : null
}

export function isSessionExpired({ expiresAt }: AuthSession, now = Date.now()): boolean {
  return expiresAt <= now
}

/** Takes up the stored session, which may have expired meanwhile; a damaged one is removed. */
export async function loadSession(): Promise<AuthSession | null> {
  const { value } = await nativeBridge.preferences.get({ key: STORAGE_KEY })
  const stored = readSession(value)
  current = stored
  if (value && !stored) await clearSession()
  return stored
}

export async function saveSession(session: AuthSession): Promise<void> {
  current = session
  await nativeBridge.preferences.set({ key: STORAGE_KEY, value: JSON.stringify(session) })
}

export async function clearSession(): Promise<void> {
  current = null
  await nativeBridge.preferences.remove({ key: STORAGE_KEY })
}

/** Calls `listener` when somebody signed in or out in another tab; returns the remover. */
export function onSignInElsewhere(listener: () => void): () => void {
  const onStorage = ({ key, newValue }: StorageEvent) => {
    // Browsers keep preferences in local storage, under a longer name; no name means all of it.
    const isSession = key?.endsWith(STORAGE_KEY) ?? true
    if (isSession && readSession(newValue)?.token !== current?.token) listener()
  }
  window.addEventListener('storage', onStorage)
  return () => window.removeEventListener('storage', onStorage)
}

/** Calls `listener` whenever the server ended the session; returns the remover. */
export function onForcedSignOut(listener: () => void): () => void {
  return forcedSignOuts.subscribe(listener)
}

/**
 * The one rule for an ended session: a 401 that names it signs the user out on this device. A late
 * answer must not end a newer session than the one that its request was sent with.
 */
async function endRefusedSession({ status, code }: ServerError, token?: string): Promise<void> {
  if (status !== 401 || !SESSION_GONE_CODES.includes(code.toUpperCase()) || !current) return
  // An expired session is no longer sent, but still shown as signed in.
  const isAboutCurrent = token ? token === current.token : isSessionExpired(current)
  if (!isAboutCurrent) return
  // A session that cannot be erased is refused again at the next start.
  await clearSession().catch((error) => console.error('[auth] 清除登录信息失败:', error))
  if (!current) forcedSignOuts.emit()
}

function readSession(text: string | null): AuthSession | null {
  const { token, expiresAt, user } = parseJsonRecord(text) ?? {}
  const isSession = typeof token === 'string' && typeof expiresAt === 'number' && isAuthUser(user)
  return isSession ? { token, expiresAt, user } : null
}

function isAuthUser(value: unknown): value is AuthUser {
  const { id, email, nickname, created_at } = (value ?? {}) as Record<string, unknown>
  return (
    [id, email, nickname].every((text) => typeof text === 'string') &&
    typeof created_at === 'number'
  )
}
