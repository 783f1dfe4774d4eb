/*
 * Serves a fixed list of articles whose texts lie in files beside the code. List, single article
 * and source page all go through loadArticle, which reads the text anew for each request and adds
 * the details derived from it.
 */
import { readFile } from 'node:fs/promises'
import { type Context, Hono } from 'hono'
import { refuse } from '../refusal'

/** Newest first. The stand-in has no outside sources: these were written for it, and say so. */
const ARTICLES = [
  { id: 'two-tides', section: 'science', title: 'Why the Sea Comes In Twice' },
  { id: 'autumn-leaves', section: 'nature', title: 'What a Tree Saves in Autumn' },
  { id: 'railway-time', section: 'history', title: 'When Every Town Had Its Own Noon' },
  { id: 'the-average', section: 'data', title: 'The Trouble with the Average' },
  { id: 'check-digit', section: 'technology', title: 'The Digit That Watches the Others' },
]

type Entry = (typeof ARTICLES)[number]

/** The journal below /api/v1/journal. */
export function journalRoutes(): Hono {
  const routes = new Hono()
  routes.get('/', async (c) => {
    // A limit of 2 gives the first two. A missing limit, 0 or a word becomes undefined, and the
    // whole list is served.
    const listed = ARTICLES.slice(0, Number(c.req.query('limit')) || undefined)
    const articles = await Promise.all(listed.map((entry) => loadArticle(c, entry)))
    // Bodies are emptied only now, since the word count needs them.
    return c.json({ articles: articles.map((article) => ({ ...article, body: '' })), next: null })
  })
  routes.get('/:id', async (c) => c.json(await loadArticle(c, requestedEntry(c))))
  routes.get('/:id/source', async (c) => {
    const { title, body } = await loadArticle(c, requestedEntry(c))
    return c.text(`${title}\n\n${body}`)
  })
  return routes
}

/**
 * The file's name is later taken from the entry found here, not from the request.
 */
function requestedEntry(c: Context): Entry {
  const entry = ARTICLES.find(({ id }) => id === c.req.param('id'))
  if (!entry) throw refuse(404, 'not_found', '没有这篇文章')
  return entry
}

/**
 * Trimming matters for the count: "\nTwo tides\n" would otherwise split into four parts instead of
 * two.
 */
async function loadArticle(c: Context, entry: Entry) {
  const body = await readFile(new URL(`articles/${entry.id}.txt`, import.meta.url), 'utf8')
  return {
    ...entry,
    sourceName: 'Vantrel 示例',
    sourceId: `vantrel-${entry.section}`,
    sourceUrl: new URL(`/api/v1/journal/${entry.id}/source`, c.req.url).href,
    license: '为 Vantrel 撰写的示例文章',
    coverUrl: '',
    wordCount: body.trim().split(/\s+/).length,
    body,
  }
}
