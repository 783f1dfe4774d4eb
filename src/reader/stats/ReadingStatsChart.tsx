/*
 * Turns bars of reading time into two charts, one for a period and one for the hours of the day.
 * Both take their heights from `scaleOf`, which maps milliseconds to pixels against the last axis
 * tick, and draw them with `Bar`. The period chart also holds which bar is selected and tells its
 * date and time below; the hours chart keeps no state.
 */
import { type CSSProperties, useState } from 'react'
import { ChartBar } from '../../ui/charts/ChartBar'
import { durationText, hourColor, timeTicks } from './chartScale'
import type { ReadingRange } from './readingPeriod'
import { hoursFromMorning, type StatsBar } from './readingStats'
import './readingStatsChart.css'

interface ReadingStatsChartProps {
  data: StatsBar[]
  axisMode: ReadingRange
  /** False while the bars still belong to the period shown before; they then carry no labels. */
  synced: boolean
}

/**
 * The height of the last tick, which the longest bar may fall short of.
 */
const FULL_BAR_PX = 120
const STUB_PX = 2
const WEEK_LABELS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun']
const LABELLED_DAYS = [1, 5, 10, 15, 20, 25]

/** The reading time of a period; a tap on a bar tells its figure. */
export function ReadingStatsChart({ data, axisMode, synced }: ReadingStatsChartProps) {
  // Holds the key and not the bar, so fresh data with the same key keeps the selection and shows
  // the new figure. A key that is no longer in the data selects nothing.
  const [selectedKey, setSelectedKey] = useState<string>()
  const selected = data.find(({ dateKey }) => dateKey === selectedKey)
  const { ticks, longest, heightOf } = scaleOf(data)
  if (data.length === 0) return <p className="time-chart-detail">暂无阅读记录</p>

  return (
    // biome-ignore lint/a11y: with keys, the selected bar itself clears the selection
    <div className="time-chart" onClick={() => setSelectedKey(undefined)}>
      <div className="time-chart-axis" aria-hidden="true">
        {ticks.map((tick) => (
          <span key={tick} style={{ bottom: Math.round(heightOf(tick)) - 4 }}>
            {durationText(tick)}
          </span>
        ))}
      </div>
      <div key={data.length} className="time-chart-bars" style={plotStyle(data.length)}>
        {data.map((bar, index) => {
          const label = barLabel(bar, index, axisMode)
          // A month of 31 days has labels at 1, 5, 10, 15, 20, 25 and 31; in the other ranges each
          // bar has one.
          const isLabelled =
            axisMode !== 'month' || LABELLED_DAYS.includes(index + 1) || index === data.length - 1
          return (
            <button
              key={bar.dateKey}
              type="button"
              aria-label={`${label}，${durationText(bar.ms)}`}
              aria-pressed={bar === selected}
              disabled={bar.ms === 0}
              onClick={(event) => {
                // Otherwise the click would go on to the chart around the bar, whose handler
                // clears the selection just made.
                event.stopPropagation()
                setSelectedKey(bar === selected ? undefined : bar.dateKey)
              }}
            >
              {bar === selected && (
                <b style={{ bottom: heightOf(longest) + 4 }}>{durationText(bar.ms)}</b>
              )}
              <Bar height={heightOf(bar.ms)} color="var(--primary)" index={index} />
              {synced && isLabelled && <small>{label}</small>}
            </button>
          )
        })}
      </div>
      <p className="time-chart-detail" aria-live="polite">
        {selected
          ? `${dateText(selected.dateKey)} · ${durationText(selected.ms)}`
          : '点击柱状图查看当天详情'}
      </p>
    </div>
  )
}

/** At which hours of the day the user reads. */
export function ReadingHoursChart({ data }: { data: StatsBar[] }) {
  const { heightOf } = scaleOf(data)
  return (
    <div className="time-chart-bars" style={plotStyle(data.length)}>
      {hoursFromMorning(data).map(({ dateKey, ms }, place) => {
        // The key is a bare hour, so '6' becomes '06:00'.
        const label = `${dateKey.padStart(2, '0')}:00`
        return (
          <div key={dateKey} role="img" aria-label={`${label}，${durationText(ms)}`}>
            <Bar height={heightOf(ms)} color={hourColor(place)} index={place} />
            {place % 3 === 0 && <small>{label}</small>}
          </div>
        )
      })}
    </div>
  )
}

/**
 * No reading leaves a stub in the separator's colour. A time too short for two pixels is raised to
 * the same height but keeps its own colour.
 */
function Bar({ height, color, index }: { height: number; color: string; index: number }) {
  return (
    <ChartBar
      width="100%"
      height={Math.max(height, STUB_PX)}
      color={height > 0 ? color : 'var(--separator)'}
      style={{ '--index': index } as CSSProperties}
    />
  )
}

function scaleOf(bars: StatsBar[]) {
  // The 0 covers an empty list, for which `Math.max` would give -Infinity.
  const longest = Math.max(0, ...bars.map(({ ms }) => ms))
  const ticks = timeTicks(longest)
  // With a longest bar of 50 minutes the last tick is 1h, so that bar is 50 / 60 * 120 = 100
  // pixels high. Without any reading the ticks still end at 1h, so nothing is divided by zero.
  return { ticks, longest, heightOf: (ms: number) => (ms / ticks.at(-1)!) * FULL_BAR_PX }
}

/** More bars stand closer together and follow one another faster as they grow. */
function plotStyle(count: number): CSSProperties {
  // The delay per bar is at most 50 ms: 7 bars would get 100 and are held to 50, while 31 bars get
  // 600 / 30 = 20. `count - 1` is kept at 1 or more for a single bar.
  return {
    gap: count <= 7 ? 10 : count <= 15 ? 4 : count <= 20 ? 2 : 1,
    '--stagger': `${Math.min(50, 600 / Math.max(1, count - 1))}ms`,
  } as CSSProperties
}

function barLabel({ dateKey }: StatsBar, index: number, axisMode: ReadingRange): string {
  // A week is labelled by position, so its bars must run from Monday. Elsewhere the last part of
  // the key counts, without its leading zero: '2026-03-05' gives '5' and '2025-12' gives '12'.
  return axisMode === 'week' ? WEEK_LABELS[index]! : String(Number(dateKey.split('-').at(-1)))
}

/** A year, a month or a day, by the length of its key. */
function dateText(dateKey: string): string {
  // Parts that the key lacks stay undefined. For '2026-03-22' `getDay` gives 0, the first
  // character of the weekday string, hence 3月22日 周日.
  const [year = 0, month, day] = dateKey.split('-').map(Number)
  if (!month) return `${year}年`
  if (!day) return `${year}年${month}月`
  return `${month}月${day}日 周${'日一二三四五六'[new Date(year, month - 1, day).getDay()]}`
}
