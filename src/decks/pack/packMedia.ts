import { addPackFiles, type PackFile, type StoredFile } from '../../db/database'
import { parseJsonRecord } from '../../utils/json'
import { encodeFileName } from '../../utils/markup/mediaNames'
import { throwIfAborted } from './cancellation'
import type { PackArchive } from './packArchive'
import { parseMediaEntries } from './protobuf'

/** File names by the number of their entry in the archive. */
export type ApkgMediaMap = Record<string, string>

/** One transaction per file would take most of an import's time. Bytes are counted unpacked. */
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

/**
 * Stores those of a pack's media files that its new cards name. Resolves with the new names of
 * files whose own was taken, by the names in the pack.
 */
export async function importApkgMedia(
  archive: PackArchive,
  map: ApkgMediaMap,
  wanted: ReadonlySet<string>,
  signal?: AbortSignal,
  onStored?: (files: StoredFile[], current: number, total: number) => void,
): Promise<Map<string, string>> {
  const newNames = new Map<string, string>()
  // By name, since an index may list one twice.
  const entryByName = new Map(Object.entries(map).map(([entry, filename]) => [filename, entry]))
  const members = [...entryByName].filter(([filename]) => wanted.has(filename))
  let batch: PackFile[] = []
  let batchBytes = 0
  for (const [at, [filename, entry]] of members.entries()) {
    throwIfAborted(signal)
    const bytes = await archive.read(entry)
    if (bytes) batch.push({ filename, bytes, mimeType: getMimeType(filename) })
    batchBytes += bytes?.length ?? 0
    const isLast = at === members.length - 1
    if (!isLast && batch.length < BATCH_FILES && batchBytes < BATCH_BYTES) continue
    const stored = await addPackFiles(batch)
    for (const [index, file] of batch.entries())
      newNames.set(file.filename, stored[index]!.filename)
    onStored?.(stored, at + 1, members.length)
    batch = []
    batchBytes = 0
  }
  return new Map([...newNames].filter(([name, newName]) => name !== newName))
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
    return name + quote + encodeFileName(filename) + quote
  })
}

/** The index is JSON in older packs and protobuf in newer ones; failing both, numbers are names. */
export async function readMediaIndex(archive: PackArchive): Promise<ApkgMediaMap> {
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
