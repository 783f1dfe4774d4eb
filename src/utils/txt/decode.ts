import type { TxtEncoding } from './guessEncoding'
import { txtRulesOf } from './rules'
import { TXT_RULE_VERSION, type TxtRuleVersion } from './ruleVersion'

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
    const encoding = txtRulesOf(ruleVersion).guessEncoding(bytes)
    return { decoded: new TextDecoder(encoding).decode(bytes), encoding, isMalformed: true }
  }
}

function sniffTextBom(bytes: Uint8Array): TxtEncoding | undefined {
  return BYTE_ORDER_MARKS.find(([, mark]) => mark.every((byte, at) => bytes[at] === byte))?.[0]
}
