/*
 * Deletes a deck in a real browser database where steps of the transaction have nothing to do. A
 * mastered card leaves the removal an empty list, an unmastered one leaves the archiving nothing,
 * and no cards leave both empty.
 */
import { expect, test } from 'vitest'
import { makeCard } from '../../../../tests/fixtures/card'
import { db, deleteDeck, SEC_PER_DAY } from '../../database'

// Only a real IndexedDB commits a transaction as soon as nothing is pending in it.
test.each([
  ['no cards', []],
  ['a mastered card without a staged word', [5]],
  ['a card that is not mastered', [0]],
])('deleting a deck with %s runs to its end', async (_, eases) => {
  await Promise.all(db.tables.map((table) => table.clear()))
  const deckId = await db.decks.add({ name: 'Emma', description: '', createdAt: 0 })
  for (const ease of eases) {
    await db.cards.add(makeCard({ id: 1, deckId }))
    const log = { interval: 30 * SEC_PER_DAY, lastInterval: 0, easeFactor: 2.5, reviewAt: 1 }
    await db.revlogs.add({ cardId: 1, ease, ...log })
  }
  await deleteDeck(deckId)
  expect(await db.decks.get(deckId)).toBeUndefined()
  // The mastered card outlives its deck because it was moved to the archive.
  expect(await db.cards.count()).toBe(eases.filter((ease) => ease === 5).length)
})
