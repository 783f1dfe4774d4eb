/*
 * Turns the first record of a book into typed header objects. readHeaders checks the MOBI mark,
 * takes the end of the header from its own length field and reads the MOBI and KF8 tables only up
 * to that end, so fields that a shorter header lacks come back as 0 or as the missing reference.
 * The EXTH block is parsed from the same end on, and the KF8 table is applied from version 8 up.
 */
import { type Field, readNumber, readStructure, type Structure } from '../structure'
import { type Exth, getEXTH } from './exth'
import { languageTag } from './languages'

export const PALMDOC_HEADER = {
  compression: [0, 2, 'number'],
  numTextRecords: [8, 2, 'number'],
  recordSize: [10, 2, 'number'],
  encryption: [12, 2, 'number'],
} as const satisfies Record<string, Field>

/**
 * Offsets count from the start of the record, not from the mark at 16, so they apply to the whole
 * record.
 */
const MOBI_HEADER = {
  magic: [16, 4, 'text'],
  length: [20, 4, 'number'],
  type: [24, 4, 'number'],
  encoding: [28, 4, 'number'],
  uid: [32, 4, 'number'],
  version: [36, 4, 'number'],
  titleOffset: [84, 4, 'number'],
  titleLength: [88, 4, 'number'],
  localeRegion: [94, 1, 'number'],
  localeLanguage: [95, 1, 'number'],
  resourceStart: [108, 4, 'reference'],
  huffcdic: [112, 4, 'reference'],
  numHuffcdic: [116, 4, 'number'],
  exthFlag: [128, 4, 'number'],
  trailingFlags: [240, 4, 'number'],
  indx: [244, 4, 'reference'],
} as const satisfies Record<string, Field>

const KF8_HEADER = {
  resourceStart: [108, 4, 'reference'],
  fdst: [192, 4, 'reference'],
  numFdst: [196, 4, 'number'],
  frag: [248, 4, 'reference'],
  skel: [252, 4, 'reference'],
  guide: [260, 4, 'reference'],
} as const satisfies Record<string, Field>

/** The MOBI header and the fields behind it count from here. */
const MOBI_START = 16
const HAS_EXTH = 0x40

export type PalmDocHeader = Structure<typeof PALMDOC_HEADER>
export type Kf8Header = Structure<typeof KF8_HEADER>

export interface MobiHeader extends Structure<typeof MOBI_HEADER> {
  /** Still in the book's code page. */
  title: Uint8Array
  language?: string
}

export interface Headers {
  palmdoc: PalmDocHeader
  mobi: MobiHeader
  exth?: Exth
  kf8?: Kf8Header
}

/** Reads the first record of a book, or of the KF8 part of a combined file. */
export function readHeaders(record: Uint8Array): Headers {
  const { magic } = readStructure({ magic: MOBI_HEADER.magic }, record)
  if (magic !== 'MOBI') throw new Error('Missing MOBI header')
  // Older headers are shorter: what stands behind them is no header field.
  const end = MOBI_START + readNumber(record, MOBI_HEADER.length[0])
  // A length of 232 puts the end at 248: indx, in bytes 244 to 247, is still read, while frag at
  // 248 counts as missing.
  const fields = readStructure(MOBI_HEADER, record, end)
  const { titleOffset, titleLength, localeLanguage, localeRegion, exthFlag, encoding } = fields
  return {
    palmdoc: readStructure(PALMDOC_HEADER, record),
    mobi: {
      ...fields,
      title: record.subarray(titleOffset, titleOffset + titleLength),
      language: languageTag(localeLanguage, localeRegion >> 2),
    },
    exth: exthFlag & HAS_EXTH ? getEXTH(record.subarray(end), encoding) : undefined,
    kf8: fields.version >= 8 ? readStructure(KF8_HEADER, record, end) : undefined,
  }
}
