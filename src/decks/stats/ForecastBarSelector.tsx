/*
 * Lets the user choose a day by scrolling a strip of bars until that day is in the middle.
 * Scrolling moves the highlight immediately, while onSelect waits for a pause, so the parent's
 * selection trails behind the strip. A tap on a bar only scrolls to it, and the selection then
 * follows the same path through onScroll.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { watchSize } from '../../ui/watchSize'
import { prefersReducedMotion } from '../../utils/mediaPreferences'
import { formatCount } from '../../utils/text/formatCount'
import { ForecastBar } from './ForecastBar'
import {
  FORECAST_BAR_MAX,
  FORECAST_BAR_WIDTH,
  FORECAST_HEIGHT,
  FORECAST_LAYOUT,
  FORECAST_SNAP_DELAY_MS,
  FORECAST_TRACK_HEIGHT,
  forecastIndexAt,
  forecastOffsetOf,
  forecastSidePadding,
} from './forecastBars'
import type { ForecastDay } from './studyStats'

interface ForecastBarSelectorProps {
  days: readonly ForecastDay[]
  selectedDateKey: string
  /** Called when scrolling pauses, so a fling through the month chooses one day only. */
  onSelect: (day: ForecastDay) => void
}

/**
 * In percent of the track height. ForecastBar ignores this height for a day without cards and
 * draws its flat line.
 */
const SMALLEST_BAR_PERCENT = 4

/** A strip of bars that scrolls sideways; the day in its middle is the chosen one. */
export function ForecastBarSelector({ days, selectedDateKey, onSelect }: ForecastBarSelectorProps) {
  const stripRef = useRef<HTMLDivElement>(null)
  const pauseTimer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const selected = days.findIndex(({ dateKey }) => dateKey === selectedDateKey)
  // Follows each scroll event and drives the highlight; selected changes only once the parent has
  // accepted a day.
  const [centred, setCentred] = useState(selected)

  // Not on a new selection: that comes from scrolling, and the finger may still be down.
  const centreSelected = useEffectEvent(() => {
    // As an effect event this sees the latest selection, although the layout effect below
    // subscribes just once. A resize therefore centres the day chosen now, not the one from
    // mounting.
    const strip = stripRef.current!
    const offset = forecastOffsetOf(selected)
    strip.style.setProperty('--side', `${forecastSidePadding(strip.clientWidth)}px`)
    // A difference of up to one pixel is left alone, since scroll positions may be fractional and
    // a needless write could set off another scroll event.
    if (Math.abs(strip.scrollLeft - offset) > 1) strip.scrollLeft = offset
  })
  useLayoutEffect(() => watchSize(() => centreSelected(), stripRef.current!), [])
  // A pending timer must not report a day after the strip is gone.
  useEffect(() => () => clearTimeout(pauseTimer.current), [])

  function onScroll() {
    const index = forecastIndexAt(stripRef.current!.scrollLeft, days.length)
    setCentred(index)
    // Cleared before the comparison, so scrolling away and back to the selected day also cancels
    // the choice that was waiting.
    clearTimeout(pauseTimer.current)
    if (index === selected) return
    pauseTimer.current = setTimeout(() => onSelect(days[index]!), FORECAST_SNAP_DELAY_MS)
  }

  // Doesn't call onSelect itself; the scroll events it causes do that after the pause.
  function scrollToColumn(index: number) {
    const behavior = prefersReducedMotion() ? 'instant' : 'smooth'
    stripRef.current?.scrollTo({ left: forecastOffsetOf(index), behavior })
  }

  // At least 1, so that a month without cards doesn't divide by zero.
  const largest = Math.max(1, ...days.map(({ count }) => count))
  return (
    <div
      ref={stripRef}
      className="forecast-strip"
      style={{ height: FORECAST_HEIGHT, gap: FORECAST_LAYOUT.gap }}
      onScroll={onScroll}
    >
      {days.map((day, index) => {
        const isCentred = index === centred
        const percent = Math.max((day.count / largest) * FORECAST_BAR_MAX, SMALLEST_BAR_PERCENT)
        return (
          <button
            key={day.day}
            type="button"
            className="forecast-column"
            style={{ width: FORECAST_LAYOUT.column }}
            aria-label={`${day.monthDay} ${day.weekday}，${formatCount(day.count)} 张待复习${isCentred ? '，已选中' : ''}`}
            aria-current={isCentred ? 'date' : undefined}
            onClick={() => scrollToColumn(index)}
          >
            <span className="forecast-track" style={{ height: FORECAST_TRACK_HEIGHT }}>
              <ForecastBar
                day={day}
                width={FORECAST_BAR_WIDTH}
                height={(percent / 100) * FORECAST_TRACK_HEIGHT}
                opacity={isCentred ? 1 : 0.5}
              />
            </span>
            <span className="num">{day.monthDay}</span>
            {day.weekday}
          </button>
        )
      })}
    </div>
  )
}
