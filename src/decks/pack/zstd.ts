import { Decompress } from 'fzstd'

type Bytes = Uint8Array<ArrayBuffer>

/** A few bytes can claim any size; no collection or media file needs more. */
const LARGEST_OUTPUT = 100 * 1024 * 1024
const FRAME_MAGIC = [0x28, 0xb5, 0x2f, 0xfd]

function isZstdFrame(bytes: Uint8Array): boolean {
  return FRAME_MAGIC.every((byte, at) => bytes[at] === byte)
}

/** Null for bytes that are no frame, are damaged, or unpack to nothing or to too much. */
export function zstdDecompress(bytes: Uint8Array): Bytes | null {
  if (!isZstdFrame(bytes)) return null
  const blocks: Uint8Array[] = []
  let length = 0
  try {
    if (windowSizeOf(bytes) > LARGEST_OUTPUT) return null
    new Decompress((block) => {
      length += block.length
      if (length > LARGEST_OUTPUT) throw new RangeError('Zstandard output is too large')
      blocks.push(block)
    }).push(bytes, true)
  } catch {
    return null
  }
  const output = new Uint8Array(length)
  let offset = 0
  for (const block of blocks) {
    output.set(block, offset)
    offset += block.length
  }
  return length > 0 && !isZstdFrame(output) ? output : null
}

/** What the decoder allocates before it reads any data (RFC 8878, "Frame_Header"). */
function windowSizeOf(frame: Uint8Array): number {
  const descriptor = frame[4]!
  const isSingleSegment = descriptor & 0x20
  if (!isSingleSegment) return 2 ** (10 + (frame[5]! >> 3)) * (1 + (frame[5]! & 7) / 8)
  const start = 5 + [0, 1, 2, 4][descriptor & 3]!
  const contentSize = frame.subarray(start, start + 2 ** (descriptor >> 6))
  return contentSize.reduceRight((size, byte) => size * 256 + byte, 0)
}
