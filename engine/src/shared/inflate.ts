import { Inflate } from 'fflate'

/** Input is inflated in steps of this size, so that a file that swells is noticed early. */
const STEP = 64 * 1024

/** Inflates raw deflated bytes piece by piece; `take` throws when it has had enough. */
export async function inflate(
  packed: Uint8Array<ArrayBuffer>,
  take: (piece: Uint8Array) => void,
): Promise<void> {
  const platform = platformInflater()
  if (platform) return inflateWith(platform, packed, take)
  const stream = new Inflate(take)
  for (let at = 0; at < packed.length; at += STEP) {
    stream.push(packed.subarray(at, at + STEP), at + STEP >= packed.length)
  }
}

/** Several times faster than a script, but older web views have none, or none for this format. */
function platformInflater(): DecompressionStream | undefined {
  try {
    return new DecompressionStream('deflate-raw')
  } catch {
    return undefined
  }
}

async function inflateWith(
  { readable, writable }: DecompressionStream,
  packed: Uint8Array<ArrayBuffer>,
  take: (piece: Uint8Array) => void,
): Promise<void> {
  const writer = writable.getWriter()
  const write = async () => {
    for (let at = 0; at < packed.length; at += STEP) {
      await writer.write(packed.subarray(at, at + STEP))
    }
    await writer.close()
  }
  // Whatever goes wrong here reaches the reader as well.
  write().catch(() => undefined)
  const reader = readable.getReader()
  try {
    for (let next = await reader.read(); !next.done; next = await reader.read()) take(next.value)
  } catch (error) {
    reader.cancel().catch(() => undefined)
    throw error
  }
}
