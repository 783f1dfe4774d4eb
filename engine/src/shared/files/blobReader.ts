/** Most books are smaller; at once in memory they open several times faster than piece by piece. */
const LARGEST_IN_MEMORY = 16 * 1024 * 1024
/** Every reading of a file costs much the same up to this size. */
const BLOCK = 256 * 1024

/** Gives the bytes from one place in a file to another, fewer at its end. */
export type ReadBytes = (start: number, end: number) => Promise<Uint8Array<ArrayBuffer>>

/** Telling a book's format and opening it share one reading of the file. */
const readers = new WeakMap<Blob, Promise<ReadBytes>>()

export function makeBlobReader(file: Blob): Promise<ReadBytes> {
  const reader = readers.get(file) ?? openReader(file)
  readers.set(file, reader)
  return reader
}

/** A few bytes as text, for the marks by which formats are known. */
export async function readMark(file: Blob, start: number, end: number): Promise<string> {
  const read = await makeBlobReader(file)
  return new TextDecoder().decode(await read(start, end))
}

async function openReader(file: Blob): Promise<ReadBytes> {
  const read: ReadBytes = async (start, end) =>
    new Uint8Array(await file.slice(start, end).arrayBuffer())
  if (file.size > LARGEST_IN_MEMORY) return inBlocks(read)
  const bytes = await read(0, file.size)
  return async (start, end) => bytes.subarray(start, end)
}

/** Keeps what follows the place that was read last, because it is mostly asked for next. */
function inBlocks(read: ReadBytes): ReadBytes {
  let block = { start: 0, end: 0, bytes: Promise.resolve(new Uint8Array()) }
  return async (start, end) => {
    if (end - start > BLOCK) return read(start, end)
    if (start < block.start || end > block.end) {
      block = { start, end: start + BLOCK, bytes: read(start, start + BLOCK) }
    }
    const { start: from, bytes } = block
    return (await bytes).subarray(start - from, end - from)
  }
}
