/*
 * Rewrites the reading places in a backup's state for books whose text is divided differently on
 * this device. Each row finds its book's mover through the id map of the backup, so the rows must
 * still carry the backup's own book ids. The result is a new state, and rows of books without a
 * mover pass through as they are.
 */
import { sectionIdOf } from '../../../../engine/src/txt/payload'
import { moveProgress } from '../../../library/import/rereadText'
import type { MovePlace } from '../../../library/import/textPlaces'
import type { BackupState } from '../backupFormat'

/** Moves the backup's places in texts that are cut otherwise here. */
export function withMovedPlaces(
  state: BackupState,
  moversByEntry: ReadonlyMap<string, MovePlace>,
): BackupState {
  const moverOf = ({ bookId }: { bookId: number }) =>
    moversByEntry.get(state.bookIdMap[bookId] ?? '')
  const moveEach = <Row extends { bookId: number }>(
    rows: Row[],
    moveRow: (row: Row, move: MovePlace) => Row,
  ) =>
    rows.map((row) => {
      const move = moverOf(row)
      return move ? moveRow(row, move) : row
    })
  return {
    ...state,
    // It counts the words of chapters that the text has no more.
    bookAnalysis: state.bookAnalysis.filter((analysis) => !moverOf(analysis)),
    epubProgress: moveEach(state.epubProgress, moveProgress),
    epubHighlights: moveEach(state.epubHighlights, (highlight, move) => {
      const moved = move(highlight.cfiRange)
      // A place that the mover cannot find keeps its old value, so no highlight is lost.
      return moved ? { ...highlight, cfiRange: moved.cfi } : highlight
    }),
    epubBookmarks: moveEach(state.epubBookmarks, (bookmark, move) => {
      const moved = move(bookmark.cfi)
      if (!moved) return bookmark
      const { cfi, chapterTitle, section } = moved
      const chapterHref = sectionIdOf(section)
      // Title and section come from the new place, and the fraction is cleared because it was
      // measured in the former chapter.
      return { ...bookmark, cfi, chapterTitle, chapterHref, chapterFraction: null }
    }),
    stagedWords: moveEach(state.stagedWords, (word, move) => {
      const moved = move(word.cfi)
      return moved ? { ...word, cfi: moved.cfi } : word
    }),
  }
}
