import { useEffect } from 'react'
import {
  db,
  type EpubBookmark,
  getStagedWordsWithCounts,
  isMarkedInReader,
} from '../../db/database'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import type { ReaderSettingValues, ReadingMode } from '../appearance/readerSettings'
import type { ReaderCommands } from '../host/bridge'
import type { OpenBook } from '../host/openBook'
import type { ReaderBridgeCallbacks } from '../host/pageEvents'
import type { Reader } from '../host/useReader'
import { bookHighlights } from './highlights'
import { useTierColors } from './useTierColors'

interface PageMarksOptions {
  book: OpenBook
  reader: Reader
  frame: HTMLIFrameElement | null
  settings: ReaderSettingValues
  /** The layout that the page really shows. */
  layout: ReadingMode
  /** The bookmarks that are marked on their pages. */
  ribbons: EpubBookmark[]
}

/** Gives the page all that it draws on the text, and again to every new frame. */
export function usePageMarks(options: PageMarksOptions): ReaderBridgeCallbacks {
  const { book, reader, frame, settings, layout, ribbons } = options
  const { bridge, progress } = reader
  const bookId = book.meta.id
  const isReady = reader.state === 'ready'
  const readyFrame = isReady ? frame : null

  // Several sections can share one entry of the contents.
  const chapter = `${progress.sectionIndex}::${progress.chapterHref}`
  useWordMarks(bookId, bridge, readyFrame, chapter, settings)

  const { tapLookupEnabled } = settings
  useEffect(() => {
    if (readyFrame) bridge.setTapLookup(tapLookupEnabled)
  }, [bridge, readyFrame, tapLookupEnabled])

  useEffect(() => {
    if (!readyFrame) return
    bookHighlights(bookId, bridge)
      .load()
      .catch((error) => console.error('[Reader] loadHighlights failed:', error))
  }, [bookId, bridge, readyFrame])

  // biome-ignore lint/correctness/useExhaustiveDependencies: each layout draws its ribbons differently
  useEffect(() => {
    if (readyFrame) bridge.loadBookmarks(ribbons.map(({ cfi }) => ({ cfi })))
  }, [bridge, readyFrame, ribbons, layout])

  // Articles and the card and classic modes show no glosses, whatever the setting says.
  const { readingMode } = settings
  const allowsGlosses =
    book.kind === 'book' && (readingMode === 'scrolled' || readingMode === 'paginated')
  return useTierColors(bridge, frame, settings, { isReady, allowsGlosses })
}

/**
 * Marks the book's staged words in the page, anew in every chapter. `frame` is null until it is
 * ready.
 */
function useWordMarks(
  bookId: number,
  commands: ReaderCommands,
  frame: HTMLIFrameElement | null,
  chapter: string,
  { wordMarking, theme }: ReaderSettingValues,
): void {
  const count = useLiveStoreQuery(() => countMarkedWords(bookId), [bookId], 0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the page marks only the chapters it has loaded
  useEffect(() => {
    if (!frame) return
    if (!wordMarking || !count) return commands.clearWordMarks()
    let isCurrent = true
    getStagedWordsWithCounts(bookId).then(
      (words) => isCurrent && commands.markWords(words, theme),
      (error) => console.error('[WordMark] re-mark failed:', error),
    )
    return () => {
      isCurrent = false
    }
  }, [bookId, commands, frame, chapter, wordMarking, theme, count])
}

function countMarkedWords(bookId: number): Promise<number> {
  return db.stagedWords.where({ bookId }).filter(isMarkedInReader).count()
}
