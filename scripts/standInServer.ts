import { getRequestListener } from '@hono/node-server'
import { tsImport } from 'tsx/esm/api'
import type { Plugin } from 'vite'

const SERVER_PATHS =
  /^\/(api|v1|bookstore|__test)\/|^\/(beta-)?version\.json|^\/(changelog\.json|terms\.html|privacy\.html)/

/** Answers the maker's server paths from the development server, so that app and server share one origin. */
export function standInServer({ forTests }: { forTests: boolean }): Plugin {
  return {
    name: 'vantrel-stand-in-server',
    configureServer(vite) {
      const start = async () => {
        // Not through Vite, whose plugins for browser tests would rewrite the server's own `import()`.
        const { createServer } = await tsImport('../server/app.ts', import.meta.url)
        return getRequestListener(createServer({ forTests }).fetch)
      }
      // Requests that come while it starts wait for the same server: each has accounts of its own.
      let started: ReturnType<typeof start> | undefined
      vite.middlewares.use(async (request, response, next) => {
        if (!SERVER_PATHS.test(request.url ?? '')) return next()
        try {
          started ??= start()
          const listener = await started
          listener(request, response)
        } catch (error) {
          started = undefined
          next(error)
        }
      })
    },
  }
}
