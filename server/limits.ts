import { bodyLimit } from 'hono/body-limit'
import { createMiddleware } from 'hono/factory'
import { refuse } from './refusal'

const LONGEST_URL = 4096

/** These take files, and set their own limits. */
const UPLOAD_PATHS = ['/v1/ai/ocr/preflight', '/v1/ai/ocr/jobs', '/api/v1/shared-books']

const limitPlainBody = bodyLimit({
  maxSize: 256 * 1024,
  onError() {
    throw refuse(413, 'payload_too_large', '请求内容过大')
  },
})

/** Refuses over-long URLs and bodies before anything reads them. */
export const requestLimits = createMiddleware(async (c, next) => {
  if (c.req.url.length > LONGEST_URL) throw refuse(414, 'url_too_long', '请求地址过长')
  return UPLOAD_PATHS.includes(c.req.path) ? next() : limitPlainBody(c, next)
})
