import Dexie from 'dexie'
import type { StoredBytes } from './records'

export async function bookDataToArrayBuffer(data: StoredBytes): Promise<ArrayBuffer> {
  return data instanceof Blob ? data.arrayBuffer() : data
}

/**
 * Copies a record's file for a change of that record: WebKit can't read a blob any more once the
 * record that it came from was written again with it. A transaction that calls this stays open.
 */
export async function copyStoredBytes(data: StoredBytes): Promise<Blob> {
  return new Blob([await Dexie.waitFor(bookDataToArrayBuffer(data))])
}

/** Reads the stored file only when it is as long as the other. */
export async function holdsBytes(data: StoredBytes, bytes: Uint8Array): Promise<boolean> {
  if (byteLengthOf(data) !== bytes.length) return false
  const stored = new Uint8Array(await bookDataToArrayBuffer(data))
  return bytes.every((byte, at) => byte === stored[at])
}

export function byteLengthOf(data: StoredBytes | undefined): number {
  if (!data) return 0
  return data instanceof Blob ? data.size : data.byteLength
}
