import type { BookMetadata } from '../shared/book'
import { decodeCharacterReferences } from '../shared/markup/characterReferences'
import { KF8 } from './kf8'
import { MOBI6 } from './mobi6'
import { getNCX, type NcxItem } from './ncx'
import { decoderOf } from './records/codePages'
import { getFont, type Unzlib } from './records/font'
import { type Headers, readHeaders } from './records/headers'
import { huffcdic } from './records/huffcdic'
import { decompressPalmDOC } from './records/palmDoc'
import { PDB } from './records/pdb'
import { trailingEntryRemover } from './records/trailingEntries'
import { isPresent } from './structure'

export { isMOBI } from './records/pdb'

export interface MobiMetadata extends BookMetadata {
  author?: string[]
  publisher: string
  published?: string
  description: string
  subject?: string[]
  rights: string
  contributor?: string[]
}

/** Sound and film records begin with a header of this length. */
const MEDIA_HEADER_LENGTH = 12

/**
 * Opens MOBI files. A combined file holds a book twice: its KF8 part is taken when it can be read.
 * The book object reads text, pictures and contents through its opener.
 */
export class MOBI extends PDB {
  headers!: Headers
  readonly #unzlib?: Unzlib
  /** Where the opened part begins; the record numbers it uses itself count from there. */
  #start = 0
  /** The pictures are shared by both parts, and count from the beginning of the file. */
  #resourceStart = 0
  #decoder!: TextDecoder
  #unpack!: (packed: Uint8Array) => Uint8Array
  #removeTrailingEntries!: (record: Uint8Array) => Uint8Array

  constructor({ unzlib }: { unzlib?: Unzlib } = {}) {
    super()
    this.#unzlib = unzlib
  }

  override async open(file: Blob): Promise<KF8 | MOBI6> {
    await super.open(file)
    const headers = readHeaders(await super.loadRecord(0))
    this.#resourceStart = headers.mobi.resourceStart
    const boundary = headers.exth?.boundary
    if (!headers.kf8 && isPresent(boundary)) {
      try {
        const second = readHeaders(await super.loadRecord(boundary))
        if (!second.kf8) throw new Error('Missing KF8 header')
        return await this.#openPart(second, boundary)
      } catch (error) {
        console.warn(error)
        console.warn('Failed to open KF8; falling back to MOBI')
      }
    }
    return this.#openPart(headers, 0)
  }

  decode(bytes: Uint8Array): string {
    return this.#decoder.decode(bytes)
  }

  encode(text: string): Uint8Array<ArrayBuffer> {
    return new TextEncoder().encode(text)
  }

  override loadRecord(index: number): Promise<Uint8Array<ArrayBuffer>> {
    return super.loadRecord(this.#start + index)
  }

  override loadMagic(index: number): Promise<string> {
    return super.loadMagic(this.#start + index)
  }

  /** The bytes of a piece of the book's text, counted from 0. */
  async loadText(index: number): Promise<Uint8Array> {
    return this.#unpack(this.#removeTrailingEntries(await this.loadRecord(index + 1)))
  }

  /** A picture, font, sound or film, counted from 0. */
  async loadResource(index: number): Promise<Uint8Array> {
    const record = await super.loadRecord(this.#resourceStart + index)
    const magic = new TextDecoder().decode(record.subarray(0, 4))
    if (magic === 'FONT') return getFont(record, this.#unzlib)
    return magic === 'VIDE' || magic === 'AUDI' ? record.subarray(MEDIA_HEADER_LENGTH) : record
  }

  /** The contents of the opened part; nothing when it has none. */
  async getNCX(): Promise<NcxItem[] | undefined> {
    const { indx } = this.headers.mobi
    return isPresent(indx) ? getNCX(indx, (index) => this.loadRecord(index)) : undefined
  }

  getMetadata(): MobiMetadata {
    const { mobi, exth = {} } = this.headers
    const decode = (text = '') => decodeCharacterReferences(text)
    return {
      identifier: String(mobi.uid),
      title: decode(exth.title || this.decode(mobi.title)),
      author: exth.creator?.map(decode),
      publisher: decode(exth.publisher),
      language: exth.language ?? mobi.language,
      published: exth.date,
      description: decode(exth.description),
      subject: exth.subject?.map(decode),
      rights: decode(exth.rights),
      contributor: exth.contributor,
    }
  }

  async getCover(): Promise<Blob | undefined> {
    const { coverOffset, thumbnailOffset } = this.headers.exth ?? {}
    const index = [coverOffset, thumbnailOffset].find(isPresent)
    if (index === undefined) return undefined
    try {
      return new Blob([(await this.loadResource(index)) as Uint8Array<ArrayBuffer>])
    } catch (error) {
      console.warn('Failed to load the cover', error)
      return undefined
    }
  }

  async #openPart(headers: Headers, start: number): Promise<KF8 | MOBI6> {
    const { mobi, kf8 } = headers
    this.headers = headers
    this.#start = start
    this.#decoder = decoderOf(mobi.encoding)
    this.#unpack = await this.#chooseDecompression()
    this.#removeTrailingEntries = trailingEntryRemover(mobi.trailingFlags)
    return kf8 ? new KF8(this, kf8).init() : new MOBI6(this).init()
  }

  async #chooseDecompression(): Promise<(packed: Uint8Array) => Uint8Array> {
    const { palmdoc, mobi } = this.headers
    switch (palmdoc.compression) {
      case 1:
        return (text) => text
      case 2:
        return decompressPalmDOC
      case 17480:
        return huffcdic(mobi, (index) => this.loadRecord(index))
      default:
        throw new Error('Unknown compression type')
    }
  }
}
