/*
 * Shows a sheet with the cards due on a chosen day, above a strip of bars for switching days, and
 * opens a card's details on top. The strip sets the day, which makes useDayRows load its cards.
 * Until they arrive, the former day's rows stay in place, marked as stale and inert, so the list
 * doesn't flash empty with each switch.
 */
import { useCallback, useState } from 'react'
import { type Card, type ForecastDayCard, fetchForecastDayCards } from '../../db/database'
import { StateMessage } from '../../ui/controls/StateMessage'
import { VirtualList } from '../../ui/controls/VirtualList'
import { Sheet } from '../../ui/overlays/Sheet'
import { repeat } from '../../ui/skeletons/blocks'
import { useLoaded } from '../../ui/useLoaded'
import { formatCount } from '../../utils/text/formatCount'
import { CardDetailSheet } from '../card/CardDetailSheet'
import { ForecastBarSelector } from './ForecastBarSelector'
import { ForecastCardRow, ForecastRowSkeleton } from './ForecastCardRow'
import { DAY_PANEL_ROW_HEIGHT, DAY_PANEL_VIRTUALIZE_THRESHOLD } from './forecastBars'
import type { ForecastDay } from './studyStats'
import './forecast.css'

interface ForecastDayPanelProps {
  days: readonly ForecastDay[]
  initialDateKey: string
  /** Called when the panel has slid out. */
  onClose: () => void
}

/** The cards that fall due on one of the next days. */
export function ForecastDayPanel({ days, initialDateKey, onClose }: ForecastDayPanelProps) {
  // Closing takes two steps: close sets this to false, and onClose runs only when the sheet
  // reports that it has closed. The parent should keep the panel mounted until then.
  const [open, setOpen] = useState(true)
  // An unknown date key falls back to the first day, so days must not be empty.
  const [day, setDay] = useState(days.find(({ dateKey }) => dateKey === initialDateKey) ?? days[0]!)
  const [card, setCard] = useState<Card | null>(null)
  const loaded = useDayRows(day.dateKey)
  const close = () => setOpen(false)

  // The heading changes to the new day at once, while the rows and their count may still belong to
  // the old one. Comparing the two date keys detects that gap.
  const isStale = loaded !== undefined && loaded.dateKey !== day.dateKey
  // Counted from the loaded rows, which is why the summary leaves this number out while they are
  // stale.
  const redistributed = loaded?.rows.filter((row) => row.redistributed).length ?? 0
  return (
    <>
      <Sheet
        open={open}
        title="未来到期"
        className="forecast-panel"
        closeLabel="关闭"
        dragToClose
        onClose={close}
        onClosed={onClose}
      >
        <div className="forecast-summary" data-stale={isStale}>
          <h3 className="t-title">
            {day.dateLabel}
            {loaded && <span className="pill">{formatCount(loaded.rows.length)} 张</span>}
          </h3>
          <p>
            <span>预计复习 · 按当前学习进度</span>
            {!isStale && redistributed > 0 && (
              <span>
                <i className="dot" />
                其中 {formatCount(redistributed)} 张由逾期卡片分摊而来
              </span>
            )}
          </p>
        </div>
        <div className="forecast-rows" inert={isStale}>
          {loaded ? (
            <DayList key={loaded.dateKey} rows={loaded.rows} onOpen={setCard} />
          ) : (
            repeat(3, (row) => <ForecastRowSkeleton key={row} />)
          )}
        </div>
        <ForecastBarSelector days={days} selectedDateKey={day.dateKey} onSelect={setDay} />
      </Sheet>
      <CardDetailSheet card={card} hideEdit onClose={() => setCard(null)} />
    </>
  )
}

/**
 * The panel keys this list by the date of its rows, so another day's rows mount a new list instead
 * of inheriting the old one's state, such as its scroll position.
 */
function DayList({ rows, onOpen }: { rows: ForecastDayCard[]; onOpen: (card: Card) => void }) {
  if (rows.length === 0) return <StateMessage icon="clock" title="这一天没有待复习卡片" />
  const render = (row: ForecastDayCard) => (
    <ForecastCardRow key={row.card.id} row={row} onOpen={onOpen} />
  )
  // Only long lists are virtualized. That needs a fixed row height, and ForecastCardRow sets the
  // same constant on its button.
  return rows.length > DAY_PANEL_VIRTUALIZE_THRESHOLD ? (
    <VirtualList
      items={rows}
      itemHeight={DAY_PANEL_ROW_HEIGHT}
      keyExtractor={({ card }) => card.id}
      render={render}
    />
  ) : (
    <div className="scroll-view">{rows.map(render)}</div>
  )
}

/** The rows of the day that was loaded last, which stay until those of `dateKey` have arrived. */
function useDayRows(dateKey: string) {
  // The date key travels with the rows, since the caller has no other way to tell which day a kept
  // value belongs to. The callback changes only with the date, so ordinary renders pass on the
  // same function.
  const load = useCallback(
    async () => ({ dateKey, rows: await fetchForecastDayCards(dateKey) }),
    [dateKey],
  )
  return useLoaded(load, 'ForecastDayPanel', { keepValue: true }).value
}
