/*
 * Turns the part of a dictionary file between header and records into a list of keys and a list of
 * record blocks. One file position is shared by all steps through `take`, so the key section must
 * be read in full before the record section, and each stretch exactly once. Sizes and counts that
 * the file states twice are compared, and a mismatch throws. The records themselves stay packed;
 * only their places are worked out, by adding up the block sizes.
 */
import { LOCKED_FILE } from '../mdictProtocol'
import { ByteCursor, type ByteSource, NOT_A_WHOLE_FILE } from './byteSource'
import type { MdictHeader } from './mdictHeader'
import { decipherKeyIndex, unpackBlock } from './packedBlock'

/** A key, and where its record lies in the record blocks once they are unpacked and joined. */
export interface Keyword {
  text: string
  start: number
  end: number
  /**
   * The position of the key block, counted from zero, from which this key was read.
   */
  keyBlock: number
}

interface BlockSizes {
  packedSize: number
  size: number
}

export interface RecordBlock extends BlockSizes {
  /** In the file. */
  offset: number
  /** In the unpacked records. */
  start: number
}

interface MdictIndex {
  /** In file order. */
  keywords: Keyword[]
  recordBlocks: RecordBlock[]
}

/** Reads the next bytes of the file. */
type Take = (length: number) => Uint8Array

/** Reads everything between the header and the records. */
export function readIndex(read: ByteSource, header: MdictHeader): MdictIndex {
  if (header.encryption & 1) throw new Error(LOCKED_FILE)
  let position = header.end
  const take: Take = (length) => {
    // The position moves by the full length even if the file ends sooner and fewer bytes come
    // back.
    position += length
    return read(position - length, length)
  }

  const keywords = readKeywords(take, header)
  const blocks = readRecordBlockSizes(take, header, keywords.length)
  let start = 0
  // Both reads above have left the position at the first record block. With packed sizes of 100
  // and 80 and unpacked sizes of 300 and 200, the second block lies 100 bytes further in the file
  // and starts at 300 in the records.
  const recordBlocks = blocks.map((sizes) => {
    const block = { ...sizes, offset: position, start }
    position += sizes.packedSize
    start += sizes.size
    return block
  })
  // A file that was cut off among its records would otherwise open, and then miss words.
  if (read(position - 1, 1).length === 0) throw new Error(NOT_A_WHOLE_FILE)

  // A record reaches to the start of the next one, and the last to the end of all records. Starts
  // of 0, 120 and 300 in 450 bytes give ends of 120, 300 and 450.
  for (const [i, keyword] of keywords.entries()) keyword.end = keywords[i + 1]?.start ?? start
  return { keywords, recordBlocks }
}

function readKeywords(take: Take, header: MdictHeader): Keyword[] {
  const { isVersion2, numberWidth, unitSize, decoder } = header
  // Version 2 has five numbers of 8 bytes and 4 more bytes that are passed over; before it there
  // are four numbers of 4 bytes, without the unpacked index size.
  const numbers = new ByteCursor(take(isVersion2 ? 44 : 16))
  const blockCount = numbers.number(numberWidth)
  const keyCount = numbers.number(numberWidth)
  const indexSize = isVersion2 ? numbers.number(numberWidth) : 0
  const indexPackedSize = numbers.number(numberWidth)
  const blocksPackedSize = numbers.number(numberWidth)

  const stored = take(indexPackedSize)
  const index = isVersion2
    ? unpackKeyIndex(stored, { packedSize: indexPackedSize, size: indexSize }, header)
    : stored
  const blocks = readKeyBlockSizes(new ByteCursor(index), blockCount, header)
  assert(totalPackedSize(blocks) === blocksPackedSize, 'size of the key blocks')

  const keywords: Keyword[] = []
  for (const [keyBlock, { packedSize, size }] of blocks.entries()) {
    const entries = new ByteCursor(unpackBlock(take(packedSize), size))
    // An entry needs more than its number, so a shorter remainder ends the block.
    while (entries.remaining > numberWidth) {
      const start = entries.number(numberWidth)
      const text = entries.terminated(unitSize)
      // Only a missing terminator ends the block here; an empty key is an empty array, which is
      // truthy, and is kept. Keys lost this way show up in the count below.
      if (!text) break
      keywords.push({ text: decoder.decode(text), start, end: start, keyBlock })
    }
  }
  if (keywords.length !== keyCount) {
    throw new Error(
      `key list length: ${keywords.length} should equal to key entries num: ${keyCount}`,
    )
  }
  return keywords
}

function unpackKeyIndex(
  stored: Uint8Array,
  { packedSize, size }: BlockSizes,
  header: MdictHeader,
): Uint8Array {
  if (stored.length !== packedSize) {
    throw new Error(
      `key_block_info keyInfoPackedSize ${packedSize} should equal to key-info buffer length ${stored.length}`,
    )
  }
  const index = unpackBlock(header.encryption === 2 ? decipherKeyIndex(stored) : stored, size)
  // Unpacking stops a result that is too long only for compressed data, and accepts a shorter one,
  // so the exact size is checked here.
  if (index.length !== size) {
    throw new Error(
      `key_block_info keyInfoUnpackSize  ${size} should equal to keyInfoBuffUnpacked buffer length ${index.length}`,
    )
  }
  return index
}

function readKeyBlockSizes(
  index: ByteCursor,
  blockCount: number,
  header: MdictHeader,
): BlockSizes[] {
  const { isVersion2, numberWidth, unitSize } = header
  // The length counts units of text and is 1 byte wide, or 2 from version 2 on, where it leaves
  // out the terminator. A length of 5 in UTF-16 then skips (5 + 1) * 2 = 12 bytes.
  const skipKey = () =>
    index.skip((index.number(numberWidth / 4) + (isVersion2 ? 1 : 0)) * unitSize)
  const blocks: BlockSizes[] = []
  while (blocks.length < blockCount) {
    if (index.remaining === 0)
      throw new Error('the num_key_info_list should equals to key_block_info_list')
    // The block's number of keys, and its first and last key: all keys are read anyway.
    index.skip(numberWidth)
    skipKey()
    skipKey()
    blocks.push(readSizes(index, numberWidth))
  }
  return blocks
}

function readRecordBlockSizes(
  take: Take,
  { numberWidth }: MdictHeader,
  keyCount: number,
): BlockSizes[] {
  const numbers = new ByteCursor(take(4 * numberWidth))
  const blockCount = numbers.number(numberWidth)
  // Each key has one record, so both sections must state the same count.
  assert(numbers.number(numberWidth) === keyCount, 'number of records')
  const indexSize = numbers.number(numberWidth)
  assert(indexSize === blockCount * 2 * numberWidth, 'size of the record index')

  const index = new ByteCursor(take(indexSize))
  const blocks: BlockSizes[] = []
  while (blocks.length < blockCount) blocks.push(readSizes(index, numberWidth))
  // The fourth number of the section's head is read only now; the cursor still stands before it.
  assert(totalPackedSize(blocks) === numbers.number(numberWidth), 'size of the record blocks')
  return blocks
}

function readSizes(index: ByteCursor, numberWidth: number): BlockSizes {
  return { packedSize: index.number(numberWidth), size: index.number(numberWidth) }
}

function totalPackedSize(blocks: BlockSizes[]): number {
  return blocks.reduce((sum, { packedSize }) => sum + packedSize, 0)
}

function assert(holds: boolean, subject: string): void {
  if (!holds) throw new Error(`Assertion failed: ${subject}`)
}
