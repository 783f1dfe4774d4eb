/*
 * Serves the stock over HTTP as the files the app expects. Each handler asks loadStock anew and
 * relies on it to keep the result, so nothing is stored here. Catalog and fingerprints are put
 * together per request and share one version number, while covers and books are read from the disk
 * by the paths in the stock.
 */
import { readFile } from 'node:fs/promises'
import { type Context, Hono } from 'hono'
import type {
  BookstoreCatalog,
  BookstoreFingerprints,
} from '../../src/library/catalog/catalogFiles'
import { fnv1a } from '../../src/utils/text/fnv1a'
import { sendPicture } from '../sendPicture'
import type { Stock } from './stock'

/** The files below /bookstore: catalog, fingerprints, covers and the books themselves. */
export function bookstoreRoutes(loadStock: () => Promise<Stock>): Hono {
  const routes = new Hono()
  const findBook = async (c: Context) =>
    (await loadStock()).books.find(({ entry }) => entry.id === c.req.param('id'))

  // The links take the origin of the request, so one stock serves under several hosts.
  routes.get('/catalog.json', async (c) =>
    c.json(catalogOf(await loadStock(), new URL(c.req.url).origin)),
  )
  routes.get('/fingerprints.json', async (c) => c.json(fingerprintsOf(await loadStock())))
  routes.get('/books/:id/cover', async (c) => {
    const cover = (await findBook(c))?.cover
    return cover ? sendPicture(c, await readFile(cover.file), cover.type) : c.notFound()
  })
  routes.get('/books/:id/book.epub', async (c) => {
    const book = await findBook(c)
    // A book may have left its folder since the stock was built; that gives a 404 like an unknown
    // id.
    const bytes = book && (await readFile(book.epubFile).catch(() => undefined))
    if (!bytes) return c.notFound()
    return c.body(new Uint8Array(bytes), 200, { 'Content-Type': 'application/epub+zip' })
  })
  return routes
}

function catalogOf(stock: Stock, origin: string): BookstoreCatalog {
  const { analyzerVersion, dictSha256, cocaSha256 } = stock.meta
  const books = stock.books.map(({ entry, cover }) => {
    const folder = `${origin}/bookstore/books/${encodeURIComponent(entry.id)}`
    const coverUrl = cover ? `${folder}/cover` : ''
    return { ...entry, coverUrl, coverThumbUrl: '', epubUrl: `${folder}/book.epub` }
  })
  // The latest date is found by sorting the keys as text; without books it is an empty string.
  return {
    version: versionOf(stock),
    updated:
      books
        .map(({ addedAt }) => addedAt)
        .sort()
        .at(-1) ?? '',
    difficultyMeta: { analyzerVersion, dictSha256, cocaSha256 },
    books,
  }
}

function fingerprintsOf(stock: Stock): BookstoreFingerprints {
  const codes = stock.books.map(({ entry, fingerprint }) => [entry.id, { code: fingerprint }])
  return {
    version: versionOf(stock),
    generatedBy: 'Vantrel stand-in server',
    meta: stock.meta,
    books: Object.fromEntries(codes),
  }
}

/** The app keeps its coverage figures per version, so it has to change with the books. */
function versionOf({ books }: Stock): number {
  // The order of the books counts too, which is why the builder sorts the folder's files. A new
  // blurb alone leaves the number as it is.
  return fnv1a(books.map(({ entry, fingerprint }) => entry.id + fingerprint).join())
}
