import { createRequire } from 'node:module'
import type { Plugin } from 'vite'

const LEXICON_TABLE = /\/wink-lexicon\/src\/wn-[\w-]+\.js$/

/**
 * The lemmatizer's tables are scripts with a statement for each of 77,000 words. They take several
 * times as long to compile and run as the same tables take to parse as JSON.
 */
export function compactLexicon(): Plugin {
  return {
    name: 'vantrel-compact-lexicon',
    load: {
      filter: { id: LEXICON_TABLE },
      handler(id) {
        const table: object = createRequire(import.meta.url)(id)
        const value = Array.isArray(table) ? listSource(table) : wordTableSource(table)
        return { code: `module.exports = ${value}`, map: { mappings: '' } }
      },
    },
  }
}

/** Without a prototype, like the original: "constructor" is an English word. */
function wordTableSource(table: object): string {
  return `Object.setPrototypeOf(${jsonSource(table)}, null)`
}

/** Most items repeat, so each is written once. */
function listSource(list: unknown[]): string {
  const places = new Map([...new Set(list)].map((item, place) => [item, place]))
  const order = jsonSource(list.map((item) => places.get(item)))
  return `((items) => ${order}.map((place) => items[place]))(${jsonSource([...places.keys()])})`
}

function jsonSource(value: unknown): string {
  return `JSON.parse(${JSON.stringify(JSON.stringify(value))})`
}
