/*
 * Puts the calendar above either the log of one day or the list of all days, and holds the state
 * they share. The page opens on today; clearing the selected day switches to the list. In the
 * list, scrolling determines the active day, which the calendar marks. Day totals are read once
 * here and handed down as sums to both.
 */
import { type UIEvent, useMemo, useState } from 'react'
import { getDayTotals, type VocabChangeSource } from '../../db/database'
import { goBackTo } from '../../platform/navigation/browserHistory'
import { useHardwareBack } from '../../platform/navigation/hardwareBack'
import { ROUTES } from '../../platform/navigation/routes'
import { VocabChangeLogSkeleton } from '../../ui/skeletons/vocabulary'
import { dateKey } from '../../utils/time/days'
import { VocabPage } from '../VocabPage'
import { ChangeLogDayView, ChangeLogListView } from './ChangeLogViews'
import { sumsByDay } from './daySections'
import { useChangeLogList } from './useChangeLogList'
import { useLogRead } from './useLogRead'
import { VocabChangeCalendar } from './VocabChangeCalendar'
import type { BatchCards } from './VocabChangeDaySection'
import './changeLog.css'

/** The day being read is the first that reaches below this line of the scrolling area. */
const ACTIVE_DAY_LINE_PX = 60

export function VocabChangeLogPage() {
  const [filter, setFilter] = useState<VocabChangeSource>()
  const [selectedDay, setSelectedDay] = useState<string | null>(() => dateKey(Date.now()))
  const [activeDayKey, setActiveDayKey] = useState<string | null>(null)
  // One id for the whole page, so at most one card is open.
  const [expandedId, setExpandedId] = useState<number | null>(null)
  // The set is made once and then changed in place by the cards; it lasts as long as the page.
  const [revealedIds] = useState(() => new Set<number>())
  const list = useChangeLogList(filter)
  const totals = useLogRead(getDayTotals)
  // An empty record stands in until the totals arrive or if they fail, so the views can draw
  // without them.
  const sums = useMemo(() => sumsByDay(totals.value ?? {}), [totals.value])
  const cards: BatchCards = { expandedId, onExpand: setExpandedId, revealedIds }

  // The active day is cleared as well, or the calendar would mark a day from an earlier scroll
  // position until the next scroll.
  const selectDay = (day: string | null) => {
    setSelectedDay(day)
    setActiveDayKey(null)
  }
  // Goes back one layer at a time: an open card closes first, then the selected day is cleared.
  // The result tells whether there was such a layer. It is still right after the setters, because
  // both values are those of this render.
  useHardwareBack(ROUTES.vocabularyProfile, () => {
    if (expandedId !== null) setExpandedId(null)
    else selectDay(null)
    return expandedId !== null || selectedDay !== null
  })

  // A failed read also counts as ready, so the skeleton gives way to a page with a retry button
  // instead of staying.
  return (
    <VocabPage
      title="词汇足迹"
      onBack={() => goBackTo(ROUTES.vocabularyProfile)}
      ready={
        (list.batches !== undefined || list.status === 'failed') &&
        (totals.value !== undefined || totals.failed)
      }
      skeleton={<VocabChangeLogSkeleton />}
      className="vlog"
      onScroll={(event) => selectedDay === null && setActiveDayKey(findActiveDay(event))}
    >
      <VocabChangeCalendar
        selectedDay={selectedDay}
        activeDayKey={activeDayKey}
        sums={sums}
        onSelectDay={selectDay}
        filter={filter}
        onFilterChange={setFilter}
      />
      {selectedDay === null ? (
        <ChangeLogListView list={list} sums={sums} filter={filter} cards={cards} />
      ) : (
        <ChangeLogDayView
          day={selectedDay}
          sums={sums}
          filter={filter}
          cards={cards}
          onClose={() => selectDay(null)}
        />
      )}
    </VocabPage>
  )
}

function findActiveDay({ currentTarget: scroller }: UIEvent<HTMLElement>): string | null {
  // Both this line and the sections' edges are measured from the viewport. With the scroller's top
  // at 100 the line is at 160: a day ending at 120 is passed over and the next, ending at 480, is
  // active.
  const line = scroller.getBoundingClientRect().top + ACTIVE_DAY_LINE_PX
  const sections = [...scroller.querySelectorAll<HTMLElement>('[data-day]')]
  // Relies on the sections standing in the document in the order they are read. Null when none
  // reaches the line.
  return sections.find((day) => day.getBoundingClientRect().bottom >= line)?.dataset.day ?? null
}
