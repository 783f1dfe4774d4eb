import { fetchDictBytes, fetchDictFrom, isWholeDatabase } from './download'
import type { DictOpfsPool } from './filePool'

/** The dictionary that answers. */
export const STORED_FILE = 'dict.db'
/** A whole newer one, which takes its place at the next start. */
const NEXT_FILE = 'next.db'
/** A newer one on its way; the number tells versions apart. */
const PARTIAL_FILE = /^\/partial-\d+\.db$/
const HEADER_BYTES = 100

/** Puts a dictionary that was downloaded beside the stored one in its place. */
export function adoptNextFile(pool: DictOpfsPool): void {
  if (!pool.hasFile(NEXT_FILE)) return
  pool.xDelete(STORED_FILE)
  pool.renameFile(NEXT_FILE, STORED_FILE)
}

/** Keeps a dictionary for the next start; the stored one may still be in use. */
export function keepForNextStart(pool: DictOpfsPool, bytes: Uint8Array): void {
  const partial = `partial-${bytes.length}.db`
  startPartialFile(pool, partial)
  pool.writeFileBytes(partial, bytes)
  finishPartialFile(pool, partial)
}

/** Fetches the served dictionary for the next start, from where an earlier download broke off. */
export async function downloadForNextStart(pool: DictOpfsPool, servedSize: number): Promise<void> {
  if (servedSize <= 0) return keepForNextStart(pool, await fetchDictBytes())
  const partial = `partial-${servedSize}.db`
  if (!pool.hasFile(partial)) startPartialFile(pool, partial)
  // The app can end when the last byte has come. Asking for more would be refused at every start.
  if (pool.fileDataSize(partial) < servedSize) {
    await fetchDictFrom(pool.fileDataSize(partial), (chunk, offset) =>
      pool.writeFileBytes(partial, chunk, offset),
    )
  }
  if (!isWholeDatabase(pool.readFileStart(partial, HEADER_BYTES), pool.fileDataSize(partial))) {
    pool.xDelete(partial)
    throw new Error('dict fetch failed: not a whole database')
  }
  finishPartialFile(pool, partial)
}

function startPartialFile(pool: DictOpfsPool, name: string): void {
  for (const path of pool.paths().filter((held) => PARTIAL_FILE.test(held))) pool.xDelete(path)
  pool.createFile(name)
}

function finishPartialFile(pool: DictOpfsPool, name: string): void {
  pool.xDelete(NEXT_FILE)
  pool.renameFile(name, NEXT_FILE)
}
