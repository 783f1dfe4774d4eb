import { beforeEach, expect, test } from 'vitest'
import { exportFile, restoreFile, wipeDatabase } from '../../../../tests/fixtures/backup'
import { makeCard } from '../../../../tests/fixtures/card'
import { CardType, db } from '../../../db/database'
import { DAY_MS } from '../../../utils/time/days'

beforeEach(wipeDatabase)

/** Restores what the other device has after its changes into this one after its own. */
async function takeIn(theirs: () => Promise<unknown>, ours: () => Promise<unknown>): Promise<void> {
  const before = await exportFile()
  await theirs()
  const file = await exportFile()
  await wipeDatabase()
  await restoreFile(before)
  await ours()
  await restoreFile(file)
}

const study = (stability: number, lastReviewAt: number) => () =>
  db.cards.toCollection().modify({ stability, lastReviewAt, type: CardType.Review })

test.each([
  ['of the backup', 365, -1, 1],
  ['of this device', -1, 365, 2],
])('a clock that ran ahead is set right: that %s', async (_, theirDay, ourDay, stability) => {
  const now = Date.now()
  await db.decks.add({ name: 'Mine', description: '', createdAt: 1, source: 'custom' })
  await db.cards.add(makeCard({ id: 1 }))
  await takeIn(study(1, now + theirDay * DAY_MS), study(2, now + ourDay * DAY_MS))
  const [card] = await db.cards.toArray()
  expect(card).toMatchObject({ stability })
  expect(card!.lastReviewAt).toBeLessThanOrEqual(Date.now())
})
