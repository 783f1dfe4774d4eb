import { FIRST_TXT_RULES, TXT_RULE_VERSION, type TxtRuleVersion } from './ruleVersion'

type TxtEncoding = 'utf-8' | 'utf-16le' | 'utf-16be' | 'gb18030' | 'windows-1252'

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
    const encoding = ruleVersion === FIRST_TXT_RULES ? 'windows-1252' : guessEncoding(bytes)
    return { decoded: new TextDecoder(encoding).decode(bytes), encoding, isMalformed: true }
  }
}

function guessEncoding(bytes: Uint8Array): TxtEncoding {
  if (isDamagedUtf8(bytes)) return 'utf-8'
  return isChinese(bytes) ? 'gb18030' : 'windows-1252'
}

/** Most letters beyond ASCII are whole; in other encodings hardly any would be. */
function isDamagedUtf8(bytes: Uint8Array): boolean {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: the range of ASCII
  const letters = new TextDecoder().decode(bytes).replace(/[\x00-\x7f]+/g, '')
  const whole = letters.replaceAll('\ufffd', '').length
  return whole > letters.length - whole
}

/**
 * Most pairs of bytes stand for punctuation or one of the 3,755 common characters, which GB2312 lists
 * first. Letters of other encodings make pairs that stand for rare characters.
 */
function isChinese(bytes: Uint8Array): boolean {
  let common = 0
  let others = 0
  for (let at = 0; at < bytes.length; at++) {
    const lead = bytes[at]!
    if (lead < 0x80) continue
    at++
    const trail = bytes[at] ?? 0
    const isCommon = (lead > 0xa0 && lead < 0xaa) || (lead > 0xaf && lead < 0xd8)
    // With a digit it is half of a longer letter, which tells nothing.
    if (trail > 0xa0 && isCommon) common++
    else if (trail < 0x30 || trail > 0x39) others++
  }
  return common > others
}

function sniffTextBom(bytes: Uint8Array): TxtEncoding | undefined {
  return BYTE_ORDER_MARKS.find(([, mark]) => mark.every((byte, at) => bytes[at] === byte))?.[0]
}
