/*
 * Reads the list of typed entries that describes a book into one object with named fields. A table
 * maps each known type number to a field and a way of reading it, and getEXTH walks the entries by
 * their own lengths. Unknown types are passed over, and a damaged entry ends the walk with what
 * was read before it.
 */
import { type Field, readNumber, readStructure } from '../structure'
import { decoderOf } from './codePages'

/** What a book says about itself, beyond the fixed header fields. */
export interface Exth {
  creator?: string[]
  publisher?: string
  description?: string
  isbn?: string
  subject?: string[]
  date?: string
  contributor?: string[]
  rights?: string
  subjectCode?: string[]
  source?: string[]
  asin?: string
  /** Record at which the KF8 part of a combined file begins. */
  boundary?: number
  fixedLayout?: string
  numResources?: number
  originalResolution?: string
  zeroGutter?: string
  zeroMargin?: string
  coverURI?: string
  regionMagnification?: string
  /**
   * Like the thumbnail's, this is an index for loadResource, counted from the first resource
   * record.
   */
  coverOffset?: number
  thumbnailOffset?: number
  title?: string
  language?: string[]
  pageProgressionDirection?: string
}

type Kind = 'text' | 'texts' | 'number'

/**
 * The kind has to fit the type declared in Exth, since the values are collected as unknown and the
 * compiler does not compare them. Repeated entries add up for texts; for the other kinds the last
 * one wins.
 */
const EXTH_RECORD_TYPE = new Map<number, readonly [keyof Exth, Kind]>([
  [100, ['creator', 'texts']],
  [101, ['publisher', 'text']],
  [103, ['description', 'text']],
  [104, ['isbn', 'text']],
  [105, ['subject', 'texts']],
  [106, ['date', 'text']],
  [108, ['contributor', 'texts']],
  [109, ['rights', 'text']],
  [110, ['subjectCode', 'texts']],
  [112, ['source', 'texts']],
  [113, ['asin', 'text']],
  [121, ['boundary', 'number']],
  [122, ['fixedLayout', 'text']],
  [125, ['numResources', 'number']],
  [126, ['originalResolution', 'text']],
  [127, ['zeroGutter', 'text']],
  [128, ['zeroMargin', 'text']],
  [129, ['coverURI', 'text']],
  [132, ['regionMagnification', 'text']],
  [201, ['coverOffset', 'number']],
  [202, ['thumbnailOffset', 'number']],
  [503, ['title', 'text']],
  [524, ['language', 'texts']],
  [527, ['pageProgressionDirection', 'text']],
])

const EXTH_HEADER = {
  magic: [0, 4, 'text'],
  count: [8, 4, 'number'],
} as const satisfies Record<string, Field>

const FIRST_ENTRY = 12
/** Type and length, which the length of an entry includes. */
const ENTRY_HEAD = 8

/** Reads the entries as far as they are whole: a wrong count or length ends the list. */
export function getEXTH(bytes: Uint8Array, encoding: number): Exth {
  const { magic, count } = readStructure(EXTH_HEADER, bytes)
  if (magic !== 'EXTH') throw new Error('Invalid EXTH header')
  const decoder = decoderOf(encoding)
  const values: Record<string, unknown> = {}
  let offset = FIRST_ENTRY
  for (let i = 0; i < count && offset + ENTRY_HEAD <= bytes.length; i++) {
    const length = readNumber(bytes, offset + 4)
    const end = offset + length
    // A length below 8 cannot even cover the entry's own head, and 0 would leave the offset where
    // it is for as long as the count lasts.
    if (length < ENTRY_HEAD || end > bytes.length) break
    const [name, kind] = EXTH_RECORD_TYPE.get(readNumber(bytes, offset)) ?? []
    const data = bytes.subarray(offset + ENTRY_HEAD, end)
    if (name && kind === 'texts') {
      const texts = values[name] as string[] | undefined
      if (texts) texts.push(decoder.decode(data))
      else values[name] = [decoder.decode(data)]
    } else if (name && kind === 'text') values[name] = decoder.decode(data)
    else if (name && data.length > 0) values[name] = readNumber(data, 0, data.length)
    // Unknown types advance as well. An entry of length 9 at offset 12 has one byte of data at 20,
    // and the next entry begins at 21.
    offset = end
  }
  return values
}
