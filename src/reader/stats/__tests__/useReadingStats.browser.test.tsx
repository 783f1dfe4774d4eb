/*
 * Renders the hook in a page and records each text that appears, to show that figures update after
 * reading and that a prefetched period appears at once.
 */
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import { type Book, db, upsertReadingTime } from '../../../db/database'
import { dateKey } from '../../../utils/time/days'
import type { ReadingRange } from '../readingPeriod'
import { prefetchReadingStats, useReadingStats } from '../readingStats'

/**
 * Prints the period named by the figures and not the `range` asked for, so figures left over from
 * another period would be seen.
 */
function Total({ range }: { range: ReadingRange }) {
  const stats = useReadingStats(range, 0)
  return stats && `${stats.timeRange} ${stats.totalMs / 60_000}`
}

test('figures follow the reading, and those at hand show at once for another period', async () => {
  vi.setSystemTime('2024-05-10T12:00')
  await Promise.all(db.tables.map((table) => table.clear()))
  await db.books.add({ id: 1 } as Book)
  const readMinute = () =>
    upsertReadingTime(1, [
      { dateKey: dateKey(Date.now()), hour: 8, deltaMs: 60_000, isNewSession: false },
    ])
  await readMinute()
  // Both periods are fetched while one minute has been read, so the month's figures are out of
  // date after the second.
  await prefetchReadingStats('week', 0)
  await prefetchReadingStats('month', 0)

  const seen: string[] = []
  const page = document.createElement('div')
  // Observes before the first render, so that no text in between is missed.
  new MutationObserver(() => seen.push(page.textContent)).observe(page, {
    childList: true,
    characterData: true,
    subtree: true,
  })
  const root = createRoot(page)
  const shows = (text: string) => waitFor(() => expect(page.textContent).toBe(text))
  root.render(<Total range="week" />)
  await shows('week 1')
  await readMinute()
  await shows('week 2')
  root.render(<Total range="month" />)
  await shows('month 2')
  // 'month 1' is the prefetched figure, shown until the fresh one replaces it; no empty text comes
  // between.
  expect(seen).toEqual(['week 1', 'week 2', 'month 1', 'month 2'])
  root.unmount()
})
