import { createRequire } from 'node:module'
import type { Plugin } from 'vite'

const LEXICON_TABLE = /\/wink-lexicon\/src\/wn-[\w-]+\.js$/
const PREFIX_LENGTH = 3

/**
 * The lemmatizer's tables are scripts with a statement for each of 77,000 words, which would block the
 * page for a good part of a second. The bundle has the same tables in forms that are quick to load.
 */
export function compactLexicon(): Plugin {
  return {
    name: 'vantrel-compact-lexicon',
    load: {
      filter: { id: LEXICON_TABLE },
      handler(id) {
        const table: object = createRequire(import.meta.url)(id)
        return { code: `module.exports = ${tableSource(table)}`, map: { mappings: '' } }
      },
    },
  }
}

function tableSource(table: object): string {
  if (Array.isArray(table)) return listSource(table)
  const words = Object.keys(table).sort()
  const isNumbering = words.every((word, place) => Reflect.get(table, word) === place)
  if (isNumbering) return numberingSource(words)
  // Without a prototype, like the original: "constructor" is an English word.
  return `Object.setPrototypeOf(${jsonSource(table)}, null)`
}

/**
 * An object with so many keys takes 100 ms to build. The words come as one text for each prefix instead,
 * which is split when a word with that prefix is first asked for.
 */
function numberingSource(sortedWords: string[]): string {
  const groups: Record<string, { first: number; text: string }> = {}
  for (const [place, word] of sortedWords.entries()) {
    const prefix = word.slice(0, PREFIX_LENGTH)
    if (groups[prefix]) groups[prefix].text += ` ${word}`
    else groups[prefix] = { first: place, text: word }
  }
  return `new Proxy(${jsonSource(groups)}, {
    get(groups, word) {
      const group = groups[word.slice(0, ${PREFIX_LENGTH})]
      const place = group ? (group.words ??= group.text.split(' ')).indexOf(word) : -1
      return place < 0 ? undefined : group.first + place
    },
  })`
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
