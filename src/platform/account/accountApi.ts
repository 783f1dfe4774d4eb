/*
 * Translates account operations into requests under `/v1/auth/`. Nearly all go through `post`,
 * which hands them to `authRequest`; `openSession` serves the calls that sign in and
 * `bindIdentity` those that add an identity, both adding the device id. Names in camel case become
 * the server's snake case on the way out, and the expiry is renamed on the way back. No session is
 * kept here: callers pass the token in and store the session they receive.
 */
import { getDeviceId } from '../../utils/network/deviceId'
import { API_BASE } from '../../utils/network/serverOrigin'
import { serverRequest } from '../../utils/network/serverRequest'
import { nativeBridge } from '../nativeBridge'
import type { AuthSession, AuthUser } from './session'

/** A way to sign in to an account. */
export interface AccountIdentity {
  provider: 'email' | 'phone'
  /** The e-mail address or phone number. */
  identifier: string
}

/** Which texts the user agreed to. */
interface AcceptedTerms {
  acceptedTerms: boolean
  termsVersion: string
  privacyVersion: string
}

export interface EmailRegistration extends AcceptedTerms {
  email: string
  code: string
  password: string
}

export interface PhoneSignIn extends AcceptedTerms {
  phone: string
  code: string
}

export type SmsPurpose = 'login' | 'bind' | 'delete'

/** How the owner of an account proves to be the one who deletes it. */
export type DeletionProof =
  { method: 'password'; password: string } | { method: 'sms'; code: string }

export interface SentCode {
  /** Seconds before another code can be asked for. */
  retry_after_s: number
}

interface Profile {
  user: AuthUser
  identities: AccountIdentity[]
}

interface AuthRequestOptions {
  method?: 'GET' | 'POST'
  body?: unknown
  token?: string
}

/**
 * Hands the token on as `session` and leaves the other options as they are. `path` needs its
 * leading slash, as it is joined to the base unchanged. `Answer` is the caller's claim about the
 * response; nothing here checks it.
 */
export function authRequest<Answer = void>(
  path: string,
  { token, ...request }: AuthRequestOptions = {},
): Promise<Answer> {
  return serverRequest(API_BASE + path, { ...request, session: token })
}

/** "android", "ios" or "web". */
function currentPlatform(): string {
  return nativeBridge.platform()
}

export function requestEmailCode(email: string, purpose: 'register' | 'reset'): Promise<SentCode> {
  return post('email/code', { email, purpose })
}

export function registerWithEmail({
  email,
  code,
  password,
  ...terms
}: EmailRegistration): Promise<AuthSession> {
  return openSession('email/register', { email, code, password, ...termsFields(terms) })
}

export function loginWithEmail(email: string, password: string): Promise<AuthSession> {
  return openSession('email/login', { email, password })
}

/**
 * Sends the agreement to the terms along, as registration does; signing in by e-mail does not.
 */
export function loginWithPhone({ phone, code, ...terms }: PhoneSignIn): Promise<AuthSession> {
  return openSession('phone/login', { phone, code, ...termsFields(terms) })
}

export function resetPasswordWithCode(
  email: string,
  code: string,
  newPassword: string,
): Promise<void> {
  return post('email/password/reset', { email, code, new_password: newPassword })
}

export function logoutOnServer(token: string): Promise<void> {
  // The undefined body keeps the token in third place.
  return post('logout', undefined, token)
}

export function fetchMe(token: string): Promise<Profile> {
  return authRequest('/v1/auth/me', { token })
}

export function deleteAccountOnServer(
  token: string,
  { method, ...payload }: DeletionProof,
): Promise<void> {
  // Splits the proof: `{ method: 'sms', code: '1234' }` is sent as `{ method: 'sms', payload: {
  // code: '1234' } }`, so only the payload differs between the methods.
  return post('account/delete', { method, payload }, token)
}

export function sendSmsCode(phone: string, purpose: SmsPurpose): Promise<SentCode> {
  return post('sms/code', { phone, purpose, device_id: getDeviceId() })
}

export function bindPhoneIdentity(token: string, phone: string, code: string): Promise<void> {
  return bindIdentity(token, { provider: 'phone', identifier: phone, code })
}

export function requestEmailBindCode(token: string, email: string): Promise<SentCode> {
  return post('email/bind/code', { email }, token)
}

export function bindEmailIdentity(
  token: string,
  email: string,
  code: string,
  password: string,
): Promise<void> {
  return bindIdentity(token, { provider: 'email', identifier: email, code, password })
}

export function unlinkIdentity(
  token: string,
  provider: AccountIdentity['provider'],
): Promise<void> {
  return post('identity/unlink', { provider }, token)
}

/**
 * Answers with the nickname as the server returns it, which `createAccount` puts into the user
 * instead of the text that was typed.
 */
export function updateNicknameOnServer(
  token: string,
  nickname: string,
): Promise<Pick<AuthUser, 'nickname'>> {
  return post('profile/nickname', { nickname }, token)
}

/**
 * `Answer` is mostly inferred from the return type of the calling function, so changing that type
 * also changes what the response is taken to be.
 */
function post<Answer = void>(operation: string, body?: object, token?: string): Promise<Answer> {
  return authRequest(`/v1/auth/${operation}`, { method: 'POST', body, token })
}

async function openSession(operation: string, fields: object): Promise<AuthSession> {
  // Spread last below, so these two win over fields of the same name.
  const device = { device_id: getDeviceId(), platform: currentPlatform() }
  const { token, expires_at, user } = await post<{
    token: string
    expires_at: number
    user: AuthUser
  }>(operation, { ...fields, ...device })
  // `isSessionExpired` compares `expiresAt` with `Date.now()`, so the server's value is taken as
  // milliseconds and passed on unconverted.
  return { token, expiresAt: expires_at, user }
}

/**
 * The wider type lets `code` and, for e-mail, `password` travel beside the provider and
 * identifier.
 */
function bindIdentity(token: string, identity: AccountIdentity & Record<string, string>) {
  return post('identity/bind', { ...identity, device_id: getDeviceId() }, token)
}

/**
 * Names each field instead of spreading, so nothing else from the caller's object reaches the
 * request this way.
 */
function termsFields({ acceptedTerms, termsVersion, privacyVersion }: AcceptedTerms) {
  return {
    accepted_terms: acceptedTerms,
    terms_version: termsVersion,
    privacy_version: privacyVersion,
  }
}
