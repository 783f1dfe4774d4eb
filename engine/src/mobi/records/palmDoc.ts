/*
 * Expands each packed byte into literal bytes, a copy of earlier output or a space plus one
 * character.
 */
import { TextOutput } from './textOutput'

/** Undoes the LZ77 packing of PalmDOC text records. */
export function decompressPalmDOC(packed: Uint8Array): Uint8Array<ArrayBuffer> {
  const output = new TextOutput()
  for (let i = 0; i < packed.length; i++) {
    const byte = packed[i]!
    if (byte === 0 || (byte > 8 && byte < 0x80)) output.push(byte)
    else if (byte <= 8) {
      output.append(packed.subarray(i + 1, i + 1 + byte))
      i += byte
    } else if (byte < 0xc0) {
      // The bytes 0x80 0x2a give a distance of 5 and a count of 5.
      const pair = (byte << 8) | (packed[++i] ?? 0)
      output.repeat((pair & 0x3fff) >> 3, (pair & 7) + 3)
    } else {
      output.push(0x20)
      output.push(byte ^ 0x80)
    }
  }
  return output.finish()
}
