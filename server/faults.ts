import { Hono, type MiddlewareHandler } from 'hono'
import { getCookie, setCookie } from 'hono/cookie'

type FaultKind = 401 | 404 | 429 | 503 | 'slow' | 'hang' | 'broken-json'

interface Fault {
  path: string
  kind: FaultKind
  /** How many requests it spoils before the path works again. */
  times: number
}

const SLOW_MS = 1500
const ERROR_CODES = {
  401: 'unauthorized',
  404: 'not_found',
  429: 'rate_limited',
  503: 'unavailable',
}

/** Kept in the browser that asked for them, so that tests running side by side don't meet. */
const ANSWERS = 'test-answers'

/**
 * Lets tests change what they are told: POST {path, kind, times} to /__test/faults spoils the next
 * answers of a path for everybody; POST {path: answer} to /__test/answers replaces answers for the
 * asking browser.
 */
export function deliberateFaults(): { routes: Hono; spoil: MiddlewareHandler } {
  let faults: Fault[] = []
  const routes = new Hono()
  routes.post('/faults', async (c) => {
    const { path, kind, times = 1 } = await c.req.json<Fault>()
    faults.push({ path, kind, times })
    return c.body(null, 204)
  })
  routes.delete('/faults', (c) => {
    faults = []
    return c.body(null, 204)
  })

  routes.post('/answers', async (c) => {
    setCookie(c, ANSWERS, JSON.stringify(await c.req.json()))
    return c.body(null, 204)
  })

  const spoil: MiddlewareHandler = async (c, next) => {
    const answers = JSON.parse(getCookie(c, ANSWERS) ?? '{}')
    if (Object.hasOwn(answers, c.req.path)) return c.json(answers[c.req.path])
    const fault = faults.find(({ path, times }) => times > 0 && path === c.req.path)
    if (!fault) return next()
    fault.times -= 1
    switch (fault.kind) {
      case 'slow':
        await new Promise((resolve) => setTimeout(resolve, SLOW_MS))
        return next()
      case 'hang':
        return new Promise<Response>(() => {})
      case 'broken-json':
        return c.body('{"broken":', 200, { 'Content-Type': 'application/json' })
      case 429:
        return c.json({ error: ERROR_CODES[429], message: '' }, 429, { 'Retry-After': '30' })
      default:
        return c.json({ error: ERROR_CODES[fault.kind], message: '' }, fault.kind)
    }
  }
  return { routes, spoil }
}
