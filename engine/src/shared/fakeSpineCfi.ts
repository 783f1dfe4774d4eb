import { type CfiPath, fake, type ParsedCfi, parse, toRange } from '../epubcfi'
import type { NavigationTarget } from './book'

/**
 * The place that a CFI names in a book without a package document, where section i counts as step
 * "/6/N" with N = 2 × (i + 1). Nothing for a text that is no CFI or names no section of the book.
 */
export function resolveFakeSpineCFI(
  cfi: string,
  sectionCount: number,
): NavigationTarget | undefined {
  const split = splitSection(cfi)
  if (!split) return undefined
  const index = fake.toIndex(split.section)
  if (!Number.isInteger(index) || index < 0 || index >= sectionCount) return undefined
  return { index, anchor: (doc) => toRange(doc, split.inner) }
}

/** Takes the level that names the section off a CFI; nothing for a text that cannot be read. */
export function splitSection(cfi: string) {
  let parsed: ParsedCfi
  try {
    parsed = parse(cfi)
  } catch {
    return undefined
  }
  if (!('start' in parsed)) return { section: parsed[0], inner: parsed.slice(1) as CfiPath }
  return {
    section: parsed.parent[0],
    inner: { ...parsed, parent: parsed.parent.slice(1) },
  }
}
