/** Text records hold about 4 KB; a crafted one could swell until it fills the memory. */
const LARGEST_RECORD = 1024 * 1024

/** Collects the decompressed bytes of one text record. */
export class TextOutput {
  #bytes = new Uint8Array(8192)
  #length = 0

  push(byte: number): void {
    this.#reserve(1)
    this.#bytes[this.#length++] = byte
  }

  append(bytes: Uint8Array): void {
    this.#reserve(bytes.length)
    // Most pieces are words, for which a loop is much faster than the platform's copying.
    const output = this.#bytes
    const start = this.#length
    const count = bytes.length
    for (let i = 0; i < count; i++) output[start + i] = bytes[i]!
    this.#length = start + count
  }

  /** Repeats what stands so many bytes back, which may run into the bytes it writes. */
  repeat(distance: number, count: number): void {
    this.#reserve(count)
    const bytes = this.#bytes
    for (let i = 0; i < count; i++, this.#length++) {
      bytes[this.#length] = distance > 0 ? (bytes[this.#length - distance] ?? 0) : 0
    }
  }

  finish(): Uint8Array<ArrayBuffer> {
    return this.#bytes.slice(0, this.#length)
  }

  #reserve(count: number): void {
    const length = this.#length + count
    if (length > LARGEST_RECORD) throw new Error('The book file holds text that is too large')
    if (length <= this.#bytes.length) return
    const larger = new Uint8Array(Math.max(length, this.#bytes.length * 2))
    larger.set(this.#bytes)
    this.#bytes = larger
  }
}
