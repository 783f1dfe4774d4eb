import { useEffect } from 'react'
import { db, getStagedWordsWithCounts } from '../../db/database'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import type { ReaderSettingValues } from '../appearance/readerSettings'
import type { ReaderCommands } from '../host/bridge'

/**
 * Marks the book's staged words in the page, anew in every chapter. `frame` is null until it is
 * ready.
 */
export function useWordMarks(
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
  return db.stagedWords
    .where({ bookId })
    .filter((word) => word.highlightInReader !== false)
    .count()
}
