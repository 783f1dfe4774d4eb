/*
 * Draws the due forecast: a caption with the total for all days, a legend if overdue cards were
 * spread over them, and a button with a bar for each day of the first week. If no cards are due at
 * all, a message takes the place of the bars.
 */
import { ChartBar } from '../../ui/charts/ChartBar'
import { formatCount } from '../../utils/text/formatCount'
import { ForecastBar } from './ForecastBar'
import {
  WEEK_BAR_AREA_HEIGHT,
  WEEK_BAR_LABEL_GAP,
  WEEK_BAR_WIDTH,
  WEEK_GRID_GAP,
} from './forecastBars'
import type { ForecastDay } from './studyStats'
import './forecast.css'

interface DueForecastProps {
  /** All thirty; the first seven get a bar. */
  days: readonly ForecastDay[]
  /**
   * Not called for a day without cards, whose button is disabled.
   */
  onSelectDay: (day: ForecastDay) => void
}

/**
 * Keeps small days visible: with 200 cards on the largest day, a day with 1 would get 0.005 of the
 * height and is raised to 0.02.
 */
const SMALLEST_BAR_SHARE = 0.02

export function DueForecast({ days, onSelectDay }: DueForecastProps) {
  // Both totals cover every day passed in, not just the week that gets bars.
  const totalCount = days.reduce((sum, { count }) => sum + count, 0)
  const totalRedistributed = days.reduce((sum, day) => sum + day.redistributedCount, 0)
  const week = days.slice(0, 7)
  // The 1 prevents a division by zero when the first week is empty but later days have cards.
  const largest = Math.max(1, ...week.map(({ count }) => count))
  return (
    <>
      <p className="stats-caption num">
        <span>最近 7 天</span>
        <span>未来 30 天共 {formatCount(totalCount)} 张</span>
      </p>
      {totalRedistributed > 0 && (
        <p className="forecast-legend">
          <ChartBar width={12} height={12} color="var(--bar-future)" hatched={1} />
          逾期分摊（{formatCount(totalRedistributed)} 张）
        </p>
      )}
      {totalCount === 0 ? (
        <p className="stats-empty">未来 30 天无到期卡片</p>
      ) : (
        <div className="forecast-week" style={{ gap: WEEK_GRID_GAP }}>
          {week.map((day) => (
            <button
              key={day.day}
              type="button"
              className="forecast-column"
              disabled={day.count === 0}
              aria-label={
                day.count > 0
                  ? `${day.dateLabel}，${formatCount(day.count)} 张待复习，点击查看`
                  : undefined
              }
              onClick={() => onSelectDay(day)}
            >
              <span
                className="forecast-track"
                style={{ height: WEEK_BAR_AREA_HEIGHT, gap: WEEK_BAR_LABEL_GAP }}
              >
                <ForecastBar
                  day={day}
                  width={WEEK_BAR_WIDTH}
                  height={Math.max(day.count / largest, SMALLEST_BAR_SHARE) * WEEK_BAR_AREA_HEIGHT}
                  opacity={0.8}
                />
              </span>
              {day.label}
            </button>
          ))}
        </div>
      )}
    </>
  )
}
