import { Inflate, Unzlib } from 'fflate'
import { joinBytes } from './joinBytes'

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
  // An error here reaches the reading side as well.
  write().catch(() => undefined)
  const reader = readable.getReader()
  try {
    for (let next = await reader.read(); !next.done; next = await reader.read()) take(next.value)
  } catch (error) {
    reader.cancel().catch(() => undefined)
    throw error
  }
}

/** The largest fonts, with all Chinese characters in them, have half of this. */
const LARGEST_FONT = 64 * 1024 * 1024

/** Inflates the zlib stream of a font at once; fails when it is damaged or swells beyond any font. */
export function inflateFont(packed: Uint8Array): Uint8Array<ArrayBuffer> {
  const pieces: Uint8Array[] = []
  let length = 0
  const stream = new Unzlib((piece) => {
    length += piece.length
    if (length > LARGEST_FONT) throw new Error('A font of the book is too large')
    pieces.push(piece)
  })
  let at = 0
  // The last piece must hold the whole checksum.
  for (; packed.length - at > 2 * STEP; at += STEP) stream.push(packed.subarray(at, at + STEP))
  stream.push(packed.subarray(at), true)
  return joinBytes(pieces)
}
