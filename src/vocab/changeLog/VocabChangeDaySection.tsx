/*
 * Draws one day of the log as a timeline of batch cards. Which card is open and which have already
 * appeared is kept in BatchCards, shared by all days, so opening one card closes another. Each
 * entry watches for its own approach to the view and reveals its card then.
 */
import { type ReactNode, useState } from 'react'
import type { VocabChangeBatch } from '../../db/database'
import { useNearView } from '../../ui/useNearView'
import { formatCount } from '../../utils/text/formatCount'
import { formatClockTime } from '../../utils/time/dateText'
import { SignedFigure } from './BatchFigures'
import type { DaySection, DaySums } from './daySections'
import { VocabChangeBatchCard } from './VocabChangeBatchCard'

/** What the cards of all days share. */
export interface BatchCards {
  /**
   * Null when all cards are closed.
   */
  expandedId: number | null
  onExpand: (id: number | null) => void
  /** Cards add themselves once they have faded in, and don't do so again. */
  revealedIds: Set<number>
}

interface VocabChangeDaySectionProps {
  section: DaySection
  cards: BatchCards
  /** Stands above the batches. */
  header?: ReactNode
}

const REVEAL_MARGIN_PX = 60

export function VocabChangeDaySection({ section, cards, header }: VocabChangeDaySectionProps) {
  // The data-day attribute is more than a label: the log page searches for it to find the day
  // being read.
  return (
    <section className="vlog-day" data-day={section.dateKey} aria-label={section.label}>
      {header && <header>{header}</header>}
      <ol className="vlog-line">
        {section.items.map((batch) => (
          <TimelineEntry key={batch.id} batch={batch} cards={cards} />
        ))}
      </ol>
    </section>
  )
}

/**
 * Sums may be missing while they are being read; the label then stands alone.
 */
export function DayPill({ label, sums }: { label: string; sums?: DaySums }) {
  return (
    <p className="vlog-pill t-sub num">
      <b>{label}</b>
      {sums && (
        <>
          <SignedFigure value={sums.change} />
          <span className="muted">累计 {formatCount(sums.total)}</span>
        </>
      )}
    </p>
  )
}

function TimelineEntry({ batch, cards }: { batch: VocabChangeBatch; cards: BatchCards }) {
  const { expandedId, onExpand, revealedIds } = cards
  // Starts from the shared set, so a card that is mounted again, as after a change of view, is
  // visible at once.
  const [revealed, setRevealed] = useState(revealedIds.has(batch.id))
  // Both steps are needed: changing the set does not render anything, and the state alone would be
  // lost on unmounting.
  const reveal = () => {
    revealedIds.add(batch.id)
    setRevealed(true)
  }
  // Once revealed, the entry passes no callback, so there is nothing more to trigger.
  const ref = useNearView<HTMLLIElement>(REVEAL_MARGIN_PX, revealed ? undefined : reveal)
  const expanded = expandedId === batch.id
  return (
    <li ref={ref}>
      <time className="t-small muted num">{formatClockTime(batch.timestamp)}</time>
      <VocabChangeBatchCard
        batch={batch}
        expanded={expanded}
        revealed={revealed}
        onToggle={() => onExpand(expanded ? null : batch.id)}
      />
    </li>
  )
}
