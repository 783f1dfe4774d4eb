import { joinBytes } from '../../../engine/src/shared/files/joinBytes'
import { fetchWithTimeout, longBodyChunks, readLongBody } from '../../utils/network/request'

const DICTIONARY_URL = '/dictionaries/dict.sqlite'

const SIZE_TIMEOUT_MS = 4000

const SQLITE_MAGIC = 'SQLite format 3\0'

/** The size of the served dictionary, or -1 when the server can't be asked. */
export async function fetchDictSize(): Promise<number> {
  try {
    const init = { method: 'HEAD', cache: 'no-store' } as const
    const response = await fetchWithTimeout(DICTIONARY_URL, init, SIZE_TIMEOUT_MS)
    const size = Number(response.headers.get('Content-Length'))
    return response.ok && Number.isFinite(size) ? size : -1
  } catch {
    return -1
  }
}

/** Rejects anything but a whole database, so that an error page never replaces the stored one. */
export async function fetchDictBytes(): Promise<Uint8Array> {
  const response = await fetchWithTimeout(DICTIONARY_URL, { cache: 'no-store' })
  if (!response.ok) throw new Error(`dict fetch failed: ${response.status}`)
  const bytes = joinBytes(await readLongBody(response))
  if (!isWholeDatabase(bytes, bytes.length)) {
    throw new Error('dict fetch failed: not a whole database')
  }
  return bytes
}

/**
 * Hands over the served dictionary as it comes, from an offset on. A server that can't begin there
 * begins anew.
 */
export async function fetchDictFrom(
  wantedOffset: number,
  write: (chunk: Uint8Array, offset: number) => void,
): Promise<void> {
  const headers = wantedOffset > 0 ? { Range: `bytes=${wantedOffset}-` } : undefined
  const response = await fetchWithTimeout(DICTIONARY_URL, { cache: 'no-store', headers })
  if (!response.ok) throw new Error(`dict fetch failed: ${response.status}`)
  let offset = response.status === 206 ? wantedOffset : 0
  for await (const chunk of longBodyChunks(response)) {
    write(chunk, offset)
    offset += chunk.length
  }
}

/** A database's header states its page size and its number of pages. */
export function isWholeDatabase(start: Uint8Array, size: number): boolean {
  const magic = new TextDecoder().decode(start.subarray(0, SQLITE_MAGIC.length))
  if (start.length < 100 || magic !== SQLITE_MAGIC) return false
  const header = new DataView(start.buffer)
  return size >= header.getUint16(16) * header.getUint32(28)
}
