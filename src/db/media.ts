import { createInertUrl } from '../utils/markup/inertUrl'
import { createEmitter } from '../utils/store'
import { db, type MediaRecord, type NewRecord, type StoredBytes } from './schema'
import { byteLengthOf, copyStoredBytes } from './storedBytes'

const TOUCH_INTERVAL_MS = 10 * 60_000

/** One object URL per file, owned by this map and valid until the file's name is forgotten. */
const urls = new Map<string, Promise<string>>()

const forgotten = createEmitter<[filename: string]>()

/**
 * Notifies when a file's bytes may have changed or gone. Its URL is revoked then, so listeners must
 * drop their copies of it.
 */
export function onMediaForgotten(listener: (filename: string) => void): () => void {
  return forgotten.subscribe(listener)
}

/** Stores a file, in place of one with the same name, which keeps its id and creation time. */
export async function storeMedia(
  filename: string,
  bytes: StoredBytes | Uint8Array<ArrayBuffer>,
  mimeType: string,
  createdAt = Date.now(),
  source?: string,
): Promise<number> {
  invalidateMediaUrl(filename)
  const content = {
    data: bytes instanceof Blob ? bytes : new Blob([bytes]),
    mimeType,
    ...(source !== undefined && { source }),
  }
  const id = await db.transaction('rw', db.media, async () => {
    const stored = await firstIdOf(filename)
    if (stored === undefined) return db.media.add({ filename, createdAt, ...content })
    await db.media.update(stored, content)
    return stored
  })
  // A caller that asked for the URL during the write may have got the old bytes.
  invalidateMediaUrl(filename)
  return id
}

/** Adds files, all or none; a stored one stays, unless it is empty. */
export async function addMediaFiles(files: NewMediaFile[]): Promise<void> {
  if (files.length === 0) return
  await db.transaction('rw', db.media, async () => {
    const stored = await Promise.all(files.map(({ filename }) => getMediaRecord(filename)))
    const missing = files.flatMap((file, at) =>
      byteLengthOf(stored[at]?.data) > 0 ? [] : { createdAt: Date.now(), ...stored[at], ...file },
    )
    await db.media.bulkPut(missing)
  })
  invalidateMediaUrls(files.map(({ filename }) => filename))
}

type NewMediaFile = Omit<NewRecord<MediaRecord>, 'createdAt'> & { createdAt?: number }

export function getMediaRecord(filename: string): Promise<MediaRecord | undefined> {
  return db.media.where('filename').equals(filename).first()
}

/** A URL that sound and image elements can load; null when no such file is stored. */
export async function getMediaUrl(filename: string): Promise<string | null> {
  const known = urls.get(filename)
  if (known) return known
  const record = await getMediaRecord(filename)
  if (!record) return null
  // Another call may have made the URL meanwhile.
  const url = urls.get(filename) ?? createInertUrl(record.data, record.mimeType)
  urls.set(filename, url)
  return url
}

export function invalidateMediaUrl(filename: string): void {
  urls.get(filename)?.then(URL.revokeObjectURL, () => {})
  urls.delete(filename)
  forgotten.emit(filename)
}

export function invalidateMediaUrls(filenames: string[]): void {
  for (const filename of filenames) invalidateMediaUrl(filename)
}

/** Notes that a file was used, so that trimming spares it. Never fails. */
export async function touchMediaAccess(
  filename: string,
  minAge = TOUCH_INTERVAL_MS,
): Promise<void> {
  try {
    const record = await getMediaRecord(filename)
    const now = Date.now()
    if (record && now - (record.createdAt ?? 0) >= minAge) {
      const data = await copyStoredBytes(record.data)
      await db.media.update(record.id, { createdAt: now, data })
    }
  } catch {
    // A lost use only makes the file a little older.
  }
}

export async function sumMediaBytesByPrefix(prefix: string): Promise<number> {
  let total = 0
  await filesOf(prefix).each(({ data }) => {
    total += byteLengthOf(data)
  })
  return total
}

/** Deletes the least recently used files of a family until so many bytes are free. */
export async function deleteOldestMediaByPrefix(
  prefix: string,
  bytesToFree: number,
): Promise<{ deleted: number; freedBytes: number }> {
  if (bytesToFree <= 0) return { deleted: 0, freedBytes: 0 }
  const deleted: { id: number; filename: string }[] = []
  let freedBytes = 0
  await db.transaction('rw', db.media, async () => {
    const files: { id: number; filename: string; createdAt: number; size: number }[] = []
    await filesOf(prefix).each(({ id, filename, createdAt, data }) => {
      files.push({ id, filename, createdAt, size: byteLengthOf(data) })
    })
    files.sort((a, b) => a.createdAt - b.createdAt || a.id - b.id)
    for (const file of files) {
      if (freedBytes >= bytesToFree) break
      deleted.push(file)
      freedBytes += file.size
    }
    await db.media.bulkDelete(deleted.map(({ id }) => id))
  })
  invalidateMediaUrls(deleted.map(({ filename }) => filename))
  return { deleted: deleted.length, freedBytes }
}

function filesOf(prefix: string) {
  return db.media.where('filename').startsWith(prefix)
}

async function firstIdOf(filename: string): Promise<number | undefined> {
  const [id] = await db.media.where('filename').equals(filename).limit(1).primaryKeys()
  return id
}
