/** Words that never count as terms of a query. */
const SEARCH_STOP_WORDS = new Set(
  'the a an of and to in on for with at by from as is are was were be been'.split(' '),
)

export function collapseLower(text: string): string {
  return text.trim().replace(/\s+/g, ' ').toLowerCase()
}

/** Brings spellings of one word together: no accents, straight apostrophes, lower case. */
export function foldText(text: string): string {
  return text.normalize('NFKD').replace(/\p{M}/gu, '').replace(/[‘’]/g, "'").toLowerCase()
}

export function queryTerms(text: string): string[] {
  return foldText(text)
    .split(/[^\p{L}\p{N}]+/u)
    .filter((term) => term && !SEARCH_STOP_WORDS.has(term))
}
