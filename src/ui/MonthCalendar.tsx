/*
 * Draws a month calendar in two parts: a frame with the month's buttons and weekday names, and the
 * grid of day buttons that goes inside it. Neither part keeps state. The caller passes the shown
 * month and the marked day, hears of clicks through callbacks, and has to pass new props before
 * anything changes.
 */
import type { ReactNode } from 'react'
import { dateKey } from '../utils/time/days'
import { IconButton } from './controls/Button'
import {
  type CalendarCell,
  type CalendarMonth,
  monthOf,
  shiftMonth,
  WEEKDAY_LABELS,
} from './monthGrid'
import './monthCalendar.css'

interface MonthCalendarProps {
  /**
   * Its `month` counts from 0, as in `Date`: 0 is shown as 1月.
   */
  shown: CalendarMonth
  onShow: (month: CalendarMonth) => void
  /**
   * This and `canGoForward` bar only the arrows; the title still jumps to the current month.
   */
  canGoBack?: boolean
  canGoForward?: boolean
  /** Disables the whole head. */
  disabled?: boolean
  /** A further button at the end of the head. */
  action?: ReactNode
  /** Usually one `CalendarDays`. */
  children: ReactNode
}

/** The frame of a calendar: the month with its buttons, and the weekdays from Monday on. */
export function MonthCalendar({
  shown,
  onShow,
  canGoBack = true,
  canGoForward = true,
  disabled,
  action,
  children,
}: MonthCalendarProps) {
  return (
    <div className="calendar">
      <fieldset className="calendar-head" disabled={disabled}>
        <IconButton
          icon="back"
          size={16}
          label="上一月"
          disabled={!canGoBack}
          onClick={() => onShow(shiftMonth(shown, -1))}
        />
        <button
          type="button"
          className="calendar-title num"
          aria-label="跳回当前月"
          onClick={() => onShow(monthOf(Date.now()))}
        >
          {shown.year}年{shown.month + 1}月
        </button>
        <IconButton
          icon="chevron"
          size={16}
          label="下一月"
          disabled={!canGoForward}
          onClick={() => onShow(shiftMonth(shown, 1))}
        />
        {action}
      </fieldset>
      <div className="calendar-weekdays t-note muted" aria-hidden="true">
        {WEEKDAY_LABELS.map((label) => (
          <span key={label}>{label}</span>
        ))}
      </div>
      {children}
    </div>
  )
}

interface CalendarDaysProps {
  /**
   * No two cells may share a date, because the day key made from it is also the React key.
   */
  cells: CalendarCell[]
  /** A day key. */
  markedDay: string | null
  /**
   * Days of the neighbouring months are reported too, unless `isDisabled` bars them.
   */
  onSelect: (dayKey: string) => void
  isDisabled?: (dayKey: string) => boolean
  /** What stands under a day's number. */
  renderNote: (dayKey: string) => ReactNode
  /** Announced before each day's date. */
  labelPrefix?: string
}

/** Whole weeks of days to pick from. */
export function CalendarDays({
  cells,
  markedDay,
  onSelect,
  isDisabled,
  renderNote,
  labelPrefix = '',
}: CalendarDaysProps) {
  const today = dateKey(Date.now())
  return (
    <div className="calendar-days">
      {cells.map(({ day, inMonth, date }) => {
        // The key comes from the whole date, as `day` alone can occur twice in one grid: the weeks
        // of February 2024 hold both 29 January and 29 February.
        const key = dateKey(date.getTime())
        return (
          <button
            key={key}
            type="button"
            className="calendar-day num"
            aria-label={`${labelPrefix}${date.getMonth() + 1}月${day}日`}
            aria-pressed={key === markedDay}
            aria-current={key === today ? 'date' : undefined}
            data-outside={inMonth ? undefined : ''}
            disabled={isDisabled?.(key)}
            onClick={() => onSelect(key)}
          >
            {day}
            {renderNote(key)}
          </button>
        )
      })}
    </div>
  )
}
