/**
 * Reads just enough of the protobuf wire format to pull strings out of template settings, notetype
 * settings and a media index. The exported parsers all rest on readFields, which walks a message
 * lazily and yields field numbers with their raw bytes; the parsers pick the numbers they want and
 * decode them as UTF-8. Malformed input doesn't throw: the walk stops and what was read before it
 * is kept.
 */
export interface CardTemplate {
  q_format: string
  a_format: string
}

const VARINT = 0
const LENGTH_DELIMITED = 2
const MAX_VARINT_BYTES = 10

const utf8 = new TextDecoder()

export function parseTemplateConfig(message: Uint8Array): CardTemplate {
  // A repeated field keeps its last value, and a missing one becomes an empty string, since
  // decode(undefined) returns ''.
  const fields = new Map(readFields(message))
  return { q_format: utf8.decode(fields.get(1)), a_format: utf8.decode(fields.get(2)) }
}

export function parseNotetypeConfig(message: Uint8Array): { css: string } {
  return { css: utf8.decode(new Map(readFields(message)).get(3)) }
}

/** The file names of a media index, in the order of the archive's numbered entries. */
export function parseMediaEntries(message: Uint8Array): string[] {
  return valuesOf(message, 1).flatMap((entry) => {
    const [name] = valuesOf(entry, 1)
    return name ? [utf8.decode(name)] : []
  })
}

function valuesOf(message: Uint8Array, wanted: number): Uint8Array[] {
  return [...readFields(message)].filter(([field]) => field === wanted).map(([, value]) => value)
}

/** The length-delimited fields of a message, up to the first thing that cannot be read. */
function* readFields(message: Uint8Array): Generator<[field: number, value: Uint8Array]> {
  for (let at = 0; at < message.length; ) {
    const tag = message[at]!
    const wireType = tag & 7
    if (wireType !== VARINT && wireType !== LENGTH_DELIMITED) return
    const varint = readProtoVarint(message, at + 1)
    if (!varint) return
    at = varint.end
    if (wireType === VARINT) continue
    // Without this check subarray would silently clip a value that runs past the end.
    if (varint.value > message.length - at) return
    yield [tag >> 3, message.subarray(at, at + varint.value)]
    at += varint.value
  }
}

function readProtoVarint(bytes: Uint8Array, start: number): { value: number; end: number } | null {
  let value = 0
  for (const [index, byte] of bytes.subarray(start, start + MAX_VARINT_BYTES).entries()) {
    // Seven bits per byte, lowest group first: 0xAC 0x02 gives 44 + 2 * 128 = 300. Multiplying
    // avoids the 32-bit limit of shifts.
    value += (byte & 0x7f) * 128 ** index
    if (byte < 0x80) return { value, end: start + index + 1 }
  }
  return null
}
