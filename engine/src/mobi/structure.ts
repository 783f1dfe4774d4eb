/**
 * A field of a record. A "reference" is a record number or an offset, and has a value that says that
 * there is nothing to refer to.
 */
export type Field = readonly [offset: number, width: number, kind: 'text' | 'number' | 'reference']

export type Structure<T extends Record<string, Field>> = {
  -readonly [K in keyof T]: T[K][2] extends 'text' ? string : number
}

const NO_REFERENCE = 0xffffffff

export function isPresent(reference: number | undefined): reference is number {
  return reference !== undefined && reference < NO_REFERENCE
}

/** Reads a table of fields. Those that end behind `end` are not part of the structure: they are absent. */
export function readStructure<T extends Record<string, Field>>(
  fields: T,
  bytes: Uint8Array,
  end = Number.POSITIVE_INFINITY,
): Structure<T> {
  const values = Object.entries(fields).map(([name, [offset, width, kind]]) => {
    const isAbsent = offset + width > end
    if (kind === 'text') return [name, isAbsent ? '' : readText(bytes, offset, width)]
    if (isAbsent) return [name, kind === 'reference' ? NO_REFERENCE : 0]
    return [name, readNumber(bytes, offset, width)]
  })
  return Object.fromEntries(values)
}

/** Numbers of four and two bytes, highest first; of any other width only the first byte counts. */
export function readNumber(bytes: Uint8Array, offset: number, width = 4): number {
  const first = bytes[offset]
  if (first === undefined) throw new RangeError('The book file is incomplete or damaged')
  if (offset + width > bytes.length || (width !== 4 && width !== 2)) return first
  const low = (first << 8) | bytes[offset + 1]!
  return width === 2 ? low : low * 0x10000 + ((bytes[offset + 2]! << 8) | bytes[offset + 3]!)
}

function readText(bytes: Uint8Array, offset: number, width: number): string {
  return new TextDecoder().decode(bytes.subarray(offset, offset + width))
}
