import { createRequire } from 'node:module'
import type { Plugin } from 'vite'

const WORD_TABLE = /\/wink-lexicon\/src\/wn-[\w-]+\.js$/

/**
 * The lemmatizer's word tables are scripts with one statement for each of 77,000 words, which take
 * far longer to compile and run than the same tables take to parse as JSON.
 */
export function compactLexicon(): Plugin {
  return {
    name: 'vantrel-compact-lexicon',
    load: {
      filter: { id: WORD_TABLE },
      handler(id) {
        const table: unknown = createRequire(import.meta.url)(id)
        const parsed = `JSON.parse(${JSON.stringify(JSON.stringify(table))})`
        // Like the original, a table of words has no prototype: "constructor" is one of them.
        const value = Array.isArray(table) ? parsed : `Object.setPrototypeOf(${parsed}, null)`
        return { code: `module.exports = ${value}`, map: { mappings: '' } }
      },
    },
  }
}
