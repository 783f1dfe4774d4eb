/*
 * Shows the book read last with its time, chapter and progress, and opens it on a tap. Without
 * such a book a disabled placeholder takes its place. A tap also starts a ripple at the touched
 * point, which is removed again when its animation ends.
 */
import { type MouseEvent, useId, useState } from 'react'
import { Cover } from '../../ui/Cover'
import { ProgressBar, percentOf } from '../../ui/controls/Progress'
import { Icon } from '../../ui/icons/Icon'
import { relativeTimeText } from '../../utils/time/relativeTime'
import type { RecentBook } from './shelfOrder'
import './continueReadingCard.css'

interface ContinueReadingCardProps {
  recent: RecentBook | undefined
  /** A book is being opened, so taps are ignored. */
  isActivating: boolean
  onOpen: (bookId: number) => void
}

export function ContinueReadingCard({ recent, isActivating, onOpen }: ContinueReadingCardProps) {
  // Where the ripple starts, in pixels from the card's top left corner; undefined when none is
  // running.
  const [ripple, setRipple] = useState<{ left: number; top: number }>()
  // The label of the button replaces its content for screen readers, so the note and the progress
  // are tied back to it as its description. The ids are made before the early return because hooks
  // must run in the same order on every render.
  const [noteId, progressId] = [useId(), useId()]
  if (!recent) return <Placeholder />
  const { book, progress } = recent

  function open({ currentTarget, clientX, clientY }: MouseEvent) {
    if (isActivating) return
    // Mouse coordinates count from the viewport and the ripple's position from the card: a tap at
    // x = 116 on a card whose left edge is at 16 gives left = 100.
    const { left, top } = currentTarget.getBoundingClientRect()
    setRipple({ left: clientX - left, top: clientY - top })
    onOpen(book.id)
  }

  return (
    <button
      type="button"
      className="card continue-card"
      aria-label={`继续阅读《${book.title}》`}
      aria-describedby={`${noteId} ${progressId}`}
      onClick={open}
    >
      <Cover title={book.title} src={book.cover} small className="continue-cover" />
      <span className="continue-text">
        <span className="continue-top">
          <b className="continue-title one-line" lang="en">
            {book.title}
          </b>
          <span className="continue-go">
            继续阅读
            <Icon name="arrow-right" size={16} />
          </span>
        </span>
        <span id={noteId} className="continue-note one-line">
          {relativeTimeText(progress.updatedAt)}
          {progress.chapterTitle && (
            <>
              {' · 上次读到：'}
              <span lang="en">{progress.chapterTitle}</span>
            </>
          )}
        </span>
        <span id={progressId} className="continue-progress num">
          <ProgressBar value={progress.percentage} />
          {percentOf(progress.percentage)}%
        </span>
      </span>
      {ripple && (
        <i className="continue-ripple" style={ripple} onAnimationEnd={() => setRipple(undefined)} />
      )}
    </button>
  )
}

/**
 * Shares the classes of the real card, so the two are styled alike.
 */
function Placeholder() {
  return (
    <button
      type="button"
      className="card continue-card"
      aria-label="最近阅读，还没有阅读记录"
      disabled
    >
      <span className="continue-cover continue-outline">
        <Icon name="book" size={20} />
      </span>
      <span className="continue-text">
        <b className="t-lead">最近阅读</b>
        <span className="continue-note">还没有阅读记录</span>
      </span>
    </button>
  )
}
