import { getRequestListener } from '@hono/node-server'
import type { Plugin } from 'vite'

const SERVER_PATHS = /^\/(api|v1|__test)\/|^\/(beta-)?version\.json/

/** Answers the maker's server paths from the development server, so that app and server share one origin. */
export function standInServer({ forTests }: { forTests: boolean }): Plugin {
  return {
    name: 'vantrel-stand-in-server',
    configureServer(vite) {
      let listener: ReturnType<typeof getRequestListener> | undefined
      vite.middlewares.use(async (request, response, next) => {
        if (!SERVER_PATHS.test(request.url ?? '')) return next()
        if (!listener) {
          const { createServer } = await vite.ssrLoadModule('/server/app.ts')
          listener = getRequestListener(createServer({ forTests }).fetch)
        }
        listener(request, response)
      })
    },
  }
}
