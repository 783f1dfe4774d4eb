import { ChartBar } from '../../ui/charts/ChartBar'
import { formatCount } from '../../utils/text/formatCount'
import { forecastBarColor } from './forecastBars'
import type { ForecastDay } from './studyStats'

interface ForecastBarProps {
  day: ForecastDay
  width: number
  height: number
  opacity: number
}

const FLAT_HEIGHT = 2

/** A day's count above its bar, the redistributed share hatched; a flat line for a free day. */
export function ForecastBar({ day, width, height, opacity }: ForecastBarProps) {
  if (day.count === 0)
    return <ChartBar width={width} height={FLAT_HEIGHT} color="var(--separator)" />
  return (
    <>
      <span className="forecast-count num">{formatCount(day.count)}</span>
      <ChartBar
        width={width}
        height={height}
        color={forecastBarColor(day.day)}
        hatched={day.redistributedCount / day.count}
        style={{ opacity }}
      />
    </>
  )
}
