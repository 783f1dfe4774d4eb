/*
 * Looks up words in a StarDict dictionary by way of its binary index, whose offsets and sizes lead
 * into the DictZip data. A synonym takes one step more: its number is a position in the main
 * index, from which the entry is then read. Information, data and index can be loaded in any
 * order, but a word that is found needs all three. Unlike the dictd reader, a lookup waits for the
 * bytes of its entries, and one that fails rejects the whole lookup.
 */
import { type Inflate, openDictZip, type ReadEntry } from './dictZip'
import { findWord, loaded, type WordIndex } from './wordIndex'

interface StarDictEntry {
  word: string
  /** The letter says what the bytes are: "m" plain text, "h" markup and so on. */
  data: [type: string, bytes: Uint8Array][]
}

const LONGEST_WORD = 255

export class StarDict {
  /** Keys and values of the information file. */
  ifo: Record<string, string> = Object.create(null)
  #read: ReadEntry | undefined
  #index: WordIndex | undefined
  #synonyms: WordIndex | undefined

  async loadIfo(file: Blob): Promise<void> {
    // Without a prototype, a key from the file cannot meet an inherited property.
    const ifo: Record<string, string> = Object.create(null)
    for (const line of (await file.text()).split(/\r?\n/)) {
      const equals = line.indexOf('=')
      if (equals >= 0) ifo[line.slice(0, equals)] = line.slice(equals + 1)
    }
    this.ifo = ifo
  }

  async loadDict(file: Blob, inflate: Inflate): Promise<void> {
    this.#read = await openDictZip(file, inflate)
  }

  async loadIdx(file: Blob): Promise<void> {
    this.#index = await readIndex(file, true)
  }

  /** Dictionaries without synonyms come without the file. */
  async loadSyn(file?: Blob | null): Promise<void> {
    if (file) this.#synonyms = await readIndex(file, false)
  }

  lookup(query: string): Promise<StarDictEntry[]> {
    // The search is handed over as a function so that an index not yet loaded rejects the promise
    // instead of throwing at the caller.
    return this.#readEntries(() => findWord(loaded(this.#index, 'index'), query))
  }

  /** The entries that a word is a synonym of. */
  synonyms(query: string): Promise<StarDictEntry[]> {
    return this.#readEntries(() => {
      const synonyms = loaded(this.#synonyms, 'synonym file')
      return findWord(synonyms, query).map((position) => synonyms.offsets[position]!)
    })
  }

  async #readEntries(find: () => number[]): Promise<StarDictEntry[]> {
    const read = loaded(this.#read, 'data')
    const index = loaded(this.#index, 'index')
    return Promise.all(
      find().map(async (position) => {
        // Checked for each entry found, so a query without a match gives an empty list whatever
        // the type.
        const type = this.ifo.sametypesequence
        if (type?.length !== 1) throw new Error('Entries of several types are not supported')
        const size = index.sizes[position]
        if (size === undefined) throw new Error('Synonym of an entry that does not exist')
        const bytes = await read(index.offsets[position]!, size)
        return { word: index.wordAt(position), data: [[type, bytes]] }
      }),
    )
  }
}

/** Headwords end with a zero byte; then come one number, or two where entries have sizes. */
async function readIndex(file: Blob, hasSizes: boolean): Promise<WordIndex> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  const view = new DataView(bytes.buffer)
  const words: [start: number, end: number][] = []
  const offsets: number[] = []
  const sizes: number[] = []
  for (let start = 0; start < bytes.length; ) {
    // The window holds the longest word and its zero byte. Without a zero in it, indexOf gives -1
    // and the end falls before the start.
    const end = bytes.subarray(start, start + LONGEST_WORD + 1).indexOf(0) + start
    if (end < start) throw new Error('Word too big')
    words.push([start, end])
    offsets.push(view.getUint32(end + 1))
    if (hasSizes) sizes.push(view.getUint32(end + 5))
    // For "cat" at 0 the zero byte is at 3, the offset at 4 and the size at 8, so the next word
    // starts at 12, or at 8 without sizes.
    start = end + (hasSizes ? 9 : 5)
  }
  const decoder = new TextDecoder()
  // Words are decoded only when asked for, which keeps the bytes of the whole file in memory.
  const wordAt = (position: number) => decoder.decode(bytes.subarray(...words[position]!))
  return { length: words.length, wordAt, offsets, sizes }
}
