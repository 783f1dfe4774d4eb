import { ByteCursor, type ByteSource, NOT_A_WHOLE_FILE } from './byteSource'

export type MdictKind = 'mdx' | 'mdd'

export interface MdictHeader {
  attributes: ReadonlyMap<string, string>
  /** From version 2 on, numbers are twice as wide and the key index is compressed. */
  isVersion2: boolean
  numberWidth: 4 | 8
  /** Bit 0: the records need a pass code. 2: the key index is scrambled. */
  encryption: number
  decoder: TextDecoder
  /** The bytes in one unit of text. */
  unitSize: 1 | 2
  /** Where the key section begins. */
  end: number
}

/** Real headers have a few kilobytes; the first bytes of another kind of file say gigabytes. */
const LONGEST_HEADER = 16 * 1024 * 1024
const CHECKSUM_BYTES = 4

export function readHeader(read: ByteSource, kind: MdictKind): MdictHeader {
  const length = new ByteCursor(read(0, 4)).number(4)
  if (length > LONGEST_HEADER) throw new Error(NOT_A_WHOLE_FILE)
  const text = new TextDecoder('utf-16le').decode(read(4, length))
  const attributes = new Map(
    Array.from(text.matchAll(/\b(\w+)="([^"]*)"/g), ([, name, value]) => [
      name!,
      unescapeValue(value!),
    ]),
  )

  const version = Number.parseFloat(attributes.get('GeneratedByEngineVersion') ?? '')
  if (version >= 3) throw new Error(`暂不支持 ${version.toFixed(1)} 版的 MDict 文件`)
  const encrypted = attributes.get('Encrypted') ?? ''
  const encoding = kind === 'mdd' ? 'utf-16le' : encodingOf(attributes.get('Encoding') ?? '')
  return {
    attributes,
    isVersion2: version >= 2,
    numberWidth: version >= 2 ? 8 : 4,
    encryption: encrypted === 'Yes' ? 1 : Number.parseInt(encrypted, 10) || 0,
    decoder: new TextDecoder(encoding),
    unitSize: encoding === 'utf-16le' ? 2 : 1,
    end: 4 + length + CHECKSUM_BYTES,
  }
}

function encodingOf(name: string): string {
  if (name === 'GBK' || name === 'GB2312') return 'gb18030'
  if (/^big5$/i.test(name)) return 'big5'
  return /^utf-?16$/i.test(name) ? 'utf-16le' : 'utf-8'
}

function unescapeValue(value: string): string {
  return value
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>')
    .replaceAll('&quot;', '"')
    .replaceAll('&amp;', '&')
}
