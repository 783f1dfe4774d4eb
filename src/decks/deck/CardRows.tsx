/*
 * Draws one card of a deck's list in two forms: a single button for viewing, and a row with
 * separate select and delete buttons for batch mode. Both share the helpers at the end for the
 * word, the due text and the colour. The rows keep no state; selection, clock and callbacks come
 * from the page.
 */
import type { CSSProperties } from 'react'
import { type Card, cardWordOf, formatDueTime, isDueSoon } from '../../db/database'
import { IconButton } from '../../ui/controls/Button'
import { Icon } from '../../ui/icons/Icon'
import { deckCardStateColor } from '../cardState'
import './cardRows.css'

interface RowProps {
  card: Card
  /** Its number among the cards of the same word. */
  sequence?: number
  /**
   * The current time comes from outside, so that rows drawn together agree on it and change when
   * it ticks.
   */
  now: number
}

/** A card in the deck's list; a tap shows it. */
export function CardListRow({
  card,
  sequence,
  now,
  isExpanded,
  onView,
}: RowProps & { isExpanded: boolean; onView: (card: Card) => void }) {
  // The tap does nothing for a card whose back is empty.
  return (
    <button
      type="button"
      className="row deck-row"
      style={toneOf(card)}
      aria-current={isExpanded}
      onClick={() => card.back && onView(card)}
    >
      <i className="dot" />
      <CardWord card={card} sequence={sequence} />
      <span className="pill">{dueTextOf(card, now)}</span>
    </button>
  )
}

/** A card in batch mode. */
export function DeckCardRow({
  card,
  sequence,
  now,
  selected,
  onToggle,
  onDelete,
}: RowProps & { selected: boolean; onToggle: () => void; onDelete: () => void }) {
  // A div, since buttons must not be nested and this row holds two of them.
  return (
    <div className="row deck-row deck-row-batch" style={toneOf(card)}>
      <button
        type="button"
        className="deck-row-select"
        aria-label={selected ? '取消选择' : '选择'}
        onClick={onToggle}
      >
        <span className="check-mark" data-checked={selected ? '' : undefined}>
          <Icon name="check" size={16} />
        </span>
      </button>
      <i className="deck-row-bar" />
      <span className="row-main">
        <CardWord card={card} sequence={sequence} />
        <span className="t-note muted num">{dueTextOf(card, now)}</span>
      </span>
      <IconButton icon="trash" size={20} label="删除卡片" onClick={onDelete} />
    </div>
  )
}

/**
 * The badge appears only when the card has been given a number.
 */
function CardWord({ card, sequence }: Omit<RowProps, 'now'>) {
  return (
    <span className="deck-row-word">
      <b className="one-line" lang="en">
        {cardWordOf(card)}
      </b>
      {sequence && <span className="badge num">{sequence}</span>}
    </span>
  )
}

function dueTextOf(card: Card, now: number): string {
  return (isDueSoon(card, now) ? '⚡ ' : '') + formatDueTime(card, now)
}

/**
 * The cast is needed because `CSSProperties` does not know custom properties such as `--tone`.
 */
function toneOf(card: Card): CSSProperties {
  return { '--tone': deckCardStateColor(card) } as CSSProperties
}
