/*
 * Renders one card in the list of a forecast day as a button that opens it, along with a
 * placeholder shown while the list loads. Both take their height from the same constant, so rows
 * don't shift when the cards replace the placeholders.
 */
import { type Card, cardWordOf, type ForecastDayCard, SEC_PER_DAY } from '../../db/database'
import { SkeletonBlock } from '../../ui/skeletons/blocks'
import { CARD_TYPE_LABELS, cardStateColor } from '../cardState'
import { DAY_PANEL_ROW_HEIGHT } from './forecastBars'

interface ForecastCardRowProps {
  row: ForecastDayCard
  onOpen: (card: Card) => void
}

export function ForecastCardRow({ row, onOpen }: ForecastCardRowProps) {
  const { card, deckName, redistributed } = row
  // An empty word also gets the fallback, which ?? would let through.
  const word = cardWordOf(card) || '（无标题）'
  const type = CARD_TYPE_LABELS[card.type] ?? '复习'
  // Rounded to whole days but never below 1: a quarter of a day rounds to 0 and shows as 1, while
  // 2.6 days show as 3.
  const interval = `间隔 ${Math.max(1, Math.round(card.interval / SEC_PER_DAY))} 天`
  return (
    <button
      type="button"
      className="forecast-row"
      style={{ height: DAY_PANEL_ROW_HEIGHT }}
      aria-label={`${word}，牌组 ${deckName}，${type}，${interval}${redistributed ? '，逾期分摊' : ''}，点击查看`}
      onClick={() => onOpen(card)}
    >
      <span className="forecast-row-line">
        <i className="dot" style={{ color: `var(${cardStateColor(card)})` }} />
        <b className="row-main one-line t-lead" lang="en">
          {word}
        </b>
        {redistributed && <span className="badge badge-warn">逾期</span>}
        <span className="t-small muted num">{interval}</span>
      </span>
      <span className="row-sub">
        {deckName} · {type}
      </span>
    </button>
  )
}

export function ForecastRowSkeleton() {
  return (
    <div
      className="forecast-row"
      style={{ height: DAY_PANEL_ROW_HEIGHT, gap: 10 }}
      aria-hidden="true"
    >
      <SkeletonBlock w="44%" h={16} />
      <SkeletonBlock w="28%" h={11} />
    </div>
  )
}
