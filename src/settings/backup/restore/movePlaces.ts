import { sectionIdOf } from '../../../../engine/src/txt/payload'
import { moveProgress } from '../../../library/import/rereadText'
import type { MovePlace } from '../../../library/import/textPlaces'
import type { BackupState } from '../backupFormat'

/** Moves the backup's places in texts that are cut otherwise here. */
export function withMovedPlaces(
  state: BackupState,
  moversByEntry: ReadonlyMap<string, MovePlace>,
): BackupState {
  const moveEach = <Row extends { bookId: number }>(
    rows: Row[],
    moveRow: (row: Row, move: MovePlace) => Row,
  ) =>
    rows.map((row) => {
      const move = moversByEntry.get(state.bookIdMap[row.bookId] ?? '')
      return move ? moveRow(row, move) : row
    })
  return {
    ...state,
    epubProgress: moveEach(state.epubProgress, moveProgress),
    epubHighlights: moveEach(state.epubHighlights, (highlight, move) => {
      const moved = move(highlight.cfiRange)
      return moved ? { ...highlight, cfiRange: moved.cfi } : highlight
    }),
    epubBookmarks: moveEach(state.epubBookmarks, (bookmark, move) => {
      const moved = move(bookmark.cfi)
      if (!moved) return bookmark
      const { cfi, chapterTitle, section } = moved
      const chapterHref = sectionIdOf(section)
      return { ...bookmark, cfi, chapterTitle, chapterHref, chapterFraction: null }
    }),
    stagedWords: moveEach(state.stagedWords, (word, move) => {
      const moved = move(word.cfi)
      return moved ? { ...word, cfi: moved.cfi } : word
    }),
  }
}
