import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { Plugin } from 'vite'

const { resolve } = createRequire(import.meta.url)

/** The reader's typefaces by the name in their URL, with the package that ships them. */
const FONTS: Record<string, { from: string; italic: boolean }> = {
  Inter: { from: 'inter', italic: true },
  Literata: { from: 'literata', italic: true },
  Lora: { from: 'lora', italic: true },
  EBGaramond: { from: 'eb-garamond', italic: true },
  SourceSerif4: { from: 'source-serif-4', italic: true },
  AtkinsonHyperlegibleNext: { from: 'atkinson-hyperlegible-next', italic: true },
  Lexend: { from: 'lexend', italic: false },
}

/** Serves the fonts that a book can be set in as /fonts/<Name>-Regular.woff2 and -Italic.woff2. */
export function readingFonts(): Plugin {
  const files = fontFiles()
  return {
    name: 'vantrel-reading-fonts',
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        // Takes off the query and the leading slash, so /fonts/Lora-Italic.woff2?v=1 is looked up
        // as fonts/Lora-Italic.woff2, the form of the map's keys.
        const file = files.get(request.url?.split('?')[0]?.slice(1) ?? '')
        if (!file) return next()
        response.setHeader('Content-Type', 'font/woff2')
        response.end(readFileSync(file))
      })
    },
    generateBundle() {
      for (const [fileName, file] of files) {
        const source = readFileSync(file)
        // A given fileName is kept as it stands, with no hash added, so the address stays
        // predictable.
        this.emitFile({ type: 'asset', fileName, source, originalFileName: file })
      }
    },
  }
}

function fontFiles(): Map<string, string> {
  const files = new Map<string, string>()
  for (const [name, { from, italic }] of Object.entries(FONTS)) {
    const file = (style: string) =>
      resolve(`@fontsource/${from}/files/${from}-latin-400-${style}.woff2`)
    files.set(`fonts/${name}-Regular.woff2`, file('normal'))
    if (italic) files.set(`fonts/${name}-Italic.woff2`, file('italic'))
  }
  return files
}
