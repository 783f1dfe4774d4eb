/*
 * Shows the study statistics as a column of sections, all fed by one value from studyStatsCache.
 * While that value is null, the gate isn't ready and no section is built. Choosing a day in the
 * forecast stores the days and the chosen key in the panel state, which opens ForecastDayPanel
 * over the page until it closes itself through onClose. The header's back button and the hardware
 * one lead to the same route.
 */
import { useState } from 'react'
import { goBackTo } from '../../platform/navigation/browserHistory'
import { useHardwareBack } from '../../platform/navigation/hardwareBack'
import { ROUTES } from '../../platform/navigation/routes'
import { useCachedLiveValue } from '../../platform/prefetch/useCachedLiveValue'
import { StatsSection } from '../../ui/charts/StatsSection'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { SkeletonGate } from '../../ui/skeletons/SkeletonGate'
import { StatsSkeleton } from '../../ui/skeletons/stats'
import { formatStudyMinutes } from '../../utils/time/dateText'
import { DueForecast } from './DueForecast'
import { ForecastDayPanel } from './ForecastDayPanel'
import { ReviewHeatmap } from './ReviewHeatmap'
import { CardDistributionChart, RetentionRow, StatFigure } from './StatsFigures'
import { type ForecastDay, studyStatsCache } from './studyStats'
import './stats.css'

/**
 * The first item of a pair is a property of stats.retention, the second its label; the rows follow
 * this order. The const assertion keeps the names literal, which the typed access by period needs.
 */
const RETENTION_PERIODS = [
  ['yesterday', '昨天'],
  ['week', '7 天'],
  ['month', '30 天'],
  ['year', '365 天'],
  ['allTime', '全部'],
] as const

export function StatsPage() {
  // The cache files its value under the fixed key 'all', so there is no argument to give but
  // undefined.
  const stats = useCachedLiveValue(studyStatsCache, undefined)
  // Null means closed. The days are kept as they were at the tap, so fresh statistics don't change
  // the list under an open panel.
  const [panel, setPanel] = useState<{ days: ForecastDay[]; initialDateKey: string } | null>(null)
  useHardwareBack(ROUTES.flashcardHome)
  // Two units meet below: stats.today.retention is already a percentage, while stats.retention
  // holds fractions, which RetentionRow multiplies by 100 itself. The check of stats is needed
  // beside the ready flag, because the children are evaluated here before SkeletonGate can decide
  // anything.
  return (
    <div className="page">
      <SubPageHeader title="学习统计" onBack={() => goBackTo(ROUTES.flashcardHome)} />
      <SkeletonGate route ready={stats !== null} className="page-gate" skeleton={<StatsSkeleton />}>
        {stats && (
          <main className="page-body">
            <div className="page-column">
              <StatsSection title="今日概览">
                <div className="stats-today">
                  <StatFigure
                    label="学习时间"
                    value={formatStudyMinutes(stats.today.studyTime)}
                    color="var(--primary)"
                  />
                  <StatFigure
                    label="保留率"
                    value={stats.today.count > 0 ? `${Math.round(stats.today.retention)}%` : '—'}
                    color="var(--emerald)"
                  />
                </div>
              </StatsSection>
              <StatsSection title="未来到期">
                <DueForecast
                  days={stats.forecastDays}
                  onSelectDay={({ dateKey }) =>
                    setPanel({ days: stats.forecastDays, initialDateKey: dateKey })
                  }
                />
              </StatsSection>
              <StatsSection title="卡片分布">
                <CardDistributionChart counts={stats.distribution} />
              </StatsSection>
              <StatsSection title="保留率">
                <ul>
                  {RETENTION_PERIODS.map(([period, label]) => (
                    <RetentionRow key={period} label={label} {...stats.retention[period]} />
                  ))}
                </ul>
              </StatsSection>
              <StatsSection title="复习热力图">
                <ReviewHeatmap data={stats.heatmap} />
              </StatsSection>
            </div>
          </main>
        )}
      </SkeletonGate>
      {panel && <ForecastDayPanel {...panel} onClose={() => setPanel(null)} />}
    </div>
  )
}
