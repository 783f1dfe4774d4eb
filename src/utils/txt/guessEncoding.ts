export type TxtEncoding = 'utf-8' | 'utf-16le' | 'utf-16be' | 'gb18030' | 'big5' | 'windows-1252'

type RatePair = (lead: number, trail: number) => number

/** For a text that is not whole as UTF-8: damaged, simplified Chinese or Western. */
export function guessWithoutBig5(bytes: Uint8Array): TxtEncoding {
  if (isDamagedUtf8(bytes)) return 'utf-8'
  return ratePairs(bytes, rateGbPair) > 0 ? 'gb18030' : 'windows-1252'
}

/** As `guessWithoutBig5`, also for traditional Chinese and for English with its quotation marks. */
export function guessEncoding(bytes: Uint8Array): TxtEncoding {
  if (isDamagedUtf8(bytes)) return 'utf-8'
  const simplified = ratePairs(bytes, (lead, trail) =>
    isBig5Quote(lead, trail) ? -1 : rateGbPair(lead, trail),
  )
  const traditional = ratePairs(bytes, rateBig5Pair)
  // GB2312 text passes for Big5 at times, but never with twice the rating. A pair or two prove nothing.
  if (traditional > 2 * Math.max(simplified, 1)) return 'big5'
  return simplified > 0 ? 'gb18030' : 'windows-1252'
}

/** Most letters beyond ASCII are whole; in other encodings hardly any would be. */
function isDamagedUtf8(bytes: Uint8Array): boolean {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: the range of ASCII
  const letters = new TextDecoder().decode(bytes).replace(/[\x00-\x7f]+/g, '')
  const whole = letters.replaceAll('\ufffd', '').length
  return whole > letters.length - whole
}

/**
 * Above 0 when most pairs of bytes stand for punctuation or common characters. Letters of other
 * encodings make pairs that stand for rare ones.
 */
function ratePairs(bytes: Uint8Array, rate: RatePair): number {
  let sum = 0
  for (let at = 0; at < bytes.length; at++) {
    const lead = bytes[at]!
    if (lead < 0x80) continue
    at++
    sum += rate(lead, bytes[at] ?? 0)
  }
  return sum
}

/** Quotation marks in Big5, all there may be in an English book; accents that no text uses in GB2312. */
function isBig5Quote(lead: number, trail: number): boolean {
  return lead === 0xa1 && trail > 0xa4 && trail < 0xa9
}

/** GB2312 lists the 3,755 common characters first. */
function rateGbPair(lead: number, trail: number): number {
  const isCommon = (lead > 0xa0 && lead < 0xaa) || (lead > 0xaf && lead < 0xd8)
  if (trail > 0xa0 && isCommon) return 1
  // With a digit it is half of a longer letter, which tells nothing.
  return trail < 0x30 || trail > 0x39 ? -1 : 0
}

/** Big5 lists the 5,401 common characters first. */
function rateBig5Pair(lead: number, trail: number): number {
  if (isBig5Quote(lead, trail)) return 1
  const isShort = trail >= 0x40 && trail < 0x7f
  if (lead < 0xa1 || lead > 0xc6 || (trail < 0xa1 && !isShort)) return -1
  // Punctuation is much the same in GB2312, and an ASCII letter may follow a Western quotation mark.
  return isShort || lead < 0xa4 ? 0 : 1
}
