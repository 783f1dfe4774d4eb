import { HTTPException } from 'hono/http-exception'
import type { ContentfulStatusCode } from 'hono/utils/http-status'

/**
 * An error response: a machine code, a message for the person and, when waiting helps, for how
 * long.
 */
export function refuse(
  status: ContentfulStatusCode,
  error: string,
  message: string,
  retryAfter?: number,
): HTTPException {
  const headers: Record<string, string> = { 'Content-Type': 'application/json' }
  if (retryAfter) headers['Retry-After'] = String(retryAfter)
  return new HTTPException(status, {
    res: new Response(JSON.stringify({ error, message }), { status, headers }),
  })
}
