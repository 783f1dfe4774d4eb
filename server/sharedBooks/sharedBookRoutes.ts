/*
 * Checks requests about shared books and hands them to the store, which holds the list and its
 * rules. Bodies and queries pass through the schemas below first, and each route but the cover's
 * asks for an account. Refusals are thrown as HTTP exceptions, here and in the store, and Hono
 * turns them into responses.
 */
import { type Context, Hono } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { z } from 'zod'
import { decodeBookFingerprint } from '../../src/vocab/fingerprint/fingerprintCodec'
import type { AccountStore } from '../accounts'
import { bearerToken } from '../bearerToken'
import { refuse } from '../refusal'
import { sendPicture } from '../sendPicture'
import type { SharedBookStore } from './sharedBookStore'

/**
 * Decides both which covers are stored and which are served; its group is the content type of the
 * answer. SVG is not among them.
 */
const COVER = /^data:(image\/(?:jpeg|png|webp|gif));base64,/
/**
 * In characters of the data URL: base64 takes four for three bytes, so a picture may have nearly
 * 384 KiB.
 */
const LONGEST_COVER = 512 * 1024

/**
 * Trimming comes before the length checks, so a title of spaces alone is refused.
 */
const Upload = z.object({
  title: z.string().trim().min(1).max(300),
  author: z.string().trim().max(300),
  fingerprint: z.string().refine(isFingerprint),
  // A cover that cannot be kept is no reason to refuse the book.
  cover: z.string().max(LONGEST_COVER).regex(COVER).catch(''),
})

/**
 * A missing or unusable value falls back to its default and is not clamped: a limit of 500 gives
 * 30, not 100.
 */
const ListQuery = z.object({
  offset: z.coerce.number().int().min(0).catch(0),
  limit: z.coerce.number().int().min(1).max(100).catch(30),
  sort: z.enum(['fit', 'latest']).catch('fit'),
})

/** A book without a thumbnail is sent with its full cover. */
const limitUpload = bodyLimit({
  maxSize: 8 * 1024 * 1024,
  onError() {
    throw refuse(413, 'payload_too_large', '请求内容过大')
  },
})

/** The endpoints below /api/v1/shared-books. Only covers are public: an image element sends no token. */
export function sharedBookRoutes(store: SharedBookStore, accounts: AccountStore): Hono {
  const routes = new Hono()
  const requireAccount = (c: Context) => {
    const account = accounts.accountOf(bearerToken(c))
    if (!account) throw refuse(401, 'SESSION_REQUIRED', '请先登录')
    return account
  }

  routes.post('/', limitUpload, async (c) => {
    const account = requireAccount(c)
    // A body that is not JSON becomes undefined, which the schema refuses like any other bad
    // upload.
    const { success, data } = Upload.safeParse(await c.req.json().catch(() => undefined))
    if (!success) throw refuse(400, 'INVALID_INPUT', '书籍信息有误，无法推荐')
    return c.json({ id: store.recommend(account, data) })
  })
  routes.get('/', (c) => {
    const { offset, limit, sort } = ListQuery.parse(c.req.query())
    // Sorted as a whole and cut afterwards, since `total` needs the full length.
    const books = store.list(requireAccount(c), sort)
    return c.json({ items: books.slice(offset, offset + limit), total: books.length })
  })
  routes.get('/leaderboard', (c) => c.json({ items: store.leaderboard(requireAccount(c)) }))
  routes.delete('/:id/recommendation', (c) => {
    store.withdraw(requireAccount(c), c.req.param('id'))
    return c.json({ ok: true })
  })
  routes.post('/:id/report', (c) => {
    store.report(requireAccount(c), c.req.param('id'))
    return c.json({ ok: true })
  })
  routes.get('/:id/cover', (c) => {
    // A book that is unknown or off the list and one without a cover both end as an empty string,
    // which the pattern rejects: 404.
    const cover = store.coverOf(c.req.param('id')) ?? ''
    // `head` is the whole prefix with its comma, 22 characters for a PNG; the base64 data starts
    // right after it.
    const [head, type] = COVER.exec(cover) ?? []
    if (!head || !type) return c.notFound()
    return sendPicture(c, Buffer.from(cover.slice(head.length), 'base64'), type)
  })
  return routes
}

/**
 * The decoder throws on damaged text, and the schema needs a yes or no.
 */
function isFingerprint(text: string): boolean {
  try {
    decodeBookFingerprint(text)
    return true
  } catch {
    return false
  }
}
