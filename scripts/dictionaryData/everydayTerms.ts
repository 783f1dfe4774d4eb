import { readFileSync } from 'node:fs'
import type { Lexicon } from './lexicon.ts'

interface EverydayTerm {
  term: string
  /** The part of speech meant. */
  pos: string
  /** From 0, for the plainest of the term's words. */
  place: number
}

/** By lower-case English word: the Chinese terms that lead to it. */
export type EverydayTerms = Map<string, EverydayTerm[]>

const FILE = 'lists/everydayTerms.txt'

/** Throws with the line's number where the lexicon lacks a word. */
export function readEverydayTerms(lexicon: Lexicon): EverydayTerms {
  const terms: EverydayTerms = new Map()
  const lines = readFileSync(new URL(FILE, import.meta.url), 'utf8').split(/\r?\n/)
  for (const [index, line] of lines.entries()) {
    if (!line || line.startsWith('#')) continue
    const [term = '', ...written] = line.split(' ')
    for (const [place, item] of written.join(' ').split(', ').entries()) {
      const [, namedPos, word = ''] = /^([a-z]+\.)? ?(.*)$/.exec(item) ?? []
      const parts = lexicon.get(word)?.parts ?? []
      const rendered = parts.find(({ renderings }) => renderings.includes(term))?.pos
      const pos = namedPos ?? rendered ?? parts[0]?.pos
      if (!pos || !parts.some((part) => part.pos === pos)) {
        throw new Error(`${FILE}:${index + 1}: the lexicon has no "${item}"`)
      }
      terms.set(word, [...(terms.get(word) ?? []), { term, pos, place }])
    }
  }
  return terms
}
