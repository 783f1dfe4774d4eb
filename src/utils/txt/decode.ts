import { FIRST_TXT_RULES, TXT_RULE_VERSION, type TxtRuleVersion } from './ruleVersion'

type TxtEncoding = 'utf-8' | 'utf-16le' | 'utf-16be' | 'gb18030' | 'big5' | 'windows-1252'

interface TxtDecodeResult {
  /** With line feeds as line ends and without control characters. */
  text: string
  encoding: TxtEncoding
  /** True for every encoding but UTF-8. */
  fallback: boolean
  controlCharsRemoved: number
  /** Diagnostic codes; the user never sees them. */
  warnings: string[]
}

const BYTE_ORDER_MARKS: [TxtEncoding, number[]][] = [
  ['utf-8', [0xef, 0xbb, 0xbf]],
  ['utf-16le', [0xff, 0xfe]],
  ['utf-16be', [0xfe, 0xff]],
]

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
const CONTROL_CHARS = /[\u0000-\u0008\u000b-\u001f\u007f-\u009f\ufeff]/g

/** Reads a text file of unknown encoding: by its byte-order mark, else as what its bytes look like. */
export function decodeBookText(
  file: ArrayBuffer | Uint8Array,
  ruleVersion: TxtRuleVersion = TXT_RULE_VERSION,
): TxtDecodeResult {
  const bytes = file instanceof Uint8Array ? file : new Uint8Array(file)
  const { decoded, encoding, isMalformed } = decodeBytes(bytes, ruleVersion)
  const raw = normalizeLineEnds(decoded)
  const text = raw.replace(CONTROL_CHARS, '')
  const controlCharsRemoved = raw.length - text.length

  const warnings: string[] = []
  if (isMalformed) warnings.push('decode-utf8-failed')
  if (controlCharsRemoved > 0) {
    warnings.push(`control-chars-removed:${controlCharsRemoved}`)
    if (encoding === 'windows-1252') warnings.push('cp1252-unmapped-bytes')
  }
  if (!text.trim()) warnings.push('empty-after-decode')
  return { text, encoding, fallback: encoding !== 'utf-8', controlCharsRemoved, warnings }
}

export function normalizeLineEnds(text: string): string {
  return text.replace(/\r\n?/g, '\n')
}

interface DecodedBytes {
  decoded: string
  encoding: TxtEncoding
  /** It has no mark and is not whole as UTF-8. */
  isMalformed?: boolean
}

function decodeBytes(bytes: Uint8Array, ruleVersion: TxtRuleVersion): DecodedBytes {
  const marked = sniffTextBom(bytes)
  // The decoder skips the mark itself.
  if (marked) return { decoded: new TextDecoder(marked).decode(bytes), encoding: marked }
  try {
    return { decoded: new TextDecoder('utf-8', { fatal: true }).decode(bytes), encoding: 'utf-8' }
  } catch {
    const encoding = guessEncoding(bytes, ruleVersion)
    return { decoded: new TextDecoder(encoding).decode(bytes), encoding, isMalformed: true }
  }
}

function guessEncoding(bytes: Uint8Array, ruleVersion: TxtRuleVersion): TxtEncoding {
  if (ruleVersion === FIRST_TXT_RULES) return 'windows-1252'
  if (isDamagedUtf8(bytes)) return 'utf-8'
  const simplified = ratePairs(bytes, rateGbPair)
  const traditional = ruleVersion === 'txt-rules-2' ? 0 : ratePairs(bytes, rateBig5Pair)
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
function ratePairs(bytes: Uint8Array, rate: (lead: number, trail: number) => number): number {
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
  if (isBig5Quote(lead, trail)) return -1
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

function sniffTextBom(bytes: Uint8Array): TxtEncoding | undefined {
  return BYTE_ORDER_MARKS.find(([, mark]) => mark.every((byte, at) => bytes[at] === byte))?.[0]
}
