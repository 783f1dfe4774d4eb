import { type EligibleWord, eachGlossEligible, type GlossScanContext } from './eligibility'
import { type GlossMeasure, measureGloss } from './measure'

/** A word with its gloss and the place where the gloss would stand. */
export interface GlossCandidate extends GlossMeasure {
  el: HTMLElement
  word: string
  gloss: string
  tier: number
  seq: number
}

export interface GlossFindings {
  /** The glosses that could be drawn now, in reading order. */
  candidates: GlossCandidate[]
  /** Words whose glosses are to be asked for. */
  unknownWords: string[]
}

export function collectGlossCandidates(
  doc: Document | null | undefined,
  context: GlossScanContext,
): GlossFindings {
  const findings: GlossFindings = { candidates: [], unknownWords: [] }
  for (const _ of findGlossCandidates(doc, context, findings));
  return findings
}

/** The same word by word, since measuring thousands of them takes longer than a frame. */
export function* findGlossCandidates(
  doc: Document | null | undefined,
  context: GlossScanContext,
  { candidates, unknownWords }: GlossFindings,
): Generator<void> {
  for (const eligible of eachGlossEligible(doc, context)) {
    const { el, word, gloss, tier, seq } = eligible
    if (gloss) {
      const measure = measureGloss(el, gloss)
      if (measure) candidates.push({ el, word, gloss, tier, seq, ...measure })
    } else if (isUnknown(eligible, context)) {
      unknownWords.push(word)
    }
    yield
  }
}

/** Only the words to ask for; touches no layout, so it can run while the reader turns pages. */
export function collectUnknownWords(
  doc: Document | null | undefined,
  context: GlossScanContext,
): string[] {
  return [...eachGlossEligible(doc, context)]
    .filter((eligible) => !eligible.gloss && isUnknown(eligible, context))
    .map(({ word }) => word)
}

function isUnknown({ word, asked }: EligibleWord, { miss }: GlossScanContext): boolean {
  return !asked && !miss.has(word)
}
