import type { ShelfBook } from '../../db/database'
import { collapseLower } from '../../utils/text/foldText'
import {
  bandOfCoverage,
  COVERAGE_BAND_ORDER,
  type CoverageBandId,
} from '../../vocab/coverage/coverageBands'
import type { SharedBook } from './sharedBookTypes'

export interface SharedBookEntry {
  book: SharedBook
  /** In percent; null, like `band`, when the fingerprint is of no use here. */
  coverage: number | null
  band: CoverageBandId | null
  /** The book on the user's shelf with the same title and author. */
  localBookId: number | null
}

export interface SharedBookGroup {
  band: CoverageBandId | null
  label: string
  hint: string
  books: SharedBookEntry[]
}

export const SHARED_BAND_HINTS: Record<CoverageBandId, string> = {
  'n+1': '适合',
  'n+2': '稍难',
  n: '过于简单',
  'n+3': '更难',
  'n+4': '很吃力',
}

/** The books that match the query, best-fitting band first and in list order within each. */
export function groupSharedBooksByBand(
  books: SharedBook[],
  coverageById: ReadonlyMap<string, number>,
  shelf: ShelfBook[],
  query: string,
): SharedBookGroup[] {
  const wanted = query.trim().toLowerCase()
  const shelfIds = new Map(
    shelf.filter(({ deletedAt }) => !deletedAt).map((book) => [shelfMatchKey(book), book.id]),
  )
  const entries = books
    .filter(({ title, author }) =>
      [title, author].some((text) => text?.toLowerCase().includes(wanted)),
    )
    .map((book): SharedBookEntry => {
      const coverage = coverageById.get(book.id) ?? null
      const band = bandOfCoverage(coverage)?.id ?? null
      return { book, coverage, band, localBookId: shelfIds.get(shelfMatchKey(book)) ?? null }
    })
  return [...COVERAGE_BAND_ORDER, null]
    .map((band) => ({
      band,
      label: band ?? '未分档',
      hint: band ? SHARED_BAND_HINTS[band] : '暂时算不出难度',
      books: entries.filter((entry) => entry.band === band),
    }))
    .filter((group) => group.books.length > 0)
}

function shelfMatchKey({ title, author }: { title?: string; author?: string }): string {
  return `${collapseLower(title ?? '')}|${collapseLower(author ?? '')}`
}
