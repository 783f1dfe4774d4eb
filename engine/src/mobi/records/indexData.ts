/*
 * Reads a tagged index into a list of named entries and a map of texts. getIndexData takes the tag
 * table from the header record, then walks the text records and the entry records, and readEntry
 * uses the tag table to tell which values belong to which tag. One work counter, raised through
 * spend, is shared by all these steps, so an index that asks for too much ends in an error.
 */
import { type Field, readNumber, readStructure } from '../structure'
import { decoderOf } from './codePages'
import type { LoadRecord } from './huffcdic'
import { getVarLen } from './variableNumbers'

interface IndexData {
  table: IndexEntry[]
  /** Texts by their place among the records of texts. */
  cncx: Map<number, string>
}

export interface IndexEntry {
  name: string
  /** The values of each tag, by tag number. */
  tagMap: Map<number, number[]>
}

const INDX_HEADER = {
  magic: [0, 4, 'text'],
  length: [4, 4, 'number'],
  idxt: [20, 4, 'number'],
  numRecords: [24, 4, 'number'],
  encoding: [28, 4, 'number'],
  numCncx: [52, 4, 'number'],
} as const satisfies Record<string, Field>

const TAGX_HEADER = {
  magic: [0, 4, 'text'],
  length: [4, 4, 'number'],
  numControlBytes: [8, 4, 'number'],
} as const satisfies Record<string, Field>

const TAGX_START = 12
/** Texts of the k-th record of texts have keys from k times this on. */
const KEYS_PER_RECORD = 0x10000
/** Bytes, tags and values of the largest index; crafted tables could keep the reader busy for hours. */
const MOST_WORK = 1 << 24

/** A tag, or the end of a control byte. */
interface TagDefinition {
  tag: number
  valuesPerOccurrence: number
  mask: number
  endsControlByte: boolean
}

interface TagTable {
  definitions: TagDefinition[]
  numControlBytes: number
}

/** Reads an index whole: its header record, the records of entries and the records of texts. */
export async function getIndexData(first: number, loadRecord: LoadRecord): Promise<IndexData> {
  let work = 0
  // Counts bytes loaded, tag definitions visited and numbers read against one limit for the whole
  // index.
  const spend: Spend = (amount) => {
    work += amount
    if (work > MOST_WORK) throw new Error('An index of the book is damaged')
  }
  const load = async (index: number) => {
    const record = await loadRecord(index)
    spend(record.length)
    return record
  }
  const record = await load(first)
  const { length, numRecords, encoding, numCncx } = readHeader(record)
  const tags = readTagTable(record.subarray(length))

  const cncx: IndexData['cncx'] = new Map()
  for (let i = 0; i < numCncx; i++) {
    // Texts stand behind the entries: with first at 100 and 3 entry records, entries are in 101 to
    // 103 and texts start at 104.
    const texts = readTexts(await load(first + numRecords + 1 + i), decoderOf(encoding))
    for (const [offset, text] of texts) cncx.set(i * KEYS_PER_RECORD + offset, text)
  }
  const table: IndexEntry[] = []
  for (let i = 0; i < numRecords; i++) {
    const entries = await load(first + 1 + i)
    const { idxt, numRecords: count } = readHeader(entries)
    for (let j = 0; j < count; j++) {
      // In an entry record numRecords counts entries, and their 2-byte offsets begin 4 bytes
      // behind idxt.
      const offset = readNumber(entries, idxt + 4 + 2 * j, 2)
      table.push(readEntry(entries, offset, tags, spend))
    }
  }
  return { table, cncx }
}

type Spend = (amount: number) => void

function readHeader(record: Uint8Array) {
  const header = readStructure(INDX_HEADER, record)
  if (header.magic !== 'INDX') throw new Error('Invalid INDX record')
  return header
}

function readTagTable(section: Uint8Array): TagTable {
  const { magic, length, numControlBytes } = readStructure(TAGX_HEADER, section)
  if (magic !== 'TAGX') throw new Error('Invalid TAGX section')
  const definitions: TagDefinition[] = []
  for (let offset = TAGX_START; offset + 4 <= Math.min(length, section.length); offset += 4) {
    const [tag = 0, valuesPerOccurrence = 0, mask = 0, end = 0] = section.subarray(offset)
    definitions.push({ tag, valuesPerOccurrence, mask, endsControlByte: (end & 1) === 1 })
  }
  return { definitions, numControlBytes }
}

function* readTexts(record: Uint8Array, decoder: TextDecoder): Generator<[number, string]> {
  for (let offset = 0; offset < record.length; ) {
    const { value, length } = getVarLen(record, offset)
    const start = offset + length
    // The key is the place of the length prefix, not of the text itself.
    yield [offset, decoder.decode(record.subarray(start, start + value))]
    offset = start + value
  }
}

function readEntry(
  record: Uint8Array,
  offset: number,
  { definitions, numControlBytes }: TagTable,
  spend: Spend,
): IndexEntry {
  const nameEnd = offset + 1 + readNumber(record, offset, 1)
  const name = new TextDecoder().decode(record.subarray(offset + 1, nameEnd))
  let position = nameEnd + numControlBytes
  const next = () => {
    spend(1)
    const { value, length } = getVarLen(record, position)
    position += length
    return value
  }

  let control = nameEnd
  // Two passes are needed: the byte lengths of all tags stand together before the first value, so
  // they must be read before any value is.
  const amounts: { tag: number; values?: number; bytes?: number }[] = []
  for (const { tag, valuesPerOccurrence, mask, endsControlByte } of definitions) {
    spend(1)
    if (endsControlByte) {
      control++
      continue
    }
    // With mask 0x0c, a control byte of 0x08 means 2 occurrences, so 4 values at 2 per occurrence.
    // If both bits are set, the count does not fit and a length in bytes follows instead.
    const bits = (record[control] ?? 0) & mask
    if (bits === mask && hasSeveralBits(mask)) amounts.push({ tag, bytes: next() })
    else {
      const occurrences = bits === mask ? 1 : bits >> trailingZeros(mask)
      amounts.push({ tag, values: occurrences * valuesPerOccurrence })
    }
  }

  const tagMap: IndexEntry['tagMap'] = new Map()
  for (const { tag, values = 0, bytes = 0 } of amounts) {
    const list: number[] = []
    while (list.length < values) list.push(next())
    // Behind the end of the record getVarLen advances by 0, so without this bound the loop would
    // run on until spend throws.
    const end = Math.min(position + bytes, record.length)
    while (position < end) list.push(next())
    tagMap.set(tag, list)
  }
  return { name, tagMap }
}

function hasSeveralBits(mask: number): boolean {
  return (mask & (mask - 1)) !== 0
}

/**
 * Isolates the lowest set bit: 0x0c leaves 4, whose 29 leading zeros give 2.
 */
function trailingZeros(mask: number): number {
  return 31 - Math.clz32(mask & -mask)
}
