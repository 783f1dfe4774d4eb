/*
 * Renders the card above the ranked list: the number of hard words, today's label, the movement
 * line, the field for how many to show and the button that starts a review. The parent owns the
 * shown count, and this component keeps only the raw text of the field. A change in the field goes
 * up through `onShownCountChange` and comes back as `shownCount`, which also becomes the `limit`
 * in the route that the button opens.
 */
import { Fragment, useState } from 'react'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { Button } from '../../ui/controls/Button'
import { formatCount } from '../../utils/text/formatCount'
import { todayLabel } from '../../utils/time/dateText'
import type { summarizeBoardChanges } from './hardWordBoard'

type Movement = ReturnType<typeof summarizeBoardChanges>

interface BoardSummaryProps {
  rankedCount: number
  shownCount: number
  onShownCountChange: (count: number) => void
  /** Null while the comparison with yesterday is not known. */
  movement: Movement | null
  studiedYesterday: boolean
}

const FEWEST_SHOWN = 5

/** The head of the board: its size, how it moved, and the way into a review of its top cards. */
export function BoardSummary({
  rankedCount,
  shownCount,
  onShownCountChange,
  movement,
  studiedYesterday,
}: BoardSummaryProps) {
  // The digits stay as typed while the field has the focus: "1" on the way to "12" is no "5".
  const [typed, setTyped] = useState<string | null>(null)
  const isEmpty = rankedCount === 0
  return (
    <section className="card board-summary num">
      <header>
        <h2 className="t-lead">共 {formatCount(rankedCount)} 个顽固词</h2>
        <span className="t-small muted">{todayLabel()}</span>
      </header>
      <div className="board-controls">
        <p>{movement && (studiedYesterday ? <MovementText {...movement} /> : '排名未变化')}</p>
        <label>
          显示
          <input
            className="input"
            inputMode="numeric"
            disabled={isEmpty}
            value={typed ?? shownCount}
            onChange={({ target }) => {
              // Pasted text loses all but its digits. With 40 ranked words, "1" reports max(5,
              // min(1, 40)) = 5 while the field still reads "1", "12" reports 12 and "99" reports
              // 40. The lower bound is applied last, so it wins when fewer than 5 words are
              // ranked.
              const digits = target.value.replace(/\D/g, '')
              setTyped(digits)
              onShownCountChange(Math.max(FEWEST_SHOWN, Math.min(Number(digits), rankedCount)))
            }}
            onBlur={() => setTyped(null)}
          />
        </label>
      </div>
      <Button
        variant="primary"
        block
        disabled={isEmpty}
        onClick={() => navigateTo(`${ROUTES.customReview}?limit=${shownCount}`)}
      >
        开始复习{!isEmpty && `（前 ${formatCount(shownCount)} 张）`}
      </Button>
    </section>
  )
}

function MovementText({ status, up, down, added }: Movement) {
  if (status === 'unchanged') return '排名与昨日一致'
  // Counts of zero are dropped before the separators are placed: up 2, down 0, added 1 reads "较昨日
  // 2 升 · 1 新进".
  const chips = [
    { count: up, label: '升', className: 'board-rose' },
    { count: down, label: '降', className: 'board-emerald' },
    { count: added, label: '新进', className: 'board-primary' },
  ].filter(({ count }) => count > 0)
  return (
    <>
      较昨日
      {chips.map(({ count, label, className }, index) => (
        <Fragment key={label}>
          {index > 0 ? ' · ' : ' '}
          <span className={className}>
            {count} {label}
          </span>
        </Fragment>
      ))}
    </>
  )
}
