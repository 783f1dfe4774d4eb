import type { Context } from 'hono'

/** The session token that a request carries; empty when it has none. */
export function bearerToken(c: Context): string {
  return /^Bearer (.+)$/.exec(c.req.header('Authorization') ?? '')?.[1] ?? ''
}
