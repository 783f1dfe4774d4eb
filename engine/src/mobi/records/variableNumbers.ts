/** Numbers of up to four bytes, seven bits each; the first byte with its top bit set is the last. */
export function getVarLen(bytes: Uint8Array, offset: number): { value: number; length: number } {
  let value = 0
  let length = 0
  while (length < 4 && offset + length < bytes.length) {
    const byte = bytes[offset + length++]!
    value = (value << 7) | (byte & 0x7f)
    if (byte & 0x80) break
  }
  return { value, length }
}

/** The number at the end of some bytes; it begins at the last byte with its top bit set. */
export function getVarLenFromEnd(bytes: Uint8Array): number {
  let value = 0
  for (const byte of bytes.subarray(-4)) {
    if (byte & 0x80) value = 0
    value = (value << 7) | (byte & 0x7f)
  }
  return value
}
