import type { Context } from 'hono'
import type { ZodType } from 'zod'
import type { Account, AccountStore } from '../accounts'
import { bearerToken } from '../bearerToken'
import { AiRefusal } from './aiRefusal'

/** What decides who may use the services below /v1/ai. */
export interface AiAccess {
  appToken: string
  accounts: AccountStore
}

/** The signed-in user behind a request of the app; everybody else is refused. */
export function requireAccount(c: Context, { appToken, accounts }: AiAccess): Account {
  if (c.req.header('X-App-Token') !== appToken)
    throw new AiRefusal(401, 'APP_TOKEN_INVALID', '应用令牌无效')
  const account = accounts.accountOf(bearerToken(c))
  if (!account) throw new AiRefusal(401, 'SESSION_REQUIRED', '请登录后使用 AI')
  return account
}

/** The request's JSON body, or a refusal when it doesn't fit the schema. */
export async function readBody<Body>(c: Context, schema: ZodType<Body>): Promise<Body> {
  const { success, data } = schema.safeParse(await c.req.json().catch(() => undefined))
  if (!success) throw new AiRefusal(400, 'INVALID_INPUT', '请求参数有误')
  return data
}
