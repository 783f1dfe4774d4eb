import { serveStatic } from '@hono/node-server/serve-static'
import { Hono } from 'hono'
import { etag } from 'hono/etag'
import { createMiddleware } from 'hono/factory'

/** The files of a built site, each kept by browsers for as long as it may be. */
export function builtSite(folder: string): Hono {
  const site = new Hono()
  // Their names change with their content.
  site.use('/assets/*', keepFor('31536000, immutable'))
  site.use('/tessary-js/src/chunks/*', keepFor('31536000, immutable'))
  site.use('/tessary-js/background.js', keepFor('86400'))
  // Every chapter of a book asks for its font.
  site.use('/fonts/*', keepFor('86400'))
  const files = serveStatic({ root: folder })
  const packedFiles = serveStatic({ root: folder, precompressed: true })
  const sendIfChanged = etag()
  site.use(async (c, next) => {
    // The app asks for the size of the dictionary that it has stored unpacked.
    const file = await (c.req.method === 'HEAD' ? files : packedFiles)(c, async () => {})
    if (!file) return next()
    const modifiedAt = Date.parse(file.headers.get('Last-Modified')!)
    return sendIfChanged(c, async () => {
      c.res = file
      // A page kept from an older version would load newer scripts.
      c.header('Cache-Control', 'no-cache')
      // Without a tag the whole file would be read to make one, before its first byte is sent.
      c.header('ETag', `"${modifiedAt}-${sizeOf(file)}"`)
    })
  })
  return site
}

/** Of the whole file, also when a part of it is sent. */
function sizeOf({ headers }: Response): string | null {
  return headers.get('Content-Range')?.split('/')[1] ?? headers.get('Content-Length')
}

function keepFor(duration: string) {
  return createMiddleware(async (c, next) => {
    await next()
    if (c.res.ok || c.res.status === 304) c.header('Cache-Control', `public, max-age=${duration}`)
  })
}
