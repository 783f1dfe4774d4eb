/*
 * Gives random access to a gzip file whose extra field lists the packed size of each chunk.
 * Opening it reads only the header and turns those sizes into file positions; the reader that it
 * returns then fetches and inflates just the chunks that an entry touches. Inflating is left to
 * the caller's function, which gets one chunk at a time, in order.
 */
import { joinBytes } from '../shared/files/joinBytes'

/** Inflates one chunk of raw DEFLATE data. */
export type Inflate = (chunk: Uint8Array) => Uint8Array | Promise<Uint8Array>

/** Reads a stretch of the uncompressed data. */
export type ReadEntry = (offset: number, size: number) => Promise<Uint8Array>

const FLAGS = { headerChecksum: 2, extra: 4, name: 8, comment: 16 }
/**
 * Ten bytes of plain gzip header and two for the length of the extra field.
 */
const FIXED_HEADER = 12
/** Name and comment of a file have to end within this many bytes. */
const LONGEST_TEXTS = 512

/** Opens gzip data that was compressed in chunks of equal length, so that any place can be read alone. */
export async function openDictZip(file: Blob, inflate: Inflate): Promise<ReadEntry> {
  const header = await readView(file, 0, FIXED_HEADER)
  if (header.getUint16(0) !== 0x1f8b || header.getUint8(2) !== 8) {
    throw new Error('Not a DictZip file')
  }
  const flags = header.getUint8(3)
  if (!(flags & FLAGS.extra)) throw new Error('Missing FEXTRA flag')
  const textsStart = FIXED_HEADER + header.getUint16(10, true)
  const extra = await readView(file, FIXED_HEADER, textsStart)
  if (extra.getUint16(0) !== 0x5241) throw new Error('Subfield ID should be RA')
  if (extra.getUint16(4, true) !== 1) throw new Error('Unsupported version')
  const chunkLength = extra.getUint16(6, true)
  const chunkCount = extra.getUint16(8, true)

  const dataStart = textsStart + (await lengthOfTexts(file, textsStart, flags))
  // One position more than there are chunks, so that the end of the last chunk is known too.
  const starts = [dataStart]
  for (let chunk = 0; chunk < chunkCount; chunk += 1) {
    starts.push(starts[chunk]! + extra.getUint16(10 + chunk * 2, true))
  }

  return async (offset, size) => {
    if (!size) return new Uint8Array()
    const first = Math.floor(offset / chunkLength)
    const last = Math.floor((offset + size - 1) / chunkLength)
    // The negated test also refuses NaN, which a chunk length of zero can give.
    if (!(last < chunkCount)) throw new Error('Dictionary entry lies beyond the data')
    const packed = await readBytes(file, starts[first]!, starts[last + 1]!)
    const chunks: Uint8Array[] = []
    for (let chunk = first; chunk <= last; chunk += 1) {
      const start = starts[chunk]! - starts[first]!
      chunks.push(await inflate(packed.subarray(start, starts[chunk + 1]! - starts[first]!)))
    }
    // With chunks of 1000 bytes, offset 2500 and size 700 need chunks 2 and 3; the entry is bytes
    // 500 to 1199 of the two joined.
    const skipped = offset - first * chunkLength
    return joinBytes(chunks).subarray(skipped, skipped + size)
  }
}

async function lengthOfTexts(file: Blob, start: number, flags: number): Promise<number> {
  const bytes = await readBytes(file, start, start + LONGEST_TEXTS)
  let length = 0
  for (const flag of [FLAGS.name, FLAGS.comment]) {
    if (!(flags & flag)) continue
    // The comment, if there is one, begins after the zero byte that ends the name.
    const end = bytes.indexOf(0, length)
    if (end < 0) throw new Error('Header too long')
    length = end + 1
  }
  return flags & FLAGS.headerChecksum ? length + 2 : length
}

async function readView(file: Blob, start: number, end: number): Promise<DataView> {
  return new DataView(await file.slice(start, end).arrayBuffer())
}

async function readBytes(file: Blob, start: number, end: number): Promise<Uint8Array> {
  return new Uint8Array(await file.slice(start, end).arrayBuffer())
}
