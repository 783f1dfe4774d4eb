import { useMemo } from 'react'
import { useLoaded } from '../../ui/useLoaded'
import { textOrEmpty } from '../../utils/json'
import { serverRequest } from '../../utils/network/serverRequest'
import type { CatalogBook } from './catalogFiles'

/** A hand-made collection of catalog books, each with a line on why to read it. */
interface Curation {
  id: string
  title: string
  books: { id: string; reason: string }[]
}

export interface CurationWithBooks {
  curation: Curation
  books: CatalogBook[]
}

/** Ships with the app, not with the catalog. */
const CURATIONS_URL = '/curations/curations.json'
const NO_CURATIONS: Curation[] = []

/** The collections that have books in this catalog; undefined while they load, none on a failure. */
export function useCollections(books: readonly CatalogBook[]) {
  const { value, failed, retry } = useLoaded(readCurations, 'bookstore')
  const curations = value ?? (failed ? NO_CURATIONS : undefined)
  const collections = useMemo(
    () => curations && joinCurationsWithBooks(curations, books),
    [curations, books],
  )
  return { collections, failed, reload: retry }
}

async function readCurations(): Promise<Curation[]> {
  return parseCurations(await serverRequest(CURATIONS_URL, { cache: 'no-store' }))
}

/** Skips whatever is malformed, entry by entry. */
export function parseCurations(file: unknown): Curation[] {
  return listOf(Object(file).curations).flatMap((curation) => {
    const { id, title, books: entries } = Object(curation)
    const books = listOf(entries)
      .map((entry) => ({
        id: textOrEmpty(Object(entry).id),
        reason: textOrEmpty(Object(entry).reason),
      }))
      .filter((book) => book.id)
    const isUsable = typeof id === 'string' && typeof title === 'string' && books.length > 0
    return isUsable ? [{ id, title, books }] : []
  })
}

export function joinCurationsWithBooks(
  curations: Curation[],
  catalogBooks: readonly CatalogBook[],
): CurationWithBooks[] {
  const byId = new Map(catalogBooks.map((book) => [book.id, book]))
  return curations
    .map((curation) => ({
      curation,
      books: curation.books.flatMap(({ id }) => byId.get(id) ?? []),
    }))
    .filter(({ books }) => books.length > 0)
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}
