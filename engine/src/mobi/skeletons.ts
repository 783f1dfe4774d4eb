import type { Kf8Header } from './records/headers'
import type { LoadRecord } from './records/huffcdic'
import { getIndexData } from './records/indexData'
import { TextParts } from './textParts'

/** Fragments hold some 8 KB each; every one more makes the next slower to insert. */
const MOST_FRAGMENTS = 10_000

/** A file of the book: an outer markup into which fragments are inserted. */
export interface Skeleton {
  /** Where its bytes start in the text; the fragments follow them. */
  offset: number
  length: number
  fragments: Fragment[]
  /** Length of skeleton and fragments together. */
  totalLength: number
}

export interface Fragment {
  /** The number that links name. */
  index: number
  /** Place in the text at which it is inserted, counting all that was inserted before. */
  insertOffset: number
  /** Start of its bytes, from the end of the skeleton's. */
  offset: number
  length: number
}

export async function readSkeletons(
  { skel, frag }: Pick<Kf8Header, 'skel' | 'frag'>,
  loadRecord: LoadRecord,
): Promise<Skeleton[]> {
  const skeletons = await getIndexData(skel, loadRecord)
  const fragments = (await getIndexData(frag, loadRecord)).table.map(({ name, tagMap }) => {
    const [offset = 0, length = 0] = tagMap.get(6) ?? []
    return {
      insertOffset: Number.parseInt(name, 10),
      index: tagMap.get(4)?.[0] ?? -1,
      offset,
      length,
    }
  })
  let taken = 0
  return skeletons.table.map(({ tagMap }) => {
    const [offset = 0, length = 0] = tagMap.get(6) ?? []
    const own = fragments.slice(taken, taken + (tagMap.get(1)?.[0] ?? 0))
    taken += own.length
    const totalLength = own.reduce((sum, fragment) => sum + fragment.length, length)
    return { offset, length, fragments: own, totalLength }
  })
}

export function fragmentBytes(skeleton: Skeleton, bytes: Uint8Array, fragment: Fragment) {
  const start = skeleton.length + fragment.offset
  return bytes.subarray(start, start + fragment.length)
}

/** Puts the fragments of a file where they belong. */
export function assemble(skeleton: Skeleton, bytes: Uint8Array): Uint8Array {
  if (skeleton.fragments.length > MOST_FRAGMENTS) throw new Error('A chapter is damaged')
  const pieces = [bytes.subarray(0, skeleton.length)]
  for (const fragment of skeleton.fragments) {
    const at = splitAt(pieces, fragment.insertOffset - skeleton.offset)
    pieces.splice(at, 0, fragmentBytes(skeleton, bytes, fragment))
  }
  const text = new TextParts()
  for (const piece of pieces) text.append(piece)
  return text.slice()
}

/** Splits the pieces so that one begins at an offset, and returns its index. */
function splitAt(pieces: Uint8Array[], offset: number): number {
  let start = 0
  for (const [i, piece] of pieces.entries()) {
    const within = offset - start
    if (within <= 0) return i
    if (within < piece.length) {
      pieces.splice(i, 1, piece.subarray(0, within), piece.subarray(within))
      return i + 1
    }
    start += piece.length
  }
  return pieces.length
}
