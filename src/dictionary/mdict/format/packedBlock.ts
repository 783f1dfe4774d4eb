import { Unzlib } from 'fflate'
import { decompressLzo1x } from './lzo1x'
import { ripemd128 } from './ripemd128'

/** Four bytes name the compression, four hold a checksum. */
const PREFIX_BYTES = 8
/** Neither compression packs better than about 1000 to 1; a size beyond that is not believed. */
const BEST_RATIO = 1100
/** Bounds what one step of inflating can produce before its size is checked. */
const INFLATE_STEP_BYTES = 16_384

/** The contents of a key block, a record block or the key index, which may not exceed `size`. */
export function unpackBlock(block: Uint8Array, size: number): Uint8Array {
  const type = Array.from(block.subarray(0, 4), (byte) => byte.toString(16).padStart(2, '0')).join(
    '',
  )
  const payload = block.subarray(PREFIX_BYTES)
  const limit = Math.min(size, payload.length * BEST_RATIO)
  if (type === '00000000') return payload
  if (type === '01000000') return decompressLzo1x(payload, limit)
  if (type === '02000000') return inflate(payload, limit)
  throw new Error(`cannot determine the compress type: ${type}`)
}

/** Undoes the scrambling of the key index in a file marked `Encrypted="2"`. */
export function decipherKeyIndex(block: Uint8Array): Uint8Array {
  const key = keyIndexKey(block)
  const plain = block.slice()
  let previous = 0x36
  for (const [i, byte] of block.subarray(PREFIX_BYTES).entries()) {
    plain[PREFIX_BYTES + i] = ((byte >> 4) | (byte << 4)) ^ previous ^ i ^ key[i % key.length]!
    previous = byte
  }
  return plain
}

export function keyIndexKey(block: Uint8Array): Uint8Array {
  return ripemd128(Uint8Array.of(...block.subarray(4, PREFIX_BYTES), 0x95, 0x36, 0, 0))
}

function inflate(payload: Uint8Array, limit: number): Uint8Array {
  const output = new Uint8Array(limit)
  let written = 0
  const stream = new Unzlib((piece) => {
    if (written + piece.length > limit) throw new Error('zlib: output overrun')
    output.set(piece, written)
    written += piece.length
  })
  for (let from = 0; from < payload.length; from += INFLATE_STEP_BYTES) {
    const to = from + INFLATE_STEP_BYTES
    stream.push(payload.subarray(from, to), to >= payload.length)
  }
  return output.subarray(0, written)
}
