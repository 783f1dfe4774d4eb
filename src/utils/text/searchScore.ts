import { editTolerance, prefixAwareDistance } from './editDistance'
import { foldAlnum } from './foldText'

/** The index terms that a full-text hit matched, each with the fields in which it did. */
export type TermMatch = Record<string, string[]>

interface TermGuard {
  /** The distance of each query term to the hit; infinity when the hit matched nothing. */
  perTerm: number[]
  edits: number
  hasExactOrPrefix: boolean
  pass: boolean
}

interface BookHit {
  baseScore: number
  queryTerms: string[]
  foldedQuery: string
  title: string
  author: string
  match: TermMatch
  guard: TermGuard
}

const UNMATCHED_TERM_EDITS = 10

/** Decides whether a hit of a fuzzy index is close enough to what was typed. */
export function fuzzyTermGuard(terms: string[], match: TermMatch): TermGuard {
  const matched = Object.keys(match)
  const perTerm = terms.map((term) =>
    Math.min(...matched.map((candidate) => prefixAwareDistance(term, candidate))),
  )
  const edits = perTerm.reduce(
    (sum, distance) => sum + (Number.isFinite(distance) ? distance : UNMATCHED_TERM_EDITS),
    0,
  )
  const hasExactOrPrefix = perTerm.includes(0)
  const allowed = Math.max(2, terms.length + 1)
  const pass = edits <= allowed && (terms.length <= 1 || hasExactOrPrefix)
  return { perTerm, edits, hasExactOrPrefix, pass }
}

/** The share of the query terms, 0 to 1, that are close to a term matched in this field. */
function termFieldShare(terms: string[], match: TermMatch, field: string): number {
  if (terms.length === 0) return 0
  const inField = Object.keys(match).filter((candidate) => match[candidate]?.includes(field))
  const found = terms.filter((term) =>
    inField.some((candidate) => prefixAwareDistance(term, candidate) <= editTolerance(term)),
  )
  return found.length / terms.length
}

/** Ranks a book hit: the title counts more than the author, and every typing slip costs. */
export function bookSearchScore(hit: BookHit): number {
  const { queryTerms, foldedQuery, match } = hit
  const wholeQueryBonus = (text: string, equal: number, prefix: number, inside: number) => {
    const folded = foldAlnum(text)
    if (folded === foldedQuery) return equal
    if (folded.startsWith(foldedQuery)) return prefix
    return folded.includes(foldedQuery) ? inside : 0
  }
  return (
    hit.baseScore +
    wholeQueryBonus(hit.title, 1000, 300, 150) +
    100 * termFieldShare(queryTerms, match, 'title') +
    wholeQueryBonus(hit.author, 120, 80, 40) +
    30 * termFieldShare(queryTerms, match, 'author') -
    25 * hit.guard.edits
  )
}
