import { createQueueOfAllTabs } from '../utils/async'
import { parseJsonRecord } from '../utils/json'
import { collectMediaRefs } from '../utils/markup/mediaNames'
import { getMediaRecord, invalidateMediaUrls } from './media'
import { db, type StoredBytes } from './schema'
import { SETTINGS } from './settingKeys'
import { readSetting } from './settings'
import { holdsBytes } from './storedBytes'

export interface PackFile {
  filename: string
  bytes: Uint8Array<ArrayBuffer>
  mimeType: string
  createdAt?: number
  source?: string
}

export interface StoredFile {
  filename: string
  /** False for a file that was there with the same bytes. */
  isNew: boolean
}

const CARDS_PER_READ = 1000

/**
 * Runs what decides by the cards and files that are there: imports, restores, and the deletion of
 * files without a card. Side by side they would add cards twice or delete files about to be named.
 */
export const inImportQueue = createQueueOfAllTabs('card imports')

/**
 * Adds files with different names, and never changes a stored one: where its bytes are others, the
 * new file gets a free name. Resolves with the names in the order of the files.
 */
export async function addPackFiles(files: PackFile[]): Promise<StoredFile[]> {
  const stored: StoredFile[] = []
  let waiting = files.map((file, at) => ({ ...file, at, originalName: file.filename }))
  for (let attempt = 2; waiting.length > 0; attempt++) {
    const known = await addUnderFreeNames(waiting)
    const renamed: typeof waiting = []
    for (const [index, file] of waiting.entries()) {
      const { at, filename, originalName, bytes } = file
      const data = known[index]
      if (data && !(await holdsBytes(data, bytes))) {
        renamed.push({ ...file, filename: numberFileName(originalName, attempt) })
      } else stored[at] = { filename, isNew: !data }
    }
    waiting = renamed
  }
  invalidateMediaUrls(stored.filter(({ isNew }) => isNew).map(({ filename }) => filename))
  return stored
}

/** Stores the files whose names are free, and resolves with the data behind the names that are taken. */
function addUnderFreeNames(files: PackFile[]): Promise<(StoredBytes | undefined)[]> {
  return db.transaction('rw', db.media, async () => {
    const known = await Promise.all(files.map(({ filename }) => getMediaRecord(filename)))
    const free = files.filter((_, at) => !known[at])
    if (free.length > 0) {
      await db.media.bulkPut(
        free.map(({ filename, bytes, mimeType, createdAt = Date.now(), source }) => ({
          filename,
          data: new Blob([bytes]),
          mimeType,
          createdAt,
          ...(source !== undefined && { source }),
        })),
      )
    }
    return known.map((record) => record?.data)
  })
}

/** "cat.jpg" becomes "cat (2).jpg". */
function numberFileName(filename: string, number: number): string {
  return filename.replace(/(\.[^.]*)?$/, (extension) => ` (${number})${extension}`)
}

/** Deletes those of the files that no card names. The app's own recordings stay. */
export async function deleteUnnamedFiles(filenames: Iterable<string>): Promise<void> {
  const mediaMap = await readPackMediaMap()
  const fileOf = (name: string) => mediaMap.get(name) ?? name
  const unnamed = new Set(Array.from(filenames, fileOf))
  let lastId = 0
  while (unnamed.size > 0) {
    const cards = await db.cards.where('id').above(lastId).limit(CARDS_PER_READ).toArray()
    if (cards.length === 0) break
    for (const name of collectMediaRefs(cards)) unnamed.delete(fileOf(name))
    lastId = cards.at(-1)!.id
  }
  if (unnamed.size === 0) return
  await db.media
    .where('filename')
    .anyOf([...unnamed])
    .filter(({ source }) => source === undefined)
    .delete()
  invalidateMediaUrls([...unnamed])
}

/** File names by the number that cards of former versions call them. */
export async function readPackMediaMap(): Promise<Map<string, string>> {
  const entries = Object.entries(parseJsonRecord(await readSetting(SETTINGS.packMediaMap)) ?? {})
  return new Map(entries.filter((entry): entry is [string, string] => typeof entry[1] === 'string'))
}
