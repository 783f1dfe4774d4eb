/*
 * Offers a staged-word filter's card status, date and book in a modal menu. The panel holds no
 * draft of the filter: each choice is merged into the filter prop and handed whole to onApply, and
 * the new value comes back through props. Its own state is just which entry is open. Picking a
 * card status or a book also closes the panel, while the calendar only applies its choice, so a
 * day and a range can be tried one after another.
 */
import { useRef, useState } from 'react'
import type { StagedWordFilter } from '../../db/database'
import { useCloseOnBack } from '../../platform/navigation/overlayEvent'
import { Icon } from '../../ui/icons/Icon'
import { useModalFocus } from '../../ui/overlays/modalFocus'
import { formatCount } from '../../utils/text/formatCount'
import { dateKey } from '../../utils/time/days'
import { StagingCalendar } from './StagingCalendar'
import {
  CARD_STATUS_LABELS,
  type StagedWordBook,
  selectStagingDay,
  setStagingQuickRange,
} from './stagingFilter'
import './stagingFilterPanel.css'

interface StagingFilterPanelProps {
  filter: StagedWordFilter
  /**
   * Listed in the order given, below a fixed entry that stands for no book filter.
   */
  books: StagedWordBook[]
  /**
   * Receives a complete filter, not a change, so the parent can store it as it is.
   */
  onApply: (filter: StagedWordFilter) => void
  onClose: () => void
}

/**
 * The keys also type the expanded state and pick the branch rendered below the menu. A new entry
 * needs its own branch there, or it opens an empty box.
 */
const SUB_PANELS = [
  { key: 'cardStatus', icon: 'pencil', label: '制卡状态' },
  { key: 'dateRange', icon: 'calendar', label: '日期' },
  { key: 'book', icon: 'book', label: '书籍' },
] as const

/** The menu under the filter button; the choices of one of its entries open below it. */
export function StagingFilterPanel({ filter, books, onApply, onClose }: StagingFilterPanelProps) {
  // Undefined means that no entry is open. One value rather than a flag per entry keeps two from
  // being open together; tapping the open entry sets it back to undefined.
  const [expanded, setExpanded] = useState<(typeof SUB_PANELS)[number]['key']>()
  const panelRef = useRef<HTMLDivElement>(null)
  const modalHandlers = useModalFocus(panelRef, true, onClose)
  // The panel counts as open for as long as it is mounted, hence the constant true here and in the
  // line above. The parent closes it by no longer rendering it.
  useCloseOnBack(true, onClose)

  // For choices that complete the task in one tap. Fields outside the change survive: with
  // dateRange 'today' and bookId 5, choosing 'uncarded' keeps both, which the quick chips don't
  // do.
  function choose(change: Partial<StagedWordFilter>) {
    onApply({ ...filter, ...change })
    onClose()
  }

  // The calendar goes through selectStagingDay and setStagingQuickRange instead of choose, because
  // a day and a range exclude each other and both fields must change together. Today's key is
  // computed at the tap, so a panel left open past midnight still compares with the right day.
  return (
    <>
      <div className="menu-backdrop" aria-hidden="true" onClick={onClose} />
      <div
        ref={panelRef}
        className="staging-panel"
        role="dialog"
        aria-label="筛选"
        tabIndex={-1}
        {...modalHandlers}
      >
        <div data-panel="menu">
          {SUB_PANELS.map(({ key, icon, label }) => (
            <button
              key={key}
              type="button"
              className="staging-panel-item"
              aria-expanded={key === expanded}
              onClick={() => setExpanded(key === expanded ? undefined : key)}
            >
              <Icon name={icon} size={16} />
              <span>{label}</span>
              <Icon name="chevron" className="chevron" />
            </button>
          ))}
        </div>
        {expanded && (
          <div key={expanded} data-panel={expanded}>
            {expanded === 'cardStatus' &&
              (['all', 'uncarded', 'cardified'] as const).map((cardStatus) => (
                <FilterOptionItem
                  key={cardStatus}
                  label={CARD_STATUS_LABELS[cardStatus]}
                  selected={filter.cardStatus === cardStatus}
                  onClick={() => choose({ cardStatus })}
                />
              ))}
            {expanded === 'dateRange' && (
              <StagingCalendar
                selectedDay={filter.exactDate}
                quickRange={filter.dateRange}
                onSelectDay={(day) => onApply(selectStagingDay(filter, day, dateKey(Date.now())))}
                onSelectRange={(range) => onApply(setStagingQuickRange(filter, range))}
              />
            )}
            {expanded === 'book' && (
              <>
                <FilterOptionItem
                  label="全部书籍"
                  selected={filter.bookId === null}
                  onClick={() => choose({ bookId: null })}
                />
                {books.map(({ bookId, bookTitle, count }) => (
                  <FilterOptionItem
                    key={bookId}
                    label={`《${bookTitle}》`}
                    subLabel={`${formatCount(count)} 词`}
                    selected={filter.bookId === bookId}
                    onClick={() => choose({ bookId })}
                  />
                ))}
              </>
            )}
          </div>
        )}
      </div>
    </>
  )
}

interface FilterOptionItemProps {
  label: string
  /**
   * Left out by the options that have no word count; no second line is rendered then.
   */
  subLabel?: string
  selected: boolean
  onClick: () => void
}

function FilterOptionItem({ label, subLabel, selected, onClick }: FilterOptionItemProps) {
  return (
    <button type="button" className="staging-panel-item" aria-pressed={selected} onClick={onClick}>
      <span className="one-line">{label}</span>
      {subLabel && <small className="t-small muted num">{subLabel}</small>}
      {selected && <Icon name="check" size={16} />}
    </button>
  )
}
