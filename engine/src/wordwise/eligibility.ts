import { withoutSoftHyphens } from '../shared/text/softHyphens'

export interface TierEntry {
  /** Vocabulary tier, 0 to 7. */
  tier: number
  /** Only in tier 7: 0 for its more frequent words, 2 for the rarest. */
  segment?: number
  /** A word of the simple layer, which is never glossed. */
  faded?: boolean
}

/** What the page knows about words and glosses when it looks for words to gloss. */
export interface GlossScanContext {
  /** By lower-case word, like the three collections below. */
  tierMap: ReadonlyMap<string, TierEntry>
  /** Tiers coloured now; bit n stands for tier n. */
  gateMask: number
  /** Tiers glossed at the chosen density. */
  densityMask: number
  glossMap: ReadonlyMap<string, string>
  /** Words known to have no gloss. */
  miss: ReadonlySet<string>
  /** Words already visited since the reader last changed what to gloss. */
  requested: Set<string>
}

/** A word that gets a gloss as soon as there is one for it. */
export interface EligibleWord {
  el: HTMLElement
  word: string
  tier: number
  /** Position among all coloured words of the document, from 1. */
  seq: number
  gloss: string | undefined
  /** Whether the word had been visited before. */
  asked: boolean
}

/** No gloss stands where it would run into a table's lines, a heading or a note's small print. */
export const WORDWISE_EXCLUDED_TAGS: ReadonlySet<string> = new Set(
  'TABLE H1 H2 H3 H4 H5 H6 SUP SUB'.split(' '),
)
export const WORDWISE_FOOTNOTE_TYPES: ReadonlySet<string> = new Set([
  'footnote',
  'endnote',
  'rearnote',
])

export function tiersOfMask(mask: number): Set<number> {
  return new Set([0, 1, 2, 3, 4, 5, 6, 7].filter((tier) => mask & (1 << tier)))
}

export function isExcludedBlock(element: Element): boolean {
  for (let outer: Element | null = element; outer; outer = outer.parentElement) {
    if (WORDWISE_EXCLUDED_TAGS.has(outer.tagName.toUpperCase())) return true
    const types = outer.getAttribute('epub:type')?.split(/\s+/) ?? []
    if (types.some((type) => WORDWISE_FOOTNOTE_TYPES.has(type))) return true
  }
  return false
}

/** Visits the first place of every word to gloss, and notes each as requested. */
export function* eachGlossEligible(
  doc: Document | null | undefined,
  { tierMap, gateMask, densityMask, glossMap, requested }: GlossScanContext,
): Generator<EligibleWord> {
  const tiers = tiersOfMask(gateMask & densityMask)
  if (!doc?.body || !tiers.size) return
  const placed = new Set<string>()
  let seq = 0
  for (const el of doc.body.querySelectorAll<HTMLElement>('[class^="tcl-"]')) {
    seq += 1
    const word = withoutSoftHyphens(el.textContent).trim().toLowerCase()
    if (!word || placed.has(word)) continue
    const entry = tierMap.get(word)
    if (!entry || entry.faded || !tiers.has(entry.tier) || isExcludedBlock(el)) continue
    placed.add(word)
    const asked = requested.has(word)
    requested.add(word)
    yield { el, word, tier: entry.tier, seq, gloss: glossMap.get(word), asked }
  }
}
