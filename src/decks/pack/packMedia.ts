import { storeMediaFiles } from '../../db/database'
import { parseJsonRecord } from '../../utils/json'
import { throwIfAborted } from './cancellation'
import type { PackArchive } from './packArchive'
import { parseMediaEntries } from './protobuf'

/** File names by the number of their entry in the archive. */
export type ApkgMediaMap = Record<string, string>

/** One transaction per file would take most of an import's time. */
const BATCH_FILES = 50
const BATCH_BYTES = 8 * 1024 * 1024

const MIME_TYPES = new Map([
  ['mp3', 'audio/mpeg'],
  ['wav', 'audio/wav'],
  ['ogg', 'audio/ogg'],
  ['m4a', 'audio/mp4'],
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['svg', 'image/svg+xml'],
])

const NUMBERED_SOURCE = /\b(src=)(?:"(\d+)"|'(\d+)'|(\d+)(?=[\s>/]))/gi

/** Stores a pack's media files, in place of stored ones with the same names. */
export async function importApkgMedia(
  archive: PackArchive,
  signal?: AbortSignal,
  onStored?: (current: number, total: number) => void,
): Promise<ApkgMediaMap> {
  const map = await readMediaIndex(archive)
  throwIfAborted(signal)
  const members = Object.entries(map)
  let done = 0
  for (const batch of splitIntoBatches(members, archive)) {
    const files = await Promise.all(
      batch.map(async ([entry, filename]) => {
        const bytes = await archive.read(entry)
        return bytes ? [{ filename, bytes, mimeType: getMimeType(filename) }] : []
      }),
    )
    throwIfAborted(signal)
    await storeMediaFiles(files.flat())
    done += batch.length
    onStored?.(done, members.length)
  }
  return map
}

export function getMimeType(filename: string): string {
  const extension = /\.([^.]*)$/.exec(filename)?.[1] ?? ''
  return MIME_TYPES.get(extension.toLowerCase()) ?? 'application/octet-stream'
}

/** Puts file names in the place of `src` values that are entry numbers. */
export function rewriteMediaRefs(html: string, map: ApkgMediaMap): string {
  return html.replace(NUMBERED_SOURCE, (attribute, name, double, single, bare) => {
    const filename = map[double ?? single ?? bare]
    if (filename === undefined) return attribute
    const quote = single === undefined ? '"' : "'"
    return name + quote + filename.replace(/[%"'<>]/g, percentEncode) + quote
  })
}

function percentEncode(character: string): string {
  return `%${character.charCodeAt(0).toString(16).toUpperCase()}`
}

/** The index is JSON in older packs and protobuf in newer ones; failing both, numbers are names. */
async function readMediaIndex(archive: PackArchive): Promise<ApkgMediaMap> {
  const index = await archive.read('media')
  if (!index) return {}
  const json = parseJsonRecord(new TextDecoder().decode(index))
  if (json) {
    const named = Object.entries(json).filter(([, filename]) => typeof filename === 'string')
    return Object.fromEntries(named) as ApkgMediaMap
  }
  const names = parseMediaEntries(index)
  if (names.length > 0) return Object.fromEntries(names.entries())
  const numbered = archive.names.filter((name) => /^\d+$/.test(name))
  return Object.fromEntries(numbered.map((name) => [name, name]))
}

function* splitIntoBatches(members: [entry: string, filename: string][], archive: PackArchive) {
  let batch: typeof members = []
  let bytes = 0
  for (const member of members) {
    batch.push(member)
    bytes += archive.sizeOf(member[0])
    if (batch.length < BATCH_FILES && bytes < BATCH_BYTES) continue
    yield batch
    batch = []
    bytes = 0
  }
  if (batch.length > 0) yield batch
}
