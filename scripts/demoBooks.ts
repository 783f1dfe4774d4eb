/*
 * Offers the demo books at the same paths in development and in the built site. The development
 * server answers requests from books held in memory, while a build emits each one as an asset.
 */
import type { Plugin } from 'vite'
import { buildDemoBooks } from './ownBooks.ts'

/** Serves the demo books as /books/<name>.epub, so that the reader can be tried at once. */
export function demoBooks(): Plugin {
  return {
    name: 'vantrel-demo-books',
    configureServer(server) {
      let books: ReturnType<typeof buildDemoBooks> | undefined
      server.middlewares.use((request, response, next) => {
        // The pattern has no end anchor, so a query behind the name does no harm.
        const [, name] = /^\/books\/([\w-]+\.epub)/.exec(request.url ?? '') ?? []
        if (!name) return next()
        // Built at the first request for a book, then kept for later ones.
        books ??= buildDemoBooks()
        const book = books.find(({ id }) => `${id}.epub` === name)
        response.statusCode = book ? 200 : 404
        response.setHeader('Content-Type', 'application/epub+zip')
        response.end(book?.epub)
      })
    },
    generateBundle() {
      for (const { id, epub } of buildDemoBooks()) {
        this.emitFile({ type: 'asset', fileName: `books/${id}.epub`, source: epub })
      }
    },
  }
}
