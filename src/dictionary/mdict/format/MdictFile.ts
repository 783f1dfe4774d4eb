import type { ByteSource } from './byteSource'
import { type MdictHeader, type MdictKind, readHeader } from './mdictHeader'
import { type Keyword, type RecordBlock, readIndex } from './mdictIndex'
import { unpackBlock } from './packedBlock'

/** Orders the keys and drives every search; it tells letter case apart. */
const compareKeys = new Intl.Collator('en').compare

/**
 * An opened `.mdx` (headwords to HTML) or `.mdd` (paths to files). All keys stay in memory; a record
 * is read from the file, with its one block, when it is asked for.
 */
export class MdictFile {
  readonly header: MdictHeader
  /** Sorted by text. */
  readonly keywords: readonly Keyword[]
  readonly #recordBlocks: readonly RecordBlock[]
  readonly #read: ByteSource

  constructor(read: ByteSource, kind: MdictKind) {
    this.#read = read
    this.header = readHeader(read, kind)
    const { keywords, recordBlocks } = readIndex(read, this.header)
    // Real headwords often end in a blank.
    if (kind === 'mdx') for (const keyword of keywords) keyword.text = keyword.text.trim()
    this.keywords = keywords.sort((a, b) => compareKeys(a.text, b.text))
    this.#recordBlocks = recordBlocks
  }

  /** The record of a key, or null; of a key that stands twice, the first. */
  locate(key: string): Uint8Array | null {
    const keyword = this.#firstFrom(key)
    return keyword && compareKeys(keyword.text, key) === 0 ? this.#recordOf(keyword) : null
  }

  /** A headword's definition, without the zero that ends it in the file. */
  lookup(word: string): string | null {
    const record = this.locate(word)
    return record && this.header.decoder.decode(record).replace(/\0+$/, '')
  }

  /** The keys with this beginning, from the one key block where they begin. */
  prefix(beginning: string): string[] {
    const block = this.#firstFrom(beginning)?.keyBlock
    return this.keywords
      .filter(({ keyBlock, text }) => keyBlock === block && text.startsWith(beginning))
      .map(({ text }) => text)
  }

  #firstFrom(key: string): Keyword | undefined {
    return this.keywords[countLeading(this.keywords, ({ text }) => compareKeys(text, key) < 0)]
  }

  #recordOf({ start, end }: Keyword): Uint8Array | null {
    const block =
      this.#recordBlocks[countLeading(this.#recordBlocks, (each) => each.start <= start) - 1]
    if (!block) return null
    const records = unpackBlock(this.#read(block.offset, block.packedSize), block.size)
    return records.subarray(start - block.start, Math.max(start, end) - block.start)
  }
}

/** Binary search in a list whose matching items all stand before the others. */
function countLeading<Item>(items: readonly Item[], matches: (item: Item) => boolean): number {
  let low = 0
  let high = items.length
  while (low < high) {
    const middle = (low + high) >>> 1
    if (matches(items[middle]!)) low = middle + 1
    else high = middle
  }
  return low
}
