/*
 * Keeps accounts, sessions and one-time codes in memory, and writes the accounts and sessions to a
 * JSON file, if one is given, after each change to them. The constructor reads that file back,
 * while codes and wrong guesses are forgotten when the process ends. A token leads through its
 * digest to a session, and from there by id to the account. Account objects are shared with
 * callers, so changes have to go through the store to reach the file.
 */
import {
  createHash,
  randomBytes,
  randomInt,
  randomUUID,
  scryptSync,
  timingSafeEqual,
} from 'node:crypto'
import { isRecord } from '../src/utils/json'
import { readDataFile, replaceFile } from './dataFile'
import { refuse } from './refusal'

type Provider = 'email' | 'phone'
export type CodePurpose = 'register' | 'reset' | 'login' | 'bind' | 'delete'

export interface Account {
  id: string
  nickname: string
  createdAt: number
  email?: string
  phone?: string
  /** Salt and scrypt digest, both in hexadecimal; absent for accounts without a password. */
  password?: { salt: string; digest: string }
}

interface Session {
  accountId: string
  expiresAt: number
}

interface SentCode {
  code: string
  sentAt: number
  triesLeft: number
}

interface Stored {
  accounts: Account[]
  /** By the digest of the token, so that the data file never holds a usable one. */
  sessions: Record<string, Session>
}

const SESSION_MS = 30 * 24 * 3600 * 1000
const CODE_MS = 10 * 60 * 1000
/**
 * In seconds, unlike the other times here, because the refusal tells the client how many seconds
 * are left.
 */
export const RESEND_SECONDS = 60
const CODE_TRIES = 5
const PASSWORD_TRIES = 5
const PASSWORD_WINDOW_MS = 5 * 60 * 1000

export interface AccountStoreOptions {
  /** The file that accounts are stored in; without it they are lost with the process. */
  file?: string
  now?: () => number
  /** Takes the place of the mail and message services. */
  deliver: (recipient: string, purpose: CodePurpose, code: string) => void
}

/** Accounts, sessions and one-time codes of the stand-in server. */
export class AccountStore {
  #accounts = new Map<string, Account>()
  #sessions = new Map<string, Session>()
  #codes = new Map<string, SentCode>()
  /** When each account's password was last guessed wrong. */
  #wrongPasswords = new WeakMap<Account, number[]>()
  #options: AccountStoreOptions

  constructor(options: AccountStoreOptions) {
    this.#options = options
    const stored = readDataFile(options.file, isStored)
    for (const account of stored?.accounts ?? []) this.#accounts.set(account.id, account)
    // Undoes the `Object.fromEntries` in `#save`; the keys are already digests and must not go
    // through `tokenKey` again.
    this.#sessions = new Map(Object.entries(stored?.sessions ?? {}))
  }

  find(provider: Provider, identifier: string): Account | undefined {
    // The provider's name doubles as the name of the field that is compared, so a new provider
    // needs a field of the same name in `Account`.
    return [...this.#accounts.values()].find((account) => account[provider] === identifier)
  }

  findById(id: string): Account | undefined {
    return this.#accounts.get(id)
  }

  create(fields: Pick<Account, 'email' | 'phone'> & { nickname?: string; password?: string }) {
    const { password, nickname, ...identity } = fields
    // Without a nickname the account gets a number from 1000 to 9999, as the upper bound of
    // `randomInt` is excluded. Without a password the field is left out, which `passwordMatches`
    // reads as "no password fits".
    const account: Account = {
      ...identity,
      id: randomUUID(),
      nickname: nickname ?? `读者${randomInt(1000, 10_000)}`,
      createdAt: this.#now(),
      ...(password === undefined ? {} : { password: digestPassword(password) }),
    }
    this.#accounts.set(account.id, account)
    this.#save()
    return account
  }

  update(account: Account, change: Partial<Account>) {
    // Changed in place, since the map, the callers and `#wrongPasswords` all refer to this one
    // object.
    Object.assign(account, change)
    this.#save()
  }

  setPassword(account: Account, password: string) {
    // Earlier wrong guesses were about the old password, so they no longer count against the new
    // one.
    this.#wrongPasswords.delete(account)
    this.update(account, { password: digestPassword(password) })
  }

  /** After too many wrong passwords in a short time even the right one is refused for a while. */
  checkPassword(account: Account, password: unknown): boolean {
    const now = this.#now()
    const wrong = (this.#wrongPasswords.get(account) ?? []).filter(
      (at) => now - at < PASSWORD_WINDOW_MS,
    )
    // A refused attempt is not added to the list, so trying again during the wait doesn't lengthen
    // it.
    if (wrong.length >= PASSWORD_TRIES) {
      // The oldest guess comes first, and the wait lasts until it leaves the window. With guesses
      // at 0, 10, 20, 30 and 40 s, an attempt at 60 s has to wait 0 + 300 - 60 = 240 s.
      const wait = Math.ceil((wrong[0]! + PASSWORD_WINDOW_MS - now) / 1000)
      throw refuse(429, 'rate_limited', '操作过于频繁，请稍后再试', wait)
    }
    const matches = passwordMatches(account, password)
    this.#wrongPasswords.set(account, matches ? [] : [...wrong, now])
    return matches
  }

  remove(account: Account) {
    // Not saved here, because `endSessions` ends with a save that covers both changes.
    this.#accounts.delete(account.id)
    this.endSessions(account)
  }

  openSession(account: Account): { token: string; expiresAt: number } {
    // The caller gets the only copy of the token; the store keeps just its digest and can't hand
    // it out again.
    const token = randomBytes(32).toString('base64url')
    const expiresAt = this.#now() + SESSION_MS
    this.#sessions.set(tokenKey(token), { accountId: account.id, expiresAt })
    this.#save()
    return { token, expiresAt }
  }

  accountOf(token: string): Account | undefined {
    const session = this.#sessions.get(tokenKey(token))
    // An expired session counts as none even while it is still in the map; the next `#save` clears
    // it away. Use doesn't prolong a session.
    if (!session || session.expiresAt <= this.#now()) return undefined
    return this.#accounts.get(session.accountId)
  }

  endSession(token: string) {
    this.#sessions.delete(tokenKey(token))
    this.#save()
  }

  endSessions(account: Account) {
    for (const [key, session] of this.#sessions) {
      if (session.accountId === account.id) this.#sessions.delete(key)
    }
    this.#save()
  }

  /** Sends a fresh code; asking again too soon is refused with the seconds still to wait. */
  sendCode(recipient: string, purpose: CodePurpose): void {
    // Purpose and recipient together make the key, so a code sent for a login can't be redeemed
    // for a deletion, and each purpose has its own waiting time.
    const key = `${purpose} ${recipient}`
    const waited = this.#now() - (this.#codes.get(key)?.sentAt ?? 0)
    // Rounded up, so that nobody is told to come back too early: 12.5 s after the last code, 47.5
    // becomes 48. With no earlier code, `sentAt` counts as 0 and the result is far below zero.
    const wait = Math.ceil(RESEND_SECONDS - waited / 1000)
    if (wait > 0) throw refuse(429, 'rate_limited', '操作过于频繁，请稍后再试', wait)
    // Padded because the number may be small: 42 becomes "000042".
    const code = String(randomInt(0, 1_000_000)).padStart(6, '0')
    this.#codes.set(key, { code, sentAt: this.#now(), triesLeft: CODE_TRIES })
    this.#options.deliver(recipient, purpose, code)
  }

  /** Takes the code out of use when it is right; refuses it when wrong, expired or guessed at too often. */
  redeemCode(recipient: string, purpose: CodePurpose, code: unknown): void {
    const key = `${purpose} ${recipient}`
    const sent = this.#codes.get(key)
    const usable = sent && sent.triesLeft > 0 && this.#now() - sent.sentAt < CODE_MS
    // Compared strictly with a string, so a code that arrives as a JSON number is refused.
    if (usable && sent.code === code) {
      this.#codes.delete(key)
      return
    }
    // After five failures even the right code is refused, until `sendCode` replaces the entry.
    if (sent) sent.triesLeft -= 1
    throw refuse(400, 'code_invalid', '验证码无效或已过期')
  }

  #now() {
    return this.#options.now?.() ?? Date.now()
  }

  #save() {
    const now = this.#now()
    // Expired sessions are dropped even when there is no file, which keeps the map from growing.
    // Deleting from a map during its own iteration is allowed.
    for (const [key, { expiresAt }] of this.#sessions) {
      if (expiresAt <= now) this.#sessions.delete(key)
    }
    const { file } = this.#options
    if (!file) return
    const stored: Stored = {
      accounts: [...this.#accounts.values()],
      sessions: Object.fromEntries(this.#sessions),
    }
    replaceFile(file, JSON.stringify(stored))
  }
}

function isStored(value: unknown): value is Stored {
  return isRecord(value) && Array.isArray(value.accounts) && isRecord(value.sessions)
}

function passwordMatches(account: Account, password: unknown): boolean {
  if (typeof password !== 'string' || !account.password) return false
  const digest = scryptSync(password, Buffer.from(account.password.salt, 'hex'), 32)
  // `timingSafeEqual` throws when the lengths differ, so the 32 bytes asked of scrypt here and in
  // `digestPassword` must stay the same.
  return timingSafeEqual(digest, Buffer.from(account.password.digest, 'hex'))
}

function digestPassword(password: string) {
  const salt = randomBytes(16)
  return { salt: salt.toString('hex'), digest: scryptSync(password, salt, 32).toString('hex') }
}

function tokenKey(token: string): string {
  // Has to give the same key for the same token each time, as sessions are looked up by it; a
  // random salt would make them impossible to find.
  return createHash('sha256').update(token).digest('hex')
}
