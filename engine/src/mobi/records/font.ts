import { type Field, readStructure } from '../structure'

/** Inflates a zlib stream; fails on damaged data. */
export type Unzlib = (bytes: Uint8Array) => Uint8Array

const FONT_HEADER = {
  flags: [8, 4, 'number'],
  dataStart: [12, 4, 'number'],
  keyLength: [16, 4, 'number'],
  keyStart: [20, 4, 'number'],
} as const satisfies Record<string, Field>

const COMPRESSED = 1
const OBFUSCATED = 2

/** The font file in a font record; one that cannot be inflated comes back as it is. */
export async function getFont(record: Uint8Array, unzlib?: Unzlib): Promise<Uint8Array> {
  const { flags, dataStart, keyLength, keyStart } = readStructure(FONT_HEADER, record)
  const data = record.slice(dataStart)
  if (flags & OBFUSCATED) reveal(data, record.subarray(keyStart, keyStart + keyLength))
  if (!(flags & COMPRESSED)) return data
  try {
    if (!unzlib) throw new Error('Nothing to inflate it with')
    return unzlib(data)
  } catch (error) {
    console.warn(error)
    console.warn('Failed to decompress font')
    return data
  }
}

function reveal(data: Uint8Array, key: Uint8Array): void {
  if (!key.length) return
  const length = Math.min(data.length, key.length === 16 ? 1024 : 1040)
  for (let i = 0; i < length; i++) data[i]! ^= key[i % key.length]!
}
