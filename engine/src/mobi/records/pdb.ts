import { makeBlobReader, type ReadBytes, readMark } from '../../shared/files/blobReader'
import { type Field, readNumber, readStructure, type Structure } from '../structure'
import { PALMDOC_HEADER } from './headers'

const PDB_HEADER = {
  name: [0, 32, 'text'],
  type: [60, 4, 'text'],
  creator: [64, 4, 'text'],
  numRecords: [76, 2, 'number'],
} as const satisfies Record<string, Field>

const HEADER_LENGTH = 78
const LIST_ENTRY_LENGTH = 8
const MAGIC_LENGTH = 4

/** The container of a MOBI file: numbered records, each read when it is asked for. */
export class PDB {
  pdb!: Structure<typeof PDB_HEADER>
  #read!: ReadBytes
  /** Where each record starts, and where the last one ends. */
  #borders: number[] = []

  async open(file: Blob): Promise<unknown> {
    this.#read = await makeBlobReader(file)
    this.pdb = readStructure(PDB_HEADER, await this.#read(0, HEADER_LENGTH))
    const count = this.pdb.numRecords
    const list = await this.#read(HEADER_LENGTH, HEADER_LENGTH + count * LIST_ENTRY_LENGTH)
    const starts = Array.from({ length: count }, (_, i) => readNumber(list, i * LIST_ENTRY_LENGTH))
    this.#borders = [...starts, file.size]
    return undefined
  }

  async loadRecord(index: number): Promise<Uint8Array<ArrayBuffer>> {
    return this.#read(...this.#bordersOf(index))
  }

  /** The first four bytes of a record, which name its kind. */
  async loadMagic(index: number): Promise<string> {
    const [start, end] = this.#bordersOf(index)
    return new TextDecoder().decode(await this.#read(start, Math.min(end, start + MAGIC_LENGTH)))
  }

  #bordersOf(index: number): [start: number, end: number] {
    const start = this.#borders[index]
    const end = this.#borders[index + 1]
    if (start === undefined || end === undefined) {
      throw new RangeError('Record index out of bounds')
    }
    return [start, end]
  }
}

export async function isMOBI(file: Blob): Promise<boolean> {
  return (await readMark(file, 60, 68)) === 'BOOKMOBI'
}

/** How a book is encrypted; 0 when it is not. */
export async function getMobiEncryption(file: Blob): Promise<number> {
  const pdb = new PDB()
  await pdb.open(file)
  return readStructure(PALMDOC_HEADER, await pdb.loadRecord(0)).encryption
}
