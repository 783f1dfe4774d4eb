import { liveQuery } from 'dexie'
import { db } from '../db/schema'

/**
 * Asks the browser, which may delete everything when it runs short of room, to keep what is stored;
 * not before there is a card or a book. A refusal changes nothing, and the next start asks again.
 */
export async function keepStorage(): Promise<void> {
  if (!navigator.storage?.persist || (await navigator.storage.persisted())) return
  await untilSomethingIsStored()
  await navigator.storage.persist()
}

function untilSomethingIsStored(): Promise<void> {
  return new Promise((resolve, reject) => {
    const subscription = liveQuery(hasCardOrBook).subscribe({
      next: (isStored) => {
        if (!isStored) return
        subscription.unsubscribe()
        resolve()
      },
      error: reject,
    })
  })
}

/** Counts, because Dexie doesn't run a live query for keys again when a row is added without its key. */
async function hasCardOrBook(): Promise<boolean> {
  const counts = await Promise.all([db.cards.count(), db.books.count()])
  return counts.some((count) => count > 0)
}
