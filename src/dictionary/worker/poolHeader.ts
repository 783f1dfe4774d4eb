import * as SQLite from 'wa-sqlite/src/sqlite-constants.js'

/** A file of the origin-private file system, opened for synchronous access in a worker. */
export interface SyncAccessHandle {
  read: (buffer: Uint8Array, options: { at: number }) => number
  write: (buffer: Uint8Array, options: { at: number }) => number
  truncate: (size: number) => void
  getSize: () => number
  flush: () => void
  close: () => void
}

/** TypeScript's own types of the page lack what only workers may call. */
export type PoolFileHandle = FileSystemFileHandle & {
  createSyncAccessHandle: () => Promise<SyncAccessHandle>
}

// A pool file begins with the path that it holds (zero-filled), the flags with which that path was
// created, and a digest of both. The held file's own bytes follow at DATA_OFFSET.
const FLAGS_OFFSET = 512
const DIGEST_OFFSET = 516
const HEADER_SIZE = 524
export const DATA_OFFSET = 4096

const LASTING_FILE_TYPES =
  SQLite.SQLITE_OPEN_MAIN_DB |
  SQLite.SQLITE_OPEN_MAIN_JOURNAL |
  SQLite.SQLITE_OPEN_SUPER_JOURNAL |
  SQLite.SQLITE_OPEN_WAL

/** The path that a pool file holds. Any other file is marked as free, unless it is so already. */
export function readPoolHeader(file: SyncAccessHandle): string {
  const header = new Uint8Array(HEADER_SIZE)
  file.read(header, { at: 0 })
  const path = heldPath(header)
  const isFree = !header[0] && isIntact(header) && file.getSize() === DATA_OFFSET
  if (!path && !isFree) writePoolHeader(file, '', 0)
  return path
}

/** Empty for a file that is free, is damaged or was only temporary. */
export function heldPath(header: Uint8Array): string {
  const flags = new DataView(header.buffer).getUint32(FLAGS_OFFSET)
  const isLasting = flags & LASTING_FILE_TYPES && !(flags & SQLite.SQLITE_OPEN_DELETEONCLOSE)
  if (!isLasting || !isIntact(header)) return ''
  return new TextDecoder().decode(header.subarray(0, header.indexOf(0)))
}

/** An empty path marks the file as free and gives up its data. */
export function writePoolHeader(file: SyncAccessHandle, path: string, flags: number): void {
  const encodedPath = new TextEncoder().encode(path)
  if (encodedPath.length >= FLAGS_OFFSET) throw new Error('path too long')
  const header = new Uint8Array(HEADER_SIZE)
  header.set(encodedPath)
  const view = new DataView(header.buffer)
  view.setUint32(FLAGS_OFFSET, flags)
  for (const [i, value] of headerDigest(header).entries()) {
    view.setUint32(DIGEST_OFFSET + 4 * i, value, true)
  }
  file.write(header, { at: 0 })
  if (!path) file.truncate(DATA_OFFSET)
  file.flush()
}

function isIntact(header: Uint8Array): boolean {
  const view = new DataView(header.buffer)
  return headerDigest(header).every(
    (value, i) => value === view.getUint32(DIGEST_OFFSET + 4 * i, true),
  )
}

/** Tells a header that was written whole from one that was cut off. Stored files depend on it. */
function headerDigest(header: Uint8Array): [number, number] {
  if (!header[0]) return [0xfecc5f80, 0xaccec037]
  let a = 0xdeadbeef
  let b = 0x41c6ce57
  for (const byte of header.subarray(0, DIGEST_OFFSET)) {
    a = Math.imul(a ^ byte, 0x9e3779b1)
    b = Math.imul(b ^ byte, 0x5f356495)
  }
  const mix = (x: number, y: number) =>
    Math.imul(x ^ (x >>> 16), 0x85ebca6b) ^ Math.imul(y ^ (y >>> 13), 0xc2b2ae35)
  a = mix(a, b)
  b = mix(b, a)
  return [a >>> 0, b >>> 0]
}
