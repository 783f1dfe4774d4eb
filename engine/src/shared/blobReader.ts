/** Most books are smaller; at once in memory they open several times faster than piece by piece. */
const LARGEST_IN_MEMORY = 16 * 1024 * 1024

/** Gives the bytes from one place in a file to another, fewer at its end. */
export type ReadBytes = (start: number, end: number) => Promise<Uint8Array<ArrayBuffer>>

export async function makeBlobReader(file: Blob): Promise<ReadBytes> {
  if (file.size > LARGEST_IN_MEMORY) {
    return async (start, end) => new Uint8Array(await file.slice(start, end).arrayBuffer())
  }
  const bytes = new Uint8Array(await file.arrayBuffer())
  return async (start, end) => bytes.subarray(start, end)
}
