import { db, type PackageRecord, type StoredBytes } from '../schema'
import { byteLengthOf } from '../storedBytes'

const MAX_STORED_PACKAGES = 6

/**
 * Keeps an imported card pack for backups and returns its id. A pack already stored under the file
 * name keeps its bytes; beyond the limit the packs imported longest ago are deleted.
 */
export function savePackage(
  filename: string,
  data: StoredBytes,
  deckNames: string[],
  importedAt = Date.now(),
): Promise<number> {
  const size = byteLengthOf(data)
  return db.transaction('rw', db.packages, async () => {
    const [known] = await db.packages.where('filename').equals(filename).primaryKeys()
    if (known !== undefined) return known
    const id = await db.packages.add({ filename, data, size, deckNames, importedAt })
    const newestFirst = await db.packages.orderBy('importedAt').reverse().primaryKeys()
    await db.packages.bulkDelete(newestFirst.slice(MAX_STORED_PACKAGES))
    return id
  })
}

export function getPackages(): Promise<PackageRecord[]> {
  return db.packages.toArray()
}

export async function getPackageBlob(id: number): Promise<StoredBytes | null> {
  return (await db.packages.get(id))?.data ?? null
}

export async function deletePackage(id: number): Promise<void> {
  await db.packages.delete(id)
}
