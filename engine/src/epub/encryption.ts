/*
 * Reads the book's list of encrypted files and gives each path either a decoder or a mark as
 * unreadable. `init` has to finish before the two lookups mean anything; it derives keys from the
 * package document. Fonts are restored later, when a decoder is applied to a blob.
 */
import { sha1 as digest } from '@noble/hashes/legacy.js'
import { getIdentifier } from './metadata'
import { decodePath } from './paths'
import { elementText, NS } from './xml'

/** Makes the 20-byte digest of a text. */
export type Sha1 = (text: string) => Promise<Uint8Array>

type Decoder = (blob: Blob) => Promise<Blob>

interface FontScheme {
  /** How many bytes at the start of a font are scrambled. */
  length: number
  key(opf: Document, sha1: Sha1): Promise<Uint8Array>
}

const UUID = /[\da-f]{8}-(?:[\da-f]{4}-){3}[\da-f]{12}/i

/** The published ways to scramble a font with the book's own identifier. */
const SCHEMES = new Map<string, FontScheme>([
  [
    'http://www.idpf.org/2008/embedding',
    {
      length: 1040,
      key: (opf, sha1) => sha1(getIdentifier(opf).replace(/[ \t\r\n]/g, '')),
    },
  ],
  [
    'http://ns.adobe.com/pdf/enc#RC',
    {
      length: 1024,
      async key(opf) {
        // The first identifier that contains a UUID counts, read after its last colon. Its 32 hex
        // digits without the dashes form 16 pairs, one for each byte of the key.
        const uuid = [...opf.getElementsByTagNameNS(NS.dublinCore, 'identifier')]
          .map((identifier) => UUID.exec(elementText(identifier).split(':').at(-1)!)?.[0])
          .find(Boolean)
        const pairs = uuid?.replaceAll('-', '').match(/../g) ?? []
        return Uint8Array.from({ length: 16 }, (_, i) => Number.parseInt(pairs[i] ?? '0', 16))
      },
    },
  ],
])

/** Undoes the scrambling of fonts; files under any other scheme cannot be read at all. */
export class Encryption {
  readonly #decoders = new Map<string, Decoder>()
  readonly #unreadable = new Set<string>()

  async init(
    list: Document | undefined,
    opf: Document,
    sha1: Sha1 = async (text) => digest(new TextEncoder().encode(text)),
  ): Promise<void> {
    // Files under the same scheme share one decoder, so the key is derived once.
    const decoders = new Map<string, Decoder>()
    for (const entry of list?.getElementsByTagNameNS(NS.encryption, 'EncryptedData') ?? []) {
      const method = entry.getElementsByTagNameNS(NS.encryption, 'EncryptionMethod')[0]
      const file = entry.getElementsByTagNameNS(NS.encryption, 'CipherReference')[0]
      const algorithm = method?.getAttribute('Algorithm') ?? ''
      const uri = file?.getAttribute('URI') ?? ''
      const scheme = SCHEMES.get(algorithm)
      if (!scheme) {
        console.warn('Unknown encryption algorithm', algorithm)
        // Lookups compare paths exactly, so the path is filed both as written and decoded.
        for (const path of [uri, decodePath(uri)]) this.#unreadable.add(path)
        continue
      }
      let decoder = decoders.get(algorithm)
      if (!decoder) {
        const key = await scheme.key(opf, sha1)
        decoder = (blob) => deobfuscate(blob, key, scheme.length)
        decoders.set(algorithm, decoder)
      }
      for (const path of [uri, decodePath(uri)]) this.#decoders.set(path, decoder)
    }
  }

  isUnreadable(path: string): boolean {
    return this.#unreadable.has(path)
  }

  getDecoder(path: string): Decoder {
    // A file that the list does not name comes back unchanged.
    return this.#decoders.get(path) ?? (async (blob) => blob)
  }
}

async function deobfuscate(blob: Blob, key: Uint8Array, length: number): Promise<Blob> {
  const head = new Uint8Array(await blob.slice(0, length).arrayBuffer())
  // XOR with the same key undoes itself. The key repeats: with 20 bytes, byte 45 of the font meets
  // key byte 5. A font shorter than `length` is restored whole.
  const restored = head.map((byte, i) => byte ^ key[i % key.length]!)
  return new Blob([restored, blob.slice(length)], { type: blob.type })
}
