import { collapseSpaces } from './collapseSpaces'

/** Words that never count as terms of a query. */
const SEARCH_STOP_WORDS = new Set(
  'the a an of and to in on for with at by from as is are was were be been'.split(' '),
)

export function collapseLower(text: string): string {
  return collapseSpaces(text).toLowerCase()
}

/** Brings spellings of one word together: no accents, straight apostrophes, lower case. */
export function foldText(text: string): string {
  return text.normalize('NFKD').replace(/\p{M}/gu, '').replace(/[‘’]/g, "'").toLowerCase()
}

export function foldCollapse(text: string): string {
  return collapseSpaces(foldText(text))
}

/** Folded, with one blank in place of everything that is neither letter nor digit. */
export function foldAlnum(text: string): string {
  return foldText(text)
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()
}

/** A term as a search index keeps it; null for one that is not worth searching for. */
export function foldedQueryTerm(text: string): string | null {
  const term = foldText(text).trim()
  return term && !SEARCH_STOP_WORDS.has(term) ? term : null
}

export function queryTerms(text: string): string[] {
  return foldAlnum(text)
    .split(' ')
    .filter((term) => term && !SEARCH_STOP_WORDS.has(term))
}
