import { beforeAll } from 'vitest'

/** Test files that run one after another share a browser: each starts without what the last one stored. */
beforeAll(async () => {
  localStorage.clear()
  sessionStorage.clear()
  for (const { name } of await indexedDB.databases()) await deleteDatabase(name!)
})

function deleteDatabase(name: string): Promise<void> {
  return new Promise((resolve) => {
    const deletion = indexedDB.deleteDatabase(name)
    // One that a closing page still holds goes as soon as that page has gone.
    deletion.onsuccess = deletion.onerror = deletion.onblocked = () => resolve()
  })
}
