/*
 * Shows reading time for a chosen week, month, year or all years, with the books and the hours of
 * the day below it. The screen holds the chosen period and passes it to `useReadingStats`; the
 * sections draw from the result, and the tabs and arrows send a new period back up. The figures
 * name the period they belong to, which can differ from the chosen one for a while. Titles over
 * figures therefore come from the figures, while the tabs and arrows follow the choice.
 */
import { type CSSProperties, useState } from 'react'
import { useBackTarget } from '../../platform/navigation/hardwareBack'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { Cover } from '../../ui/Cover'
import { StatsSection } from '../../ui/charts/StatsSection'
import { Button, IconButton } from '../../ui/controls/Button'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { ReadingStatsSkeleton } from '../../ui/skeletons/books'
import { SkeletonGate } from '../../ui/skeletons/SkeletonGate'
import { formatCount } from '../../utils/text/formatCount'
import { readingTimeParts } from '../../utils/time/readingTime'
import { ReadingHoursChart, ReadingStatsChart } from './ReadingStatsChart'
import type { ReadingRange } from './readingPeriod'
import { type ReadingBookRow, type ReadingStats, useReadingStats } from './readingStats'
import './readingStatsScreen.css'

interface Period {
  range: ReadingRange
  /** Periods back from the current one. */
  offset: number
}

/**
 * The order counts: a tab's index also places the thumb.
 */
const RANGE_TABS = [
  { range: 'week', label: '周' },
  { range: 'month', label: '月' },
  { range: 'year', label: '年' },
  { range: 'all', label: '总' },
] as const

const COLLAPSED_BOOKS = 3

/** Beside what does not follow the chosen period. */
const ALL_TIME = '全部时间'

/**
 * Another range starts again at offset 0, since an offset counted in weeks would mean something
 * else in months or years. The books are left out when there are no rows, which `Books` relies on.
 */
export function ReadingStatsScreen() {
  const { goBack } = useBackTarget({ fallback: ROUTES.bookshelf })
  const [period, setPeriod] = useState<Period>({ range: 'week', offset: 0 })
  const stats = useReadingStats(period.range, period.offset)
  return (
    <div className="page">
      <SubPageHeader title="阅读统计" onBack={goBack} />
      <main className="page-body column">
        <RangeTabs value={period.range} onChange={(range) => setPeriod({ range, offset: 0 })} />
        <SkeletonGate route ready={stats !== null} skeleton={<ReadingStatsSkeleton />}>
          {stats && (
            <>
              <Overview stats={stats} />
              <PeriodChart stats={stats} period={period} onChange={setPeriod} />
              {stats.bookRows.length > 0 && <Books rows={stats.bookRows} />}
              <StatsSection title="阅读时段" aside={ALL_TIME}>
                <ReadingHoursChart data={stats.hourlyBars} />
              </StatsSection>
            </>
          )}
        </SkeletonGate>
      </main>
    </div>
  )
}

function RangeTabs(props: { value: ReadingRange; onChange: (range: ReadingRange) => void }) {
  // The thumb moves by multiples of its own width: 'year' is at index 2, so it is shifted by 200%.
  const chosen = RANGE_TABS.findIndex(({ range }) => range === props.value)
  return (
    <div className="segmented reading-stats-segmented" role="tablist" aria-label="时间范围">
      <i className="reading-stats-segmented-thumb" style={{ translate: `${chosen * 100}%` }} />
      {RANGE_TABS.map(({ range, label }, index) => (
        <button
          key={range}
          type="button"
          role="tab"
          aria-selected={index === chosen}
          onClick={() => props.onChange(range)}
        >
          {label}
        </button>
      ))}
    </div>
  )
}

/**
 * The title is taken from the same object as the figures, so the two agree even while another
 * period is being fetched.
 */
function Overview({ stats }: { stats: ReadingStats }) {
  return (
    <StatsSection title={stats.timeRange === 'all' ? '总览' : `${stats.periodTitle} 总览`}>
      <dl className="reading-stats-overview">
        <dt>阅读时长</dt>
        <dd>
          <DurationValue ms={stats.totalMs} />
        </dd>
        <dt>日均阅读</dt>
        <dd>
          <DurationValue ms={stats.dailyAverageMs} />
        </dd>
      </dl>
    </StatsSection>
  )
}

interface PeriodChartProps {
  stats: ReadingStats
  period: Period
  onChange: (period: Period) => void
}

/**
 * `range` and `offset` are what the user chose and drive the arrows; `stats` may still describe
 * the period before and drives the chart and the heading. The arrow back adds 1 to the offset and
 * the one forward takes 1 off. The latter is disabled at 0, so the offset can't turn negative
 * here.
 */
function PeriodChart({ stats, period: { range, offset }, onChange }: PeriodChartProps) {
  // The key changes with the period of the figures and not with the choice, so the old chart stays
  // until new figures come. The new chart is then mounted afresh, without the old selection. If
  // the choice is a month while the figures are still a week's, `synced` is false and the labels
  // are gone.
  const chart = (
    <ReadingStatsChart
      key={`${stats.timeRange}:${stats.offset}`}
      data={stats.dailyBars}
      axisMode={stats.timeRange}
      synced={stats.timeRange === range && stats.offset === offset}
    />
  )
  // All years together have no period before or after, so there are no arrows.
  if (range === 'all') return <StatsSection title="每年阅读">{chart}</StatsSection>
  return (
    <StatsSection>
      <div className="reading-stats-period">
        <IconButton
          icon="back"
          size={20}
          label="上一周期"
          onClick={() => onChange({ range, offset: offset + 1 })}
        />
        <h2>{stats.periodTitle}</h2>
        <IconButton
          icon="chevron"
          size={20}
          label="下一周期"
          disabled={offset === 0}
          onClick={() => onChange({ range, offset: offset - 1 })}
        />
      </div>
      {chart}
    </StatsSection>
  )
}

/**
 * Needs at least one row, with the longest time first, because each book's share is measured
 * against `rows[0]`. Beside a first book of 640,000 ms, one of 99,000 ms gets a share of about
 * 15%.
 */
function Books({ rows }: { rows: ReadingBookRow[] }) {
  // Matters from the fourth book on; with three or fewer the button is not drawn.
  const [expanded, setExpanded] = useState(false)
  // Goes along with the navigation to a book and names this screen as the place it came from.
  const state = { from: ROUTES.readingStats }
  return (
    <StatsSection title="阅读书目" aside={ALL_TIME}>
      <div className="reading-stats-books">
        {(expanded ? rows : rows.slice(0, COLLAPSED_BOOKS)).map((book) => (
          <button
            key={book.bookId}
            type="button"
            className="reading-stats-book"
            style={{ '--share': `${(book.totalMs / rows[0]!.totalMs) * 100}%` } as CSSProperties}
            onClick={() => navigateTo(ROUTES.bookDetail(book.bookId), { state })}
          >
            <Cover small title={book.title} src={book.coverUrl} loading="lazy" />
            <span className="reading-stats-share">
              <DurationValue ms={book.totalMs} />
              <span className="one-line" lang="en">
                {book.title}
              </span>
            </span>
          </button>
        ))}
        {rows.length > COLLAPSED_BOOKS && (
          <Button variant="plain" small onClick={() => setExpanded(!expanded)}>
            {expanded ? '收起' : `查看全部 ${formatCount(rows.length)} 本`}
          </Button>
        )}
      </div>
    </StatsSection>
  )
}

/**
 * The unit serves as the key, so one duration must not hold the same unit twice. A part marked
 * `isLess` gets a '<' before its value.
 */
function DurationValue({ ms }: { ms: number }) {
  return (
    <span className="reading-stats-duration num">
      {readingTimeParts(ms).map(({ isLess, value, unit }) => (
        <span key={unit}>
          <b>
            {isLess && '<'}
            {value}
          </b>{' '}
          {unit}{' '}
        </span>
      ))}
    </span>
  )
}
