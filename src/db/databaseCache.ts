import { onBackupRestored } from './restoreEvent'

/** Keeps in memory what was read from the database, until a backup is restored. */
interface DatabaseCache<Contents> {
  /**
   * Take these before a read and write its result to them: clearing the cache puts new ones in
   * their place, so a read that ends late cannot bring back old data.
   */
  readonly contents: Contents
  clear: () => void
}

export function createDatabaseCache<Contents>(
  createContents: () => Contents,
): DatabaseCache<Contents> {
  const cache = {
    contents: createContents(),
    clear() {
      cache.contents = createContents()
    },
  }
  onBackupRestored(cache.clear)
  return cache
}
