import { ServerError } from '../../utils/network/serverRequest'
import {
  type AccountIdentity,
  bindEmailIdentity,
  bindPhoneIdentity,
  type DeletionProof,
  deleteAccountOnServer,
  type EmailRegistration,
  fetchMe,
  loginWithEmail,
  loginWithPhone,
  logoutOnServer,
  type PhoneSignIn,
  registerWithEmail,
  requestEmailBindCode,
  resetPasswordWithCode,
  type SentCode,
  type SmsPurpose,
  sendSmsCode,
  unlinkIdentity,
  updateNicknameOnServer,
} from './accountApi'
import {
  type AuthSession,
  type AuthUser,
  clearSession,
  isSessionExpired,
  loadSession,
  onForcedSignOut,
  onSignInElsewhere,
  saveSession,
} from './session'

/** What screens know about the user's account. */
export interface AccountState {
  /** "loading" only until the stored session has been read. */
  status: 'loading' | 'authenticated' | 'anonymous'
  user: AuthUser | null
  /** Ways to sign in, as the server last listed them; null while unknown. */
  identities: AccountIdentity[] | null
}

/** What screens can do with the account; refusals arrive as `ServerError`. */
export interface AccountOperations {
  signIn: (email: string, password: string) => Promise<AuthUser>
  signInPhone: (input: PhoneSignIn) => Promise<AuthUser>
  signUp: (input: EmailRegistration) => Promise<AuthUser>
  signOut: () => Promise<void>
  resetPassword: (email: string, code: string, newPassword: string) => Promise<void>
  deleteAccount: (proof: DeletionProof) => Promise<void>
  updateNickname: (nickname: string) => Promise<void>
  bindPhone: (phone: string, code: string) => Promise<void>
  unlinkPhone: () => Promise<void>
  bindEmail: (email: string, code: string, password: string) => Promise<void>
  unbindEmail: () => Promise<void>
  requestSmsCode: (phone: string, purpose: SmsPurpose) => Promise<SentCode>
  requestBindEmailCode: (email: string) => Promise<SentCode>
  /** Reads user and identities again; false when they could not be read. */
  refresh: () => Promise<boolean>
}

export const SIGNED_OUT: AccountState = { status: 'anonymous', user: null, identities: null }

const EXPIRY_CHECK_MS = 30_000

/**
 * Keeps the account's session and reports changes to `show`. An answer that arrives after its
 * session has ended is ignored.
 */
export function createAccount(show: (change: Partial<AccountState>) => void): {
  operations: AccountOperations
  /** Takes up the stored session and follows what ends or replaces it, until the returned function is called. */
  start: () => () => void
} {
  let session: AuthSession | null = null

  const forget = () => {
    session = null
    show(SIGNED_OUT)
  }

  const signOutHere = async () => {
    forget()
    await clearSession()
  }

  const requireToken = () => {
    if (!session) throw new ServerError(401, 'unauthorized', '登录已失效')
    return session.token
  }

  /** A session that cannot be stored holds until the page closes. */
  const store = (kept: AuthSession) =>
    saveSession(kept).catch((error) => console.error('[auth] 保存登录信息失败:', error))

  const keepUser = async (token: string, user: AuthUser, identities?: AccountIdentity[]) => {
    if (session?.token !== token) return
    session = { ...session, user }
    show({ status: 'authenticated', user, ...(identities && { identities }) })
    await store(session)
  }

  const readProfile = async (token: string) => {
    const { user, identities } = await fetchMe(token)
    await keepUser(token, user, identities)
    return user
  }

  const reload = async () => {
    if (session) await readProfile(session.token)
  }

  /** A profile that cannot be read leaves everything as it is, unless the server refuses the session. */
  const confirmSession = async ({ token }: AuthSession) => {
    try {
      await readProfile(token)
      return true
    } catch (error) {
      const refused = error instanceof ServerError && [401, 403].includes(error.status)
      if (refused && session?.token === token) await signOutHere()
      return false
    }
  }

  const restoreSession = async (isWanted: () => boolean) => {
    const stored = await loadSession().catch(() => null)
    if (!isWanted()) return
    if (!stored) return forget()
    if (isSessionExpired(stored)) return signOutHere()
    session = stored
    show({ ...SIGNED_OUT, status: 'authenticated', user: stored.user })
    await confirmSession(stored)
  }

  const endExpiredSession = () => {
    if (session && isSessionExpired(session)) {
      signOutHere().catch((error) => console.error('[auth]', error))
    }
  }

  const adopt = async (opened: AuthSession) => {
    session = opened
    show({ ...SIGNED_OUT, status: 'authenticated', user: opened.user })
    await store(opened)
    return readProfile(opened.token).catch(() => opened.user)
  }

  return {
    start() {
      let wanted = true
      const restore = () =>
        restoreSession(() => wanted).catch((error) => console.error('[auth]', error))
      const removers = [onForcedSignOut(forget), onSignInElsewhere(restore)]
      // One long timer would stand still while the device sleeps.
      const expiryCheck = setInterval(endExpiredSession, EXPIRY_CHECK_MS)
      restore()
      return () => {
        wanted = false
        session = null
        clearInterval(expiryCheck)
        for (const remove of removers) remove()
      }
    },
    operations: {
      signIn: async (email, password) => adopt(await loginWithEmail(email, password)),
      signInPhone: async (input) => adopt(await loginWithPhone(input)),
      signUp: async (input) => adopt(await registerWithEmail(input)),
      async signOut() {
        if (session) await logoutOnServer(session.token).catch(() => {})
        await signOutHere()
      },
      async resetPassword(email, code, newPassword) {
        await resetPasswordWithCode(email, code, newPassword)
        await signOutHere()
      },
      async deleteAccount(proof) {
        await deleteAccountOnServer(requireToken(), proof)
        await signOutHere()
      },
      async updateNickname(wanted) {
        const token = requireToken()
        const { nickname } = await updateNicknameOnServer(token, wanted)
        if (session) await keepUser(token, { ...session.user, nickname })
      },
      async bindPhone(phone, code) {
        await bindPhoneIdentity(requireToken(), phone, code)
        await reload()
      },
      async unlinkPhone() {
        await unlinkIdentity(requireToken(), 'phone')
        await reload()
      },
      async bindEmail(email, code, password) {
        await bindEmailIdentity(requireToken(), email, code, password)
        await reload()
      },
      async unbindEmail() {
        await unlinkIdentity(requireToken(), 'email')
        await reload()
      },
      requestSmsCode: sendSmsCode,
      requestBindEmailCode: async (email) => requestEmailBindCode(requireToken(), email),
      async refresh() {
        return session !== null && confirmSession(session)
      },
    },
  }
}
