import { join } from 'node:path'
import { build, type Plugin, type Rolldown } from 'vite'

const PATH = '/built-engine/'
const TYPES: Record<string, string> = { html: 'text/html', js: 'text/javascript', css: 'text/css' }

/**
 * Serves the engine to tests as it is built for the site, under a path of its own. A frame with the
 * reader page then loads a few files instead of two hundred, test after test.
 */
export function builtReaderPage(): Plugin {
  let files: Promise<Map<string, string | Uint8Array>> | undefined
  return {
    name: 'vantrel-built-reader-page',
    configureServer(server) {
      server.middlewares.use(async (request, response, next) => {
        const [path = ''] = request.url?.split('?') ?? []
        if (!path.startsWith(PATH)) return next()
        try {
          files ??= buildEngine()
          const file = (await files).get(path.slice(PATH.length))
          response.statusCode = file === undefined ? 404 : 200
          response.setHeader('Content-Type', TYPES[path.split('.').at(-1)!] ?? '')
          response.setHeader(
            'Cache-Control',
            path.includes('/chunks/') ? 'max-age=3600' : 'no-cache',
          )
          response.end(file)
        } catch (error) {
          next(error)
        }
      })
    },
  }
}

async function buildEngine(): Promise<Map<string, string | Uint8Array>> {
  const { output } = (await build({
    configFile: join(import.meta.dirname, '..', 'vite.engine.config.ts'),
    mode: 'production',
    logLevel: 'warn',
    build: { write: false, sourcemap: 'inline', minify: false },
  })) as Rolldown.RolldownOutput
  return new Map(output.map((file) => [file.fileName, 'code' in file ? file.code : file.source]))
}
