import { useCallback, useEffect, useRef, useState } from 'react'
import { getEpubProgress } from '../../db/database'
import { goBackTo } from '../../platform/navigation/browserHistory'
import { ROUTES } from '../../platform/navigation/routes'
import { useLoaded } from '../../ui/useLoaded'
import { fetchBookstoreCatalog } from '../catalog/catalogClient'
import {
  type CatalogShelfState,
  catalogBookShelfState,
  downloadToShelf,
} from '../catalog/catalogDownload'
import type { CatalogBook } from '../catalog/catalogFiles'
import type { BookstoreNotice } from './AddedNotice'

export interface CatalogBookData {
  book: CatalogBook
  shelf: CatalogShelfState
  /** The user has begun to read it. */
  hasProgress: boolean
}

type BookLoad = { phase: 'loading' | 'error' } | ({ phase: 'ready' } & CatalogBookData)
type Download =
  | { phase: 'idle' | 'error' }
  /** At 100 percent the book is being stored, and can't be cancelled any more. */
  | { phase: 'downloading'; percent: number; cancel: () => void }

/** A catalog book and what the shelf holds of it, as of the first render. */
export function useCatalogBook(id: string): BookLoad {
  const { value, failed } = useLoaded(
    useCallback(() => loadBook(id), [id]),
    'bookstore',
  )
  return value ?? { phase: failed ? 'error' : 'loading' }
}

/** A download goes on when its screen is left, but then leaves the user where they are. */
export function useBookDownload(book: CatalogBook) {
  const [download, setDownload] = useState<Download>({ phase: 'idle' })
  const isMounted = useRef(false)
  useEffect(() => {
    isMounted.current = true
    return () => {
      isMounted.current = false
    }
  }, [])

  async function start() {
    const startedAt = location.hash
    const controller = new AbortController()
    const { signal } = controller
    const cancel = () => {
      controller.abort()
      setDownload({ phase: 'idle' })
    }
    const onProgress = (percent: number) => {
      if (!signal.aborted) setDownload({ phase: 'downloading', percent, cancel })
    }
    onProgress(0)
    try {
      const bookId = await downloadToShelf(book, { onProgress, signal })
      // The URL changes before the screen unmounts, and is the same again on a later visit.
      if (!isMounted.current || location.hash !== startedAt) return
      const notice: BookstoreNotice = { bookId, title: book.title }
      goBackTo(ROUTES.bookstore, { notice })
    } catch (error) {
      if (signal.aborted) return
      console.warn('[bookstore] Download failed:', error)
      setDownload({ phase: 'error' })
    }
  }

  return { download, start }
}

async function loadBook(id: string): Promise<BookLoad> {
  const { catalog } = await fetchBookstoreCatalog({ preferCache: true })
  const book = catalog.books.find((candidate) => candidate.id === id)
  if (!book) return { phase: 'error' }
  const shelf = await catalogBookShelfState(book)
  const progress =
    shelf.status === 'on-shelf' ? await getEpubProgress(shelf.bookId).catch(() => null) : null
  return { phase: 'ready', book, shelf, hasProgress: (progress?.percentage ?? 0) > 0 }
}
