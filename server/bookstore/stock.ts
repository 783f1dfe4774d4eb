/** What the stand-in's bookstore offers. `buildStock.ts` works it out, `bookstoreRoutes.ts` serves it. */

import type { CatalogBook, FingerprintsMeta } from '../../src/library/catalog/catalogFiles'

/** What a book's file says of itself, and what its words come to. */
export interface BookFacts
  extends Pick<CatalogBook, 'title' | 'author' | 'wordCount' | 'difficulty'> {
  description: string
  subjects: string[]
  identifiers: string[]
  fingerprint: string
  /** Absent for a book without a cover. */
  coverType?: string
}

export interface StockedBook {
  /** Its catalog entry but for the URLs, which depend on the host that is asked. */
  entry: Omit<CatalogBook, 'coverUrl' | 'coverThumbUrl' | 'epubUrl'>
  fingerprint: string
  epubFile: string
  cover?: { file: string; type: string }
}

export interface Stock {
  meta: FingerprintsMeta
  books: StockedBook[]
}

export interface StockOptions {
  /** Keeps what was worked out about each book, so that only new ones are analysed. */
  cacheFolder: string
  /** Its EPUB files are offered beside Vantrel's own books. */
  booksFolder?: string
}
