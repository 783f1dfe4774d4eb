/*
 * Writes a pool header into a fake file held in memory and reads it back, to check which files
 * keep their path and data and which are freed. A last case pins the exact bytes of flags and
 * digest, since files already stored must remain readable.
 */
import { expect, test } from 'vitest'
import { DATA_OFFSET, readPoolHeader, writePoolHeader } from '../poolHeader'

const MAIN_DB = 0x100
const DELETE_ON_CLOSE = 8
const TEMP_DB = 0x200

/** A pool file that holds ten bytes under a path. */
function heldFile(flags: number) {
  const bytes = new Uint8Array(DATA_OFFSET + 10)
  // The size is tracked apart from the bytes, so truncating changes only what `getSize` reports.
  let size = bytes.length
  const file = {
    read(buffer: Uint8Array, { at }: { at: number }) {
      buffer.set(bytes.subarray(at, at + buffer.length))
      return buffer.length
    },
    write(buffer: Uint8Array, { at }: { at: number }) {
      bytes.set(buffer, at)
      return buffer.length
    },
    truncate(newSize: number) {
      size = newSize
    },
    getSize: () => size,
    flush() {},
    close() {},
  }
  writePoolHeader(file, '/dict.db', flags)
  return { file, bytes }
}

test.each([
  ['a database keeps its path and data', MAIN_DB, false, '/dict.db', 10],
  ['a header that was cut off frees the file', MAIN_DB, true, '', 0],
  ['so does a file to be deleted on close', MAIN_DB | DELETE_ON_CLOSE, false, '', 0],
  ['so does a temporary file', TEMP_DB, false, '', 0],
])('%s', (_, flags, isCutOff, path, dataSize) => {
  const { file, bytes } = heldFile(flags)
  // The digest fills bytes 516 to 523, so this wipes its second half and leaves path and flags
  // intact.
  if (isCutOff) bytes.fill(0, 520)
  // The header must be read first: reading is what truncates a freed file, and the size is taken
  // after it.
  expect([readPoolHeader(file), file.getSize() - DATA_OFFSET]).toEqual([path, dataSize])
})

test('flags and digest keep the form that stored files have', () => {
  const { bytes } = heldFile(MAIN_DB | 6)
  // The first four bytes are the flags, highest byte first: 0x100 | 6 is 00000106. The other eight
  // are the digest.
  expect(Buffer.from(bytes.subarray(512, 524)).toString('hex')).toBe('0000010632f1e925f244e738')
})
