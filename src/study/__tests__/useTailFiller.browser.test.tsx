/*
 * Mounts a small component around the filler hook, with real database tables behind it, and clicks
 * through the filler cards until none is left. The frozen clock and a queue whose only card falls
 * due a minute later keep the wait open from start to finish. Each click consumes the card on
 * show, and the text of the button tells which one came next. A mock counts the renders on the
 * way.
 */
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeEach, expect, test, vi } from 'vitest'
import { makeCard } from '../../../tests/fixtures/card'
import { waitFor } from '../../../tests/fixtures/waitFor'
import { CardType, db } from '../../db/database'
import { addDays, startOfDay } from '../../utils/time/days'
import { useTailFiller } from '../useTailFiller'

// The clock stands still, so that neither a step nor the day can end during the test.
const now = new Date('2024-05-10T12:00').getTime()
vi.setSystemTime(now)
const waiting = makeCard({ id: 1, type: CardType.Learn, interval: 60, nextReviewAt: now + 60_000 })
/**
 * One array for the whole test, while `scopeRootIds` in the component is a new array at each
 * render.
 */
const queue = [waiting]
const renders = vi.fn()

function Wait({ enabled }: { enabled: boolean }) {
  renders()
  const { fillerActive, fillerCard, consumeFiller } = useTailFiller({
    enabled,
    loaded: true,
    queue,
    sessionKey: '1#0',
    scopeRootIds: [1],
    tick: 0,
    hasNewCardSupply: false,
    mainCardId: null,
    avgCardSecs: 10,
  })
  return (
    <button type="button" disabled={!fillerActive} onClick={consumeFiller}>
      {fillerCard?.front ?? '…'}
    </button>
  )
}

beforeEach(() => Promise.all(db.tables.map((table) => table.clear())))

test('a screen shows one filler card after another without drawing itself in a loop', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  await db.decks.add({ id: 1, name: 'Emma', description: '', createdAt: 0, source: 'book' })
  // "early" falls due at the first moment of tomorrow and "late" one millisecond after, the order
  // in which the clicks below expect them.
  const nextReviewAt = addDays(startOfDay(now), 1)
  await db.cards.bulkAdd([
    waiting,
    makeCard({ id: 2, front: 'early', type: CardType.Review, nextReviewAt }),
    makeCard({ id: 3, front: 'late', type: CardType.Review, nextReviewAt: nextReviewAt + 1 }),
  ])
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  const button = () => document.querySelector('button')!
  const shows = (text: string) =>
    waitFor(() => act(async () => expect(button().textContent).toBe(text)))

  await act(async () => root.render(<Wait enabled={true} />))
  await shows('early')
  await act(async () => button().click())
  await shows('late')
  await act(async () => button().click())
  // Both review cards have been shown by now, and the learning card is in the queue, which bars it
  // from serving as filler.
  await shows('…')
  await act(async () => root.render(<Wait enabled={false} />))
  expect(button().disabled).toBe(true)
  // A loose limit: the mount, two clicks and one change of props need a few renders each, while a
  // loop would soon pass it.
  expect(renders.mock.calls.length).toBeLessThan(15)
  await act(async () => root.unmount())
})
