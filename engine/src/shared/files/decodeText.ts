/** Reads a file's text: UTF-8 unless it is malformed as such and names another encoding itself. */
export function decodeText(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return decoderFor(bytes).decode(bytes)
  }
}

const ENCODING = /(?:encoding|charset)\s*=?\s*["']?([\w:-]+)/i

function decoderFor(bytes: Uint8Array): TextDecoder {
  const [first, second] = bytes
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le')
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be')
  const start = new TextDecoder('windows-1252').decode(bytes.subarray(0, 1024))
  try {
    return new TextDecoder(ENCODING.exec(start)?.[1])
  } catch {
    return new TextDecoder()
  }
}
