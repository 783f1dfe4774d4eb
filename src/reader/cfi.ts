import { collapse, compare, parse, toRange } from '../../engine/src/epubcfi'

/** The place of a position's chapter in its book, counted from 0; null without a package step. */
export function cfiSpineIndex(cfi: string): number | null {
  const step = /^epubcfi\(\/6\/(\d+)/.exec(cfi)?.[1]
  return step === undefined ? null : Number(step) / 2 - 1
}

/** The start of a range as a position, or its end; null for a text that is no position. */
export function safeCollapseCfi(cfi: string, toEnd = false): string | null {
  const point = attempt(() => collapse(cfi, toEnd))
  return point === 'epubcfi()' ? null : point
}

/** −1, 0 or 1 by the order in the book; null when two positions cannot be compared. */
export function safeCompareCfi(a: string, b: string): number | null {
  // A damaged text parses as an empty path, which would come before every position.
  if (!safeCollapseCfi(a) || !safeCollapseCfi(b)) return null
  return attempt(() => Math.sign(compare(a, b)))
}

/** Whether a position leads into a chapter. */
export function hasCfiIndirection(cfi: string | null | undefined): boolean {
  return Boolean(cfi?.includes('!'))
}

/** What a position in a book names in the chapter's own document. */
export function toRangeFromCfi(chapter: Document, cfi: string): Range | null {
  if (!hasCfiIndirection(cfi)) return null
  return attempt(() => {
    const place = parse(cfi)
    const isPoint = Array.isArray(place)
    const [, ...inChapter] = isPoint ? place : place.parent
    if (!inChapter.length) return null
    return toRange(chapter, isPoint ? inChapter : { ...place, parent: inChapter })
  })
}

function attempt<T>(operation: () => T): T | null {
  try {
    return operation()
  } catch {
    return null
  }
}
