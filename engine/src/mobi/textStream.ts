import { TextParts } from './textParts'

interface Source {
  loadText: (index: number) => Promise<Uint8Array>
  numTextRecords: number
  /** Length of the whole text, when the book tells it. */
  length?: number
}

/**
 * The text of a KF8 book, unpacked from whichever end is nearer to what is asked for. Records follow
 * each other without offsets, so those in between must be unpacked too; all of them are kept.
 */
export class TextStream {
  readonly #source: Source
  readonly #head = new TextParts()
  readonly #tail = new TextParts()
  #headRecords = 0
  #tailRecords = 0
  /** One request at a time: the records of each part must arrive in order. */
  #last: Promise<unknown> = Promise.resolve()

  constructor(source: Source) {
    this.#source = source
  }

  /** The bytes from one offset to another; fewer when the text ends before. */
  read(start: number, end: number): Promise<Uint8Array<ArrayBuffer>> {
    const reading = this.#last.then(() => this.#read(start, end))
    this.#last = reading.catch(() => undefined)
    return reading
  }

  async #read(start: number, end: number): Promise<Uint8Array<ArrayBuffer>> {
    const { length = Number.POSITIVE_INFINITY } = this.#source
    const fromHead = end - this.#head.length
    // A length that cannot be right says nothing about the end.
    const fromTail = end > length ? Number.POSITIVE_INFINITY : length - this.#tail.length - start
    if (fromHead < 0 || fromHead < fromTail) {
      await this.#fillHead(end)
      return this.#head.slice(start, end)
    }
    await this.#fillTail(length - start)
    const tailStart = length - this.#tail.length
    return this.#tail.slice(start - tailStart, end - tailStart)
  }

  async #fillHead(length: number): Promise<void> {
    const { loadText, numTextRecords } = this.#source
    while (this.#head.length < length && this.#headRecords < numTextRecords) {
      this.#head.append(await loadText(this.#headRecords))
      this.#headRecords++
    }
  }

  async #fillTail(length: number): Promise<void> {
    const { loadText, numTextRecords } = this.#source
    while (this.#tail.length < length && this.#tailRecords < numTextRecords) {
      this.#tail.prepend(await loadText(numTextRecords - 1 - this.#tailRecords))
      this.#tailRecords++
    }
  }
}
