/*
 * Renders one word of the board as a button that switches between its review figures and its first
 * definition. Whether it is open is decided by the parent through `expanded`, and a tap only calls
 * `onToggle`. A card with an empty back has nothing to open, so its button is disabled and a badge
 * says so.
 */
import { parseCardBack } from '../../db/database'
import type { DifficultCardStat } from '../../reviews/difficultCards'
import { PosBadge } from '../../ui/PosBadge'
import { formatRelativeTime } from '../../utils/time/relativeTime'
import type { HardWordRankChange } from './hardWordBoard'

interface HardWordRowProps {
  stat: DifficultCardStat
  place: number
  change: HardWordRankChange | undefined
  /** Some row has a mark, so every row keeps room for one. */
  reserve: boolean
  /** Shows the first definition in place of the figures. */
  expanded: boolean
  onToggle: () => void
}

/**
 * `againRate` is a fraction and is rounded to whole percent: 0.375 shows as 38%.
 */
export function HardWordRow({
  stat,
  place,
  change,
  reserve,
  expanded,
  onToggle,
}: HardWordRowProps) {
  const { front, back, again, total, againRate, lastReviewAt } = stat
  return (
    <button
      type="button"
      className="row board-row num"
      aria-expanded={expanded}
      disabled={!back}
      onClick={onToggle}
    >
      <span className="board-place">{place}</span>
      {reserve && <HardWordChangeMark change={change} />}
      <b className="one-line" lang="en">
        {front}
      </b>
      {!back && <span className="badge">无释义</span>}
      {expanded ? (
        <FirstDefinition back={back} />
      ) : (
        <span className="board-figures">
          <span className="board-rose">
            {again}/{total}
          </span>
          <span>({Math.round(againRate * 100)}%)</span>
          <span className="board-time">{formatRelativeTime(lastReviewAt)}</span>
        </span>
      )}
    </button>
  )
}

function FirstDefinition({ back }: { back: string }) {
  // A back without definitions falls through to the empty object, so the text takes its default
  // and no badge for `pos` is drawn.
  const { pos, text = '无释义' } = parseCardBack(back).definitions?.[0] ?? {}
  return (
    <span className="board-definition">
      {pos && <PosBadge pos={pos} />}
      {text}
    </span>
  )
}

function HardWordChangeMark({ change }: { change: HardWordRankChange | undefined }) {
  const mark = (color: string, label: string, text: string) => (
    <span className={`board-mark board-${color}`} role="img" aria-label={label}>
      {text}
    </span>
  )
  // A flat card and a card without a change both reach the default, an empty mark that holds the
  // column so that the words stay aligned with the marked rows. The number is the count of places
  // moved: from place 5 to 3 gives "↑2".
  switch (change?.dir) {
    case 'new':
      return mark('primary', '新进榜', 'NEW')
    case 'up':
      return mark('rose', `上升 ${change.amount} 名`, `↑${change.amount}`)
    case 'down':
      return mark('emerald', `下降 ${change.amount} 名`, `↓${change.amount}`)
    default:
      return <span className="board-mark" />
  }
}
