/*
 * Runs the study session hook in a real React root to check a race: the filler query answers only
 * after the user has turned over the card on show. The test holds that query open with a promise
 * it resolves itself, so the order of events is fixed.
 */
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { makeCard } from '../../../tests/fixtures/card'
import { CardType, db, setSetting } from '../../db/database'
import type { Card } from '../../db/schema'
import { fetchFillerCandidates } from '../../db/study/fillerCandidates'
import { useStudySession } from '../useStudySession'

// The spy keeps the real function; just the first call is replaced below.
vi.mock('../../db/study/fillerCandidates', { spy: true })

/**
 * Updated on each render, so the polls below read the latest state.
 */
let session: ReturnType<typeof useStudySession>

function Study() {
  session = useStudySession(1)
  return null
}

test('a filler card that comes late does not take the place of a card turned over', async () => {
  await Promise.all(db.tables.map((table) => table.clear()))
  await db.decks.add({ id: 1, name: 'Emma', description: '', createdAt: 0, source: 'book' })
  await setSetting('study_tail_filler_enabled', 'true')
  // The clock stands still, so that neither a step nor the day can end during the test.
  const now = new Date('2024-05-10T12:00').getTime()
  vi.setSystemTime(now)
  const step = { type: CardType.Learn, interval: 60, lastReviewAt: now, nextReviewAt: now + 60_000 }
  await db.cards.add(makeCard({ id: 1, ...step }))
  // Replaced at once, since a promise runs its executor synchronously.
  let findFillers: (cards: Card[]) => void = () => {}
  vi.mocked(fetchFillerCandidates).mockReturnValueOnce(
    new Promise((found) => {
      findFillers = found
    }),
  )

  const root = createRoot(document.createElement('div'))
  root.render(<Study />)
  await expect.poll(() => session?.displayKind).toBe('lookahead')
  session.flipCard()
  findFillers([makeCard({ id: 2, type: CardType.Review })])
  // The filler has arrived by now, so the next check cannot pass merely because it is still
  // missing.
  await expect.poll(() => session.fillerCard?.id).toBe(2)
  expect(session.displayCard?.id).toBe(1)

  await session.evaluate(0)
  await expect.poll(() => session.displayCard?.id).toBe(2)
  root.unmount()
})
