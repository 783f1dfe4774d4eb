/*
 * Runs the difficulty ranking against a fake IndexedDB, then checks the confidence formula by
 * itself. The first test goes from a ranking of the raw log to the cached list, and each later
 * step builds on the rows left before it.
 */
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import { makeCard } from '../../../tests/fixtures/card'
import { CardType, countReviewsBetween, db, type RevlogEntry, SEC_PER_DAY } from '../../db/database'
import { getDifficultCardStats, rankDifficultCards } from '../difficultCards'
import { confidenceScore, difficultySeverity } from '../difficulty'

const now = Date.now()
const long = now - 60 * 86_400_000

function logs(cardId: number, eases: number[], reviewAt: number, source?: 'article') {
  return eases.map((ease) => ({ cardId, ease, reviewAt, source }) as RevlogEntry)
}

test('cards that are forgotten again and again come first', async () => {
  const type = CardType.Review
  await db.cards.bulkAdd([
    makeCard({ id: 1, word: 'easy', type }),
    makeCard({ id: 2, word: 'hard', type, lapses: 2, interval: 10 * SEC_PER_DAY }),
    makeCard({ id: 3, word: 'seldom', type }),
    makeCard({ id: 4, word: 'read', type }),
  ])
  // Card 3 has two ratings, one short of the minimum; card 4 has only article reviews, and card 5
  // has no card row. None of them is ranked.
  await db.revlogs.bulkAdd([
    ...logs(1, Array(10).fill(3), now),
    ...logs(2, [0, 0], long),
    ...logs(2, [0, 3], now),
    ...logs(3, [0, 0], now),
    ...logs(4, [0, 0, 0], now, 'article'),
    ...logs(5, [0, 0, 0], now),
  ])
  const stats = await rankDifficultCards(10, now)
  expect(stats.map(({ front }) => front)).toEqual(['hard', 'easy'])
  const { score, recentWeight, rankScore, severityLevel, againRate } = stats[0]!
  // Card 2 has three "again" in four ratings. Two of the four are recent, so the recent weight is
  // 2 / 6, and ten days of interval damp the rank by 30 / 40.
  expect([score, recentWeight, rankScore].map((value) => Number(value.toFixed(3)))).toEqual([
    95.441, 0.333, 90.364,
  ])
  expect([severityLevel, againRate]).toEqual([4, 0.75])
  // 10 + 2 + 2 + 3: card 5 counts here, but article reviews and the old ones don't.
  expect(await countReviewsBetween(now, now + 1)).toBe(17)

  const hardest = async () => (await getDifficultCardStats(1))[0]?.front
  expect(await hardest()).toBe('hard')
  await db.cards.update(2, { word: 'harder' })
  expect(await hardest()).toBe('harder')
  // This suspends card 2, and "easy" can't follow because it was never rated again or hard.
  await db.cards.update(2, { nextReviewAt: -1 })
  expect(await hardest()).toBeUndefined()
  await db.revlogs.bulkAdd(logs(3, [0], now))
  expect(await hardest()).toBe('seldom')
})

// Ten "easy" give 12 successes in 10, capped at a share of 1.
test.each([
  [{ again: 0, hard: 0, good: 0, easy: 0 }, 0, 4],
  [{ again: 0, hard: 4, good: 0, easy: 0 }, 15, 4],
  [{ again: 0, hard: 0, good: 3, easy: 0 }, 43.85, 2],
  [{ again: 0, hard: 0, good: 0, easy: 10 }, 72.25, 1],
])('the ratings %o are known to %d %%', (counts, confidence, severity) => {
  expect(confidenceScore(counts)).toBeCloseTo(confidence, 1)
  expect(difficultySeverity(100 - confidenceScore(counts))).toBe(severity)
})
