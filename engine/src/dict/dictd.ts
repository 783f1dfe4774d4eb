/*
 * Looks up words in a dictd dictionary, made of a tab-separated text index and a DictZip data
 * file. Both must be loaded, in either order, before a lookup. The index keeps the order of its
 * file, on which the binary search depends. A lookup resolves without waiting for the data: each
 * entry carries its own promise, which can fail alone.
 */
import { type Inflate, openDictZip, type ReadEntry } from './dictZip'
import { findWord, loaded, type WordIndex } from './wordIndex'

interface DictdEntry {
  word: string
  /** "m" for plain text, and its bytes, which are still being read. */
  data: [type: 'm', bytes: Promise<Uint8Array>]
}

export class DictdDict {
  #read: ReadEntry | undefined
  #index: WordIndex | undefined

  async loadDict(file: Blob, inflate: Inflate): Promise<void> {
    this.#read = await openDictZip(file, inflate)
  }

  async loadIdx(file: Blob): Promise<void> {
    // The empty piece after a final line break has no offset and would be refused.
    const lines = (await file.text()).split('\n').filter(Boolean)
    const fields = lines.map((line) => line.split('\t'))
    this.#index = {
      length: fields.length,
      wordAt: (position) => fields[position]![0]!,
      offsets: fields.map(([, offset]) => decodeNumber(offset)),
      sizes: fields.map(([, , size]) => decodeNumber(size)),
    }
  }

  async lookup(query: string): Promise<DictdEntry[]> {
    const read = loaded(this.#read, 'data')
    const index = loaded(this.#index, 'index')
    return findWord(index, query).map((position) => ({
      word: index.wordAt(position),
      data: ['m', read(index.offsets[position]!, index.sizes[position]!)],
    }))
  }
}

/** Numbers are written to the base 64, highest digit first. */
function decodeNumber(text: string | undefined): number {
  if (text === undefined) throw new Error('Dictionary index line is cut short')
  // "Ck" gives 2 * 64 + 36 = 164.
  return [...text].reduce((number, digit) => number * 64 + digitValue(digit), 0)
}

/** "A" to "Z", "a" to "z", "0" to "9", "+" and "/" stand for 0 to 63. */
function digitValue(digit: string): number {
  if (digit === '+') return 62
  if (digit === '/') return 63
  const code = digit.charCodeAt(0)
  // Plus and slash also have codes below 58, so they must be dealt with before this.
  if (code < 58) return code + 4
  return code < 91 ? code - 65 : code - 71
}
