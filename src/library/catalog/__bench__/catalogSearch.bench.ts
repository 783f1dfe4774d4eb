/*
 * Times a catalog search as a user types, against folding and filtering the whole list at each
 * keystroke. Setup builds one list of books, which both sides then share.
 */
import type { Bench } from '../../../../scripts/bench/bench'
import { catalogBook } from '../../../../tests/fixtures/catalog'
import { foldAlnum } from '../../../utils/text/foldText'
import { loadCocaFrequency } from '../../../vocab/cocaFrequency'
import type { CatalogBook } from '../catalogFiles'
import { searchCatalog } from '../catalogSearch'

const TYPED = 'secret garden'
/**
 * Each prefix in turn, 's', 'se' and so on, 13 queries in all.
 */
const KEYSTROKES = [...TYPED].map((_, at) => TYPED.slice(0, at + 1))

let books: CatalogBook[] = []

export const typing: Bench = {
  name: `catalog search: ${KEYSTROKES.length} keystrokes over 2,000 books, against a plain filter`,
  async setup() {
    const words = Object.keys(await loadCocaFrequency()).slice(0, 6000)
    // Computed from the seed, not random, so runs get the same titles. With 6,000 words, seed 0
    // picks words 0, 2003 and 4006.
    const phrase = (seed: number, length: number) =>
      Array.from({ length }, (_, at) => words[(seed * 7919 + at * 2003) % words.length]).join(' ')
    books = Array.from({ length: 2000 }, (_, at) =>
      catalogBook(`${at}`, { title: `The ${phrase(at, 3)}`, author: phrase(at + 2000, 2) }),
    )
    // Searches this very array once in setup, apart from the measured keystrokes.
    searchCatalog(books, 'index')
  },
  ours: () => KEYSTROKES.map((query) => searchCatalog(books, query)),
  bare: () =>
    KEYSTROKES.map((query) =>
      books.filter(({ title, author }) => foldAlnum(`${title} ${author}`).includes(query)),
    ),
}
