import { type CfiLevel, type CfiPath, isCfiRange, type ParsedCfi } from './model'
import { parse } from './parse'
import { cfiToString } from './write'

/** A range's start, or its end; a text stays a text, and what is no range comes back as it is. */
export function collapse(cfi: string, toEnd?: boolean): string
export function collapse(cfi: ParsedCfi, toEnd?: boolean): CfiPath
export function collapse(cfi: string | ParsedCfi, toEnd?: boolean): string | CfiPath
export function collapse(cfi: string | ParsedCfi, toEnd = false): string | CfiPath {
  if (typeof cfi === 'string') return cfiToString(collapse(parse(cfi), toEnd))
  if (!isCfiRange(cfi)) return cfi
  const edge = toEnd ? cfi.end : cfi.start
  if (!edge) throw new Error('CFI range without an end')
  const [first = [], ...inner] = edge
  return [...cfi.parent.slice(0, -1), [...(cfi.parent.at(-1) ?? []), ...first], ...inner]
}

/** The range CFI from the start of one CFI to the end of another in the same document. */
export function buildRange(from: string | ParsedCfi, to: string | ParsedCfi): string {
  const start = collapse(typeof from === 'string' ? parse(from) : from)
  const end = collapse(typeof to === 'string' ? parse(to) : to, true)
  const startSteps = start.at(-1) ?? []
  const endSteps = end.at(-1) ?? []
  const shared = countSharedSteps(startSteps, endSteps)
  return cfiToString({
    parent: [...start.slice(0, -1), startSteps.slice(0, shared)],
    start: [startSteps.slice(shared)],
    end: [endSteps.slice(shared)],
  })
}

function countSharedSteps(a: CfiLevel, b: CfiLevel): number {
  let shared = 0
  while (shared < a.length && shared < b.length) {
    const left = a[shared]!
    const right = b[shared]!
    if (left.index !== right.index || left.offset || right.offset) break
    shared += 1
  }
  return shared
}
