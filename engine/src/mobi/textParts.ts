import { joinBytes } from '../shared/files/joinBytes'

/** Few books reach a hundredth of this; a small crafted file can pretend to any length. */
const LARGEST_TEXT = 256 * 1024 * 1024

/** Consecutive pieces of a book's text, in order. */
export class TextParts {
  length = 0
  readonly #parts: Uint8Array[] = []

  append(part: Uint8Array): void {
    this.#count(part)
    this.#parts.push(part)
  }

  prepend(part: Uint8Array): void {
    this.#count(part)
    this.#parts.unshift(part)
  }

  /** The bytes from one place to another, as far as they exist. */
  slice(start = 0, end = this.length): Uint8Array<ArrayBuffer> {
    const pieces: Uint8Array[] = []
    let offset = 0
    for (const part of this.#parts) {
      if (offset >= end) break
      const piece = part.subarray(Math.max(0, start - offset), Math.max(0, end - offset))
      if (piece.length) pieces.push(piece)
      offset += part.length
    }
    return joinBytes(pieces)
  }

  #count(part: Uint8Array): void {
    this.length += part.length
    if (this.length > LARGEST_TEXT) throw new Error('The book file holds text that is too large')
  }
}
