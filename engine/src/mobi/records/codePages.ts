const WINDOWS_1252 = 1252

/** Reads the text of a book or an index; whatever is malformed becomes a replacement character. */
export function decoderOf(encoding: number): TextDecoder {
  return new TextDecoder(encoding === WINDOWS_1252 ? 'windows-1252' : 'utf-8')
}
