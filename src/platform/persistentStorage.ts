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

async function hasCardOrBook(): Promise<boolean> {
  const tables = [db.cards, db.books]
  const found = await Promise.all(tables.map((table) => table.limit(1).primaryKeys()))
  return found.some((keys) => keys.length > 0)
}
