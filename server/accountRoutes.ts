/*
 * Turns HTTP requests about accounts into calls on the store, which holds all the state, and turns
 * the results into JSON. A handler reads its body with `fields`, brings each value into its stored
 * form with a helper such as `emailOf`, and then acts on the store. What fails along the way is
 * thrown as a refusal, so later steps can rely on earlier ones. Routes for a signed-in reader
 * check the session before they read the body.
 */
import { type Context, Hono } from 'hono'
import { type Account, type AccountStore, type CodePurpose, RESEND_SECONDS } from './accounts'
import { bearerToken } from './bearerToken'
import { refuse } from './refusal'

const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/
/** Tested before the pattern, which takes quadratic time on a text full of dots. */
const LONGEST_EMAIL = 254
/**
 * Eleven digits that start with 13 to 19, the form left once `phoneOf` has taken off +86.
 */
const PHONE = /^1[3-9]\d{9}$/

type Fields = Record<string, unknown>

/** The account API, below /api/v1/auth. */
export function accountRoutes(store: AccountStore): Hono {
  const routes = new Hono()

  routes.post('/email/code', async (c) => {
    const { email, purpose } = await fields(c)
    const address = emailOf(email)
    if (purpose !== 'register' && purpose !== 'reset') throw badRequest()
    // Only a sign-up asks whether the address has an account. For a reset the route answers alike
    // whether there is one or not.
    if (purpose === 'register' && store.find('email', address)) throw emailTaken()
    store.sendCode(address, purpose)
    return c.json({ retry_after_s: RESEND_SECONDS })
  })

  routes.post('/email/register', async (c) => {
    const { email, code, password, accepted_terms: accepted } = await fields(c)
    const address = emailOf(email)
    const secret = passwordOf(password)
    if (accepted !== true) throw termsMissing()
    if (store.find('email', address)) throw emailTaken()
    // Comes after the other checks, so a weak password or missing consent is reported without
    // trying the code.
    store.redeemCode(address, 'register', code)
    return c.json(signIn(store, store.create({ email: address, password: secret })))
  })

  routes.post('/email/login', async (c) => {
    const { email, password } = await fields(c)
    const account = store.find('email', emailOf(email))
    // An unknown address and a wrong password share one answer, which does not tell which of the
    // two it was.
    if (!account || !store.checkPassword(account, password)) {
      throw refuse(401, 'invalid_credentials', '邮箱或密码错误')
    }
    return c.json(signIn(store, account))
  })

  routes.post('/email/password/reset', async (c) => {
    const { email, code, new_password: password } = await fields(c)
    const address = emailOf(email)
    const secret = passwordOf(password)
    store.redeemCode(address, 'reset', code)
    const account = store.find('email', address)
    if (!account) throw refuse(400, 'code_invalid', '验证码无效或已过期')
    store.setPassword(account, secret)
    // No new session is opened here, so the reader has to sign in with the new password, on this
    // device too.
    store.endSessions(account)
    return c.body(null, 204)
  })

  routes.post('/sms/code', async (c) => {
    const { phone, purpose } = await fields(c)
    if (purpose !== 'login' && purpose !== 'bind' && purpose !== 'delete') throw badRequest()
    // The check above has narrowed the purpose to three words, and `satisfies` lets the compiler
    // confirm that the store knows them.
    store.sendCode(phoneOf(phone), purpose satisfies CodePurpose)
    return c.json({ retry_after_s: RESEND_SECONDS })
  })

  routes.post('/phone/login', async (c) => {
    const { phone, code, accepted_terms: accepted } = await fields(c)
    const number = phoneOf(phone)
    if (accepted !== true) throw termsMissing()
    store.redeemCode(number, 'login', code)
    // The first login with a number creates its account, which is why this route asks for consent
    // to the terms and the e-mail login does not.
    return c.json(signIn(store, store.find('phone', number) ?? store.create({ phone: number })))
  })

  routes.get('/me', (c) => {
    const { account } = signedIn(c, store)
    return c.json({ user: userOf(account), identities: identitiesOf(account) })
  })

  routes.post('/logout', (c) => {
    store.endSession(signedIn(c, store).token)
    return c.body(null, 204)
  })

  routes.post('/account/delete', async (c) => {
    const { account } = signedIn(c, store)
    const { method, payload } = await fields(c)
    // Without a payload, reading `proof.password` gives undefined instead of throwing.
    const proof = (payload ?? {}) as Fields
    if (method === 'password') {
      if (!store.checkPassword(account, proof.password)) {
        throw refuse(403, 'invalid_credentials', '邮箱或密码错误')
      }
    } else if (method === 'sms' && account.phone) {
      // The code is tried against the number stored in the account, not one from the request. An
      // account without a phone ends in the bad request below.
      store.redeemCode(account.phone, 'delete', proof.code)
    } else {
      throw badRequest()
    }
    store.remove(account)
    return c.body(null, 204)
  })

  routes.post('/email/bind/code', async (c) => {
    signedIn(c, store)
    const address = emailOf((await fields(c)).email)
    if (store.find('email', address)) throw identityTaken('该邮箱已绑定其他账号')
    store.sendCode(address, 'bind')
    return c.json({ retry_after_s: RESEND_SECONDS })
  })

  routes.post('/identity/bind', async (c) => {
    const { account } = signedIn(c, store)
    const { provider, identifier, code, password } = await fields(c)
    if (provider === 'phone') {
      const phone = phoneOf(identifier)
      store.redeemCode(phone, 'bind', code)
      // Asked after the code, so whoever learns that a number belongs to another account has shown
      // that they hold it.
      refuseForeign(store.find('phone', phone), account, '该手机号已绑定其他账号')
      store.update(account, { phone })
    } else if (provider === 'email') {
      const email = emailOf(identifier)
      // An e-mail login needs a password as well, so binding an address sets one; a phone signs in
      // by code alone.
      const secret = passwordOf(password)
      store.redeemCode(email, 'bind', code)
      refuseForeign(store.find('email', email), account, '该邮箱已绑定其他账号')
      store.update(account, { email })
      store.setPassword(account, secret)
    } else {
      throw unsupportedProvider()
    }
    return c.body(null, 204)
  })

  routes.post('/identity/unlink', async (c) => {
    const { account } = signedIn(c, store)
    const { provider } = await fields(c)
    if (provider !== 'email' && provider !== 'phone') throw unsupportedProvider()
    if (!account[provider]) throw refuse(404, 'identity_not_found', '当前账号未绑定该登录方式')
    // Both identities must be there for either to go, or the account could no longer be opened.
    if (identitiesOf(account).length < 2) throw refuse(409, 'last_identity', '至少保留一种登录方式')
    // A password only opens the account together with the e-mail address.
    const password = provider === 'email' ? undefined : account.password
    // Unlinking the phone writes the password back unchanged; unlinking the e-mail address clears
    // both.
    store.update(account, { [provider]: undefined, password })
    return c.body(null, 204)
  })

  routes.post('/profile/nickname', async (c) => {
    const { account } = signedIn(c, store)
    const { nickname } = await fields(c)
    const name = typeof nickname === 'string' ? nickname.trim() : ''
    // Spreading counts code points, so a character outside the 16-bit range counts as 1 where
    // `length` would say 2.
    const length = [...name].length
    if (length < 2 || length > 20) throw refuse(400, 'invalid_nickname', '昵称需为 2–20 个字符')
    store.update(account, { nickname: name })
    return c.json({ nickname: name })
  })

  return routes
}

function signIn(store: AccountStore, account: Account) {
  const { token, expiresAt } = store.openSession(account)
  return { token, expires_at: expiresAt, user: userOf(account) }
}

/**
 * The default keeps `email` in the answer for an account that has only a phone; JSON would drop an
 * undefined field.
 */
function userOf({ id, email = '', nickname, createdAt }: Account) {
  return { id, email, nickname, created_at: createdAt }
}

function identitiesOf(account: Account) {
  // An identity that is not bound adds an empty array, which flatMap drops, so the length of the
  // result is the number of ways to sign in.
  return (['email', 'phone'] as const).flatMap((provider) => {
    const identifier = account[provider]
    return identifier ? [{ provider, identifier }] : []
  })
}

function signedIn(c: Context, store: AccountStore): { account: Account; token: string } {
  const token = bearerToken(c)
  const account = store.accountOf(token)
  if (!account) throw refuse(401, 'unauthorized', '登录已失效')
  return { account, token }
}

async function fields(c: Context): Promise<Fields> {
  // Broken JSON becomes undefined and gets the same refusal as JSON that is no object. The values
  // stay unknown, so each handler has to check those it uses.
  const body: unknown = await c.req.json().catch(() => undefined)
  if (typeof body !== 'object' || body === null) throw badRequest()
  return body as Fields
}

function emailOf(value: unknown): string {
  const email = typeof value === 'string' ? value.trim().toLowerCase() : ''
  if (email.length > LONGEST_EMAIL || !EMAIL.test(email))
    throw refuse(400, 'invalid_email', '邮箱格式不正确')
  return email
}

function phoneOf(value: unknown): string {
  // +8613800138000 and 13800138000 become the same number, so both find the same account.
  const phone = typeof value === 'string' ? value.replace(/^\+86/, '') : ''
  if (!PHONE.test(phone)) throw refuse(400, 'invalid_phone', '手机号格式不正确')
  return phone
}

function passwordOf(value: unknown): string {
  // Both ends count: 8 and 16 characters pass, 7 and 17 do not. Spaces are kept, as they may
  // belong to the password.
  if (typeof value !== 'string' || value.length < 8 || value.length > 16) {
    throw refuse(400, 'weak_password', '密码长度需为 8–16 位')
  }
  return value
}

function refuseForeign(owner: Account | undefined, account: Account, message: string) {
  // A free identity passes, and so does one that this account already has, so binding it again is
  // no conflict.
  if (owner && owner.id !== account.id) throw identityTaken(message)
}

/**
 * These make the refusal but do not throw it: the `throw` at the call lets the compiler see that
 * the handler ends there.
 */
const badRequest = () => refuse(400, 'bad_request', '请求格式不正确')
const emailTaken = () => refuse(409, 'email_already_registered', '该邮箱已注册，请直接登录')
const identityTaken = (message: string) => refuse(409, 'identity_conflict', message)
const termsMissing = () => refuse(400, 'terms_not_accepted', '请先阅读并同意用户协议与隐私政策')
const unsupportedProvider = () => refuse(400, 'provider_not_supported', '暂不支持该登录方式')
