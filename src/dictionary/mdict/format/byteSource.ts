/** Reads a stretch of a file, cut short at its end. */
export type ByteSource = (offset: number, length: number) => Uint8Array<ArrayBuffer>

export const NOT_A_WHOLE_FILE = '文件不完整，或不是 MDict 词典'

declare const FileReaderSync: (new () => { readAsArrayBuffer(blob: Blob): ArrayBuffer }) | undefined

export function syncBlobReader(file: Blob): ByteSource {
  if (typeof FileReaderSync === 'undefined')
    throw new Error('MDict files must be parsed inside a worker')
  const reader = new FileReaderSync()
  return (offset, length) =>
    new Uint8Array(reader.readAsArrayBuffer(file.slice(offset, offset + length)))
}

/** Walks through bytes whose numbers are unsigned and big-endian; reading past their end fails. */
export class ByteCursor {
  #position = 0

  constructor(private readonly bytes: Uint8Array) {}

  get remaining(): number {
    return this.bytes.length - this.#position
  }

  skip(length: number): void {
    if (length > this.remaining) throw new Error(NOT_A_WHOLE_FILE)
    this.#position += length
  }

  number(width: number): number {
    const start = this.#position
    this.skip(width)
    let value = 0
    for (let i = start; i < this.#position; i++) value = value * 256 + this.bytes[i]!
    if (!Number.isSafeInteger(value)) throw new Error('文件已损坏：数值过大')
    return value
  }

  /** The bytes before the next unit of zero, which is passed over; null when none follows. */
  terminated(unitSize: number): Uint8Array | null {
    const { bytes } = this
    const start = this.#position
    for (let end = start; end + unitSize <= bytes.length; end += unitSize) {
      if (bytes[end] !== 0 || bytes[end + unitSize - 1] !== 0) continue
      this.#position = end + unitSize
      return bytes.subarray(start, end)
    }
    return null
  }
}
