/*
 * Checks how many edits a misspelt query costs against the matched terms, and what score a book
 * then gets. Both tables run real queries through the folding helpers first.
 */
import { expect, test } from 'vitest'
import { foldAlnum, queryTerms } from '../foldText'
import { bookSearchScore, fuzzyTermGuard, type TermMatch } from '../searchScore'

// "wlaedn" becomes "walden" by two swaps of neighbours, and "pnod" adds a third, which no longer
// passes. "cafe" costs nothing against "cafes", which merely goes on after it.
test.each<[string, string[], number, boolean]>([
  ['The Café', ['cafes'], 0, true],
  ['wlaedn', ['walden'], 2, true],
  ['walden', [], 10, false],
  ['mboy dick', ['moby', 'dick'], 1, true],
  ['wlaedn pnod', ['walden', 'pond'], 3, false],
])('"%s" against %j costs %i edits', (query, matched, edits, pass) => {
  const match = Object.fromEntries(matched.map((term) => [term, ['title']]))
  expect(fuzzyTermGuard(queryTerms(query), match)).toMatchObject({ edits, pass })
})

test.each<[string, TermMatch, number]>([
  ['Moby-Dick!', { moby: ['title'], dick: ['title'] }, 1101],
  ['moby', { moby: ['title'] }, 401],
  ['melville', { melville: ['author'] }, 71],
  ['mboy herman', { moby: ['title'], herman: ['author'] }, 41],
])('the query "%s" scores a book', (query, match, score) => {
  const terms = queryTerms(query)
  const book = { title: 'Moby Dick', author: 'Herman Melville', baseScore: 1, match }
  const guard = fuzzyTermGuard(terms, match)
  expect(
    bookSearchScore({ ...book, guard, queryTerms: terms, foldedQuery: foldAlnum(query) }),
  ).toBe(score)
})
