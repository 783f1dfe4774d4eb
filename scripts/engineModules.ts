import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'

/** Where the site serves the engine: the reader frame and the book import load it from there at run time. */
const ENGINE_PATH = '/tessary-js/'
const ENGINE_DIR = join(import.meta.dirname, '..', 'engine')

/** The reader page and every named module of engine/src, by output name. */
export function engineEntries(): Record<string, string> {
  const entries: Record<string, string> = { 'nuvik-reader': join(ENGINE_DIR, 'nuvik-reader.html') }
  for (const file of readdirSync(join(ENGINE_DIR, 'src'))) {
    if (file.endsWith('.ts')) entries[file.slice(0, -3)] = join(ENGINE_DIR, 'src', file)
  }
  return entries
}

/** In development the built names (/tessary-js/src/mobi.js) answer with the sources behind them. */
export function engineModules(): Plugin {
  return {
    name: 'vantrel-engine-modules',
    configureServer(server) {
      server.middlewares.use((request, _response, next) => {
        if (request.url?.startsWith(ENGINE_PATH)) request.url = sourceUrl(request.url)
        next()
      })
    },
    // Vite reads the scripts of a page ahead, by the URLs written in it.
    resolveId(id) {
      return id.startsWith(ENGINE_PATH) ? join(ENGINE_DIR, '..', sourceUrl(id)) : undefined
    },
  }
}

function sourceUrl(url: string): string {
  const [path = '', query] = url.slice(ENGINE_PATH.length).split('?')
  const source = path.replace(/\.js$/, '.ts')
  const file = [source, `public/${path}`].find((name) => existsSync(join(ENGINE_DIR, name))) ?? path
  return `/engine/${file}${query === undefined ? '' : `?${query}`}`
}
