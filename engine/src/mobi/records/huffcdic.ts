import { type Field, readNumber, readStructure } from '../structure'
import type { MobiHeader } from './headers'
import { TextOutput } from './textOutput'

export type LoadRecord = (index: number) => Promise<Uint8Array>

const HUFF_HEADER = {
  magic: [0, 4, 'text'],
  offset1: [8, 4, 'number'],
  offset2: [12, 4, 'number'],
} as const satisfies Record<string, Field>

const CDIC_HEADER = {
  magic: [0, 4, 'text'],
  length: [4, 4, 'number'],
  numEntries: [8, 4, 'number'],
  codeLength: [12, 4, 'number'],
} as const satisfies Record<string, Field>

const LONGEST_CODE = 32
const DEEPEST_NESTING = 32
/** Far beyond any real dictionary, which lists its entries by 16-bit offsets. */
const LARGEST_DICTIONARY = 1 << 20

interface CodeTables {
  /** By the next eight bits: whether the code ends within them, its least length and greatest code. */
  start: { isWhole: boolean; length: number; max: number }[]
  /** By code length. */
  min: number[]
  max: number[]
}

interface Phrase {
  bytes: Uint8Array
  /** Whether the bytes are text; else they are packed like the book's text itself. */
  isText: boolean
  isOpen?: boolean
}

/** Loads the code tables and the dictionary of a book and makes the function that unpacks its text. */
export async function huffcdic(
  { huffcdic: first, numHuffcdic }: Pick<MobiHeader, 'huffcdic' | 'numHuffcdic'>,
  loadRecord: LoadRecord,
): Promise<(packed: Uint8Array) => Uint8Array> {
  const tables = readTables(await loadRecord(first))
  const phrases: Phrase[] = []
  for (let i = 1; i < numHuffcdic; i++) addPhrases(phrases, await loadRecord(first + i))

  const unpack = (packed: Uint8Array, depth = 0): Uint8Array => {
    if (depth > DEEPEST_NESTING) throw new Error('The dictionary of the book is damaged')
    const output = new TextOutput()
    for (const index of readCodes(packed, tables)) {
      const phrase = phrases[index]
      if (!phrase || phrase.isOpen) throw new Error('The dictionary of the book is damaged')
      if (!phrase.isText) {
        phrase.isOpen = true
        phrase.bytes = unpack(phrase.bytes, depth + 1)
        phrase.isText = true
        phrase.isOpen = false
      }
      output.append(phrase.bytes)
    }
    return output.finish()
  }
  return (packed) => unpack(packed)
}

function readTables(record: Uint8Array): CodeTables {
  const { magic, offset1, offset2 } = readStructure(HUFF_HEADER, record)
  if (magic !== 'HUFF') throw new Error('Invalid HUFF record')
  const start = Array.from({ length: 256 }, (_, i) => {
    const entry = readNumber(record, offset1 + i * 4)
    return { isWhole: (entry & 0x80) !== 0, length: entry & 0x1f, max: entry >>> 8 }
  })
  const column = (offset: number) => [
    0,
    ...Array.from({ length: LONGEST_CODE }, (_, i) => readNumber(record, offset2 + i * 8 + offset)),
  ]
  return { start, min: column(0), max: column(4) }
}

function addPhrases(phrases: Phrase[], record: Uint8Array): void {
  const { magic, length: body, numEntries, codeLength } = readStructure(CDIC_HEADER, record)
  if (magic !== 'CDIC' || numEntries > LARGEST_DICTIONARY) throw new Error('Invalid CDIC record')
  const count = Math.min(2 ** codeLength, numEntries - phrases.length)
  for (let i = 0; i < count; i++) {
    const start = body + readNumber(record, body + i * 2, 2)
    const word = readNumber(record, start, 2)
    const bytes = record.subarray(start + 2, start + 2 + (word & 0x7fff))
    phrases.push({ bytes, isText: (word & 0x8000) !== 0 })
  }
}

/** The dictionary indexes that packed bits stand for. Bits left over at the end are no code. */
function readCodes(packed: Uint8Array, { start, min, max }: CodeTables): number[] {
  const indexes: number[] = []
  // The last codes are looked up together with some zeros behind them.
  const bytes = new Uint8Array(packed.length + 5)
  bytes.set(packed)
  const end = packed.length * 8
  for (let position = 0; position < end; ) {
    const bits = bitsAt(bytes, position)
    const code = start[bits >>> 24]!
    let { length } = code
    let greatest = code.max
    if (!code.isWhole) {
      while (length > 0 && length <= LONGEST_CODE && top(bits, length) < min[length]!) length++
      greatest = max[length] ?? 0
    }
    position += length
    if (position > end) break
    if (length === 0 || length > LONGEST_CODE) throw new Error('The text of the book is damaged')
    indexes.push(greatest - top(bits, length))
  }
  return indexes
}

function top(bits: number, length: number): number {
  return bits >>> (32 - length)
}

/** The 32 bits from a bit position on. */
function bitsAt(bytes: Uint8Array, position: number): number {
  const i = position >>> 3
  const shift = position & 7
  const bits = (bytes[i]! << 24) | (bytes[i + 1]! << 16) | (bytes[i + 2]! << 8) | bytes[i + 3]!
  return ((bits << shift) | (bytes[i + 4]! >>> (8 - shift))) >>> 0
}
