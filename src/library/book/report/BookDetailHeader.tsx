/*
 * Draws the top of a book's detail page in two forms: the full header, and a slim bar with a small
 * cover, title and progress ring. Both take their data as props and hold no state. They share the
 * fallback title and turn the same raw progress value into a rounded figure for text through
 * percentOf.
 */
import type { Book, EpubProgress } from '../../../db/database'
import { Cover } from '../../../ui/Cover'
import { ProgressBar, ProgressRing, percentOf } from '../../../ui/controls/Progress'
import type { BookDifficulty } from '../../../vocab/book/bookDifficulty'
import { DifficultyScale } from '../../../vocab/book/DifficultyScale'
import { ExpandableTitle } from './ExpandableTitle'
import './bookDetailHeader.css'

interface BookDetailHeaderProps {
  book: Book
  /**
   * Undefined leaves out the whole progress block, whereas a stored progress of 0 still shows it,
   * because the object is tested and not its number.
   */
  progress: EpubProgress | undefined
  /**
   * Undefined leaves out the scale, without a placeholder.
   */
  difficulty: BookDifficulty | undefined
}

/**
 * Chosen with `||`, so an empty title gets it too. The covers still receive the title as it is.
 */
const UNTITLED = '未知书名'

export function BookDetailHeader({ book, progress, difficulty }: BookDetailHeaderProps) {
  return (
    <section className="book-head">
      <Cover title={book.title} src={book.coverUrl} alt={book.title} className="book-head-cover" />
      <div className="row-main">
        <ExpandableTitle text={book.title || UNTITLED} />
        <p className="book-head-author t-sub muted" lang="en">
          {book.author}
        </p>
        {difficulty && (
          <div className="book-head-difficulty">
            <DifficultyScale
              level={difficulty.level}
              requiredVocab={difficulty.requiredVocab}
              totalTokens={difficulty.totalTokens}
              size="compact"
            />
          </div>
        )}
        {progress && (
          <div className="book-head-progress t-small muted">
            <p className="book-line">
              阅读进度<b>{percentOf(progress.percentage)}%</b>
            </p>
            <ProgressBar value={progress.percentage} />
            {progress.chapterTitle && (
              <p className="one-line" lang="en">
                {progress.chapterTitle}
              </p>
            )}
          </div>
        )}
      </div>
    </section>
  )
}

/** Fades in over the top of the page as the header scrolls away. */
export function CollapsedDetailBar({ book, percentage }: { book: Book; percentage: number }) {
  // The percentage is required here, so a caller without progress has to settle on a number first.
  // The title is hidden from assistive technology, while the ring carries its reading as a label.
  return (
    <div className="book-collapsed">
      <div className="column">
        <Cover title={book.title} src={book.coverThumbnail || book.coverUrl} small />
        <b className="row-main one-line" lang="en" aria-hidden="true">
          {book.title || UNTITLED}
        </b>
        <ProgressRing
          value={percentage}
          size={28}
          stroke={3}
          radius={11}
          label={`阅读进度 ${percentOf(percentage)}%`}
        />
      </div>
    </div>
  )
}
