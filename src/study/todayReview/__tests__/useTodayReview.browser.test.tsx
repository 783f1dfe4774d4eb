/*
 * Runs the hook in a real root against the database, and moves a faked clock past midnight to see
 * that the notice still appears when the revision changes at that moment.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, test, vi } from 'vitest'
import { makeCard } from '../../../../tests/fixtures/card'
import { db } from '../../../db/database'
import { addDays, startOfDay } from '../../../utils/time/days'
import { useTodayReview } from '../useTodayReview'

/**
 * Defined outside the component so that every render passes the same array.
 */
const SCOPE = [1]

function Review({ revision }: { revision: number }) {
  const { count, midnightNotice } = useTodayReview(SCOPE, revision, true, false)
  return midnightNotice ? 'a new day' : `${count} today`
}

afterEach(() => vi.useRealTimers())

test('the new day is told although its first read is overtaken by another', async () => {
  // Without an offset this is read as local time, one minute before local midnight.
  const evening = new Date('2024-05-10T23:59').getTime()
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], now: evening })
  await db.decks.put({ id: 1, name: 'Emma', description: '', createdAt: 0, source: 'book' })
  await db.cards.put(makeCard({ id: 1 }))
  const log = { cardId: 1, ease: 3, interval: 600, lastInterval: 0, easeFactor: 2.5 }
  await db.revlogs.add({ ...log, reviewAt: evening })

  const host = document.createElement('div')
  const root = createRoot(host)
  // The render is committed before this returns, and only then does the test move the clock.
  const draw = (revision: number) => flushSync(() => root.render(<Review revision={revision} />))
  const shows = (text: string) => expect.poll(() => host.textContent).toBe(text)
  draw(1)
  vi.advanceTimersByTime(0)
  await shows('1 today')

  // The session counts from zero at the same moment, and the list is read once more.
  vi.advanceTimersByTime(addDays(startOfDay(evening), 1) + 10 - evening)
  // The clock has just moved 60,010 ms, to 10 ms past midnight. Drawing at once, with no wait in
  // between, lets the new revision overtake the read.
  draw(0)
  vi.advanceTimersByTime(0)
  await shows('a new day')
  root.unmount()
})
