/*
 * Renders the slim row that stands in for the deck's cover: one button with the picture, the
 * deck's title and parent path, and the due and new counts. It keeps no state of its own. The
 * caller passes the figures, holds the ref to the root element and decides through `inert` whether
 * the row can be used.
 */
import { type Ref, useId } from 'react'
import { formatCount } from '../../utils/text/formatCount'
import { type DeckTotals, splitDeckName } from './homeDeck'
import './deckCover.css'

interface CollapsedTaskBarProps {
  ref: Ref<HTMLDivElement>
  /**
   * True while the cover is expanded, so that the hidden row takes neither taps nor focus.
   */
  inert: boolean
  deckName: string
  totals: DeckTotals
  coverUrl: string | undefined
  onExpand: () => void
}

/** What is left of the cover when it is collapsed. */
export function CollapsedTaskBar({
  ref,
  inert,
  deckName,
  totals,
  coverUrl,
  onExpand,
}: CollapsedTaskBarProps) {
  const { title, parentPath } = splitDeckName(deckName)
  const countsId = useId()
  return (
    <div ref={ref} className="home-task" inert={inert}>
      <button
        type="button"
        aria-label={`展开封面（${title}）`}
        aria-describedby={countsId}
        aria-expanded={false}
        onClick={onExpand}
      >
        <span className="cover deck-cover-art">{coverUrl && <img src={coverUrl} alt="" />}</span>
        <span className="row-main">
          <span className="one-line t-lead" lang="en">
            {title}
          </span>
          {parentPath && <span className="row-sub">{parentPath}</span>}
        </span>
        <span id={countsId} className="t-sub sec num">
          <b>{formatCount(totals.due)}</b> 待复习 · <b>{formatCount(totals.newCount)}</b> 新卡
        </span>
      </button>
    </div>
  )
}
