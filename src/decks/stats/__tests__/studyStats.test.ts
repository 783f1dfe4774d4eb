/*
 * Fills a simulated IndexedDB with cards and reviews and checks what studyStatsCache makes of
 * them, including when it must load again. The simulation is imported first, so that it is in
 * place before the database module loads. Both tests use the same database, one after the other.
 */
import 'fake-indexeddb/auto'
import { afterEach, expect, test, vi } from 'vitest'
import { makeCard } from '../../../../tests/fixtures/card'
import { CardType, db, deleteCards, SEC_PER_DAY, setSetting } from '../../../db/database'
import { addDays, dateKey } from '../../../utils/time/days'
import { layOutHeatmap } from '../heatmap'
import { studyStatsCache } from '../studyStats'

/**
 * Months count from 0, so this is 31 August 2025, a Sunday. Six months earlier would be 31
 * February, which Date turns into Monday 3 March; the heatmap therefore starts on Sunday 2 March.
 */
const NOW = new Date(2025, 7, 31, 9).getTime()

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

test('the statistics count the right days, survive damaged settings and follow changes', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: NOW })
  // Only the second and third count in the forecast, which runs from tomorrow to day 30. The first
  // is due today, the fourth a day too late, and -1 marks a suspended card.
  const dueTimes = [NOW + 1000, addDays(NOW, 1), addDays(NOW, 30), addDays(NOW, 31), -1]
  await db.cards.bulkAdd(
    dueTimes.map((nextReviewAt, i) => makeCard({ id: i + 1, type: CardType.Review, nextReviewAt })),
  )
  const rested = { interval: SEC_PER_DAY, lastInterval: SEC_PER_DAY }
  const log = { cardId: 1, ease: 3, easeFactor: 2.5, ...rested }
  // The second review falls on the first day of the heatmap; the third comes from an article and
  // must not count.
  await db.revlogs.bulkAdd([
    { ...log, reviewAt: NOW },
    { ...log, reviewAt: new Date(2025, 2, 2).getTime() },
    { ...log, reviewAt: NOW, cardId: 2, source: 'article' },
  ])
  // Neither value is valid JSON, yet loading must succeed; the study time then falls back to 0.
  await setSetting('daily_2025-08-31', '{')
  await setSetting('overdue_redistributed', '{')

  const stats = await studyStatsCache.getFresh(undefined)
  expect(stats.today).toEqual({ count: 1, retention: 100, studyTime: 0 })
  expect(stats.forecastDays.filter(({ count }) => count > 0)).toMatchObject([
    { label: '明天', count: 1, dateLabel: '9月1日 · 周一' },
    { label: '30d', count: 1, monthDay: '9/30' },
  ])
  expect(stats.heatmap.filter(({ count }) => count > 0)).toEqual([
    { date: '2025-03-02', count: 1 },
    { date: '2025-08-31', count: 1 },
  ])
  // From 2 March to 31 August there are 183 days, so 27 columns. 1 April has index 30 and lands in
  // column 4.
  const { months, weeks } = layOutHeatmap(stats.heatmap)
  expect([weeks, months[0]?.label, months[0]?.column]).toEqual([27, '4月', 4])

  // With an unchanged stamp the very same object comes back.
  expect(await studyStatsCache.getFresh(undefined)).toBe(stats)
  // The number of cards and the highest id stay the same here; the stamp changes through its count
  // of cards at -1.
  await db.cards.update(2, { nextReviewAt: -1 })
  expect((await studyStatsCache.getFresh(undefined)).distribution.suspendedCount).toBe(2)

  // The reviews go with their cards, but the heatmap adds the kept counts of deleted study and
  // stays equal.
  await deleteCards([1, 2])
  expect(await db.revlogs.count()).toBe(0)
  expect((await studyStatsCache.getFresh(undefined)).heatmap).toEqual(stats.heatmap)
})

test('after a journey, reviews count on the days of the new zone', async () => {
  // 9 September has no reviews from the test before, so a count of 1 is this one alone.
  const now = addDays(NOW, 9)
  vi.useFakeTimers({ toFake: ['Date'], now })
  const log = { cardId: 9, ease: 3, easeFactor: 2.5, interval: 60, lastInterval: 0 }
  await db.revlogs.add({ ...log, reviewAt: now })
  // It is never the same date in both.
  for (const zone of ['Pacific/Kiritimati', 'Pacific/Pago_Pago']) {
    // The clock and the stored review stay the same; the zone is part of the stamp, so the cache
    // has to count again.
    vi.stubEnv('TZ', zone)
    const { heatmap } = await studyStatsCache.getFresh(undefined)
    expect(heatmap.at(-1)).toEqual({ date: dateKey(now), count: 1 })
  }
})
