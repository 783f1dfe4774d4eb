import type { Context } from 'hono'

/** Answers with a picture from outside; opened as a page, an SVG among them can run no script. */
export function sendPicture(c: Context, bytes: Uint8Array, type: string): Response {
  return c.body(new Uint8Array(bytes), 200, {
    'Content-Type': type,
    'Content-Security-Policy':
      "sandbox; default-src 'none'; img-src data:; style-src 'unsafe-inline'",
    'X-Content-Type-Options': 'nosniff',
    'Cache-Control': 'public, max-age=3600',
  })
}
