/** A long match with this distance marks the end of the stream. */
const END_DISTANCE = 0x4000

/** Unpacks an LZO1X stream of at most `limit` bytes; a damaged one fails instead of overrunning. */
export function decompressLzo1x(input: Uint8Array, limit: number): Uint8Array {
  const output = new Uint8Array(limit)
  let read = 0
  let written = 0

  const nextByte = () => input[read++] ?? fail('input overrun')
  /** A length field of zero continues in the following bytes: 255 for each zero, then the rest. */
  const lengthOf = (field: number, largest: number) => {
    if (field > 0) return field
    let length = largest
    let byte = nextByte()
    for (; byte === 0; byte = nextByte()) length += 255
    return length + byte
  }
  const copyLiterals = (count: number) => {
    if (read + count > input.length) fail('input overrun')
    if (written + count > limit) fail('output overrun')
    for (let i = 0; i < count; i++) output[written++] = input[read++]!
  }

  // What an instruction below 16 means depends on the number of literals just before it.
  let literals = 0
  if ((input[0] ?? 0) > 17) {
    literals = nextByte() - 17
    copyLiterals(literals)
  }
  for (;;) {
    const instruction = nextByte()
    let length: number
    let distance: number
    let tail = instruction
    if (instruction >= 64) {
      length = (instruction >> 5) + 1
      distance = (nextByte() << 3) + ((instruction >> 2) & 7) + 1
    } else if (instruction >= 16) {
      const isNear = instruction >= 32
      const mask = isNear ? 31 : 7
      length = lengthOf(instruction & mask, mask) + 2
      tail = nextByte() | (nextByte() << 8)
      distance = (tail >> 2) + (isNear ? 1 : END_DISTANCE + ((instruction & 8) << 11))
      if (!isNear && distance === END_DISTANCE) return output.subarray(0, written)
    } else if (literals > 0) {
      length = literals >= 4 ? 3 : 2
      distance = (nextByte() << 2) + (instruction >> 2) + (literals >= 4 ? 2049 : 1)
    } else {
      literals = lengthOf(instruction, 15) + 3
      copyLiterals(literals)
      continue
    }

    if (distance > written) fail('lookbehind overrun')
    if (written + length > limit) fail('output overrun')
    // Byte by byte, since a match may overlap what it writes.
    for (let i = 0; i < length; i++, written++) output[written] = output[written - distance]!
    literals = tail & 3
    copyLiterals(literals)
  }
}

function fail(reason: string): never {
  throw new Error(`LZO: ${reason}`)
}
