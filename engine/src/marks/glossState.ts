import type { TierMask } from '../protocol'
import { isColoring } from './tiers/state'

/** What the page knows of glosses. All words are in lower case. */
interface GlossState {
  /** The app wants glosses. It may say so before the first tiers are there. */
  wanted: boolean
  densityMask: TierMask
  glosses: Map<string, string>
  /** Words that have no gloss. */
  misses: Set<string>
  /** Words looked at since the reader last chose what to gloss. */
  requested: Set<string>
  /** Rises whenever a chapter may have to show other glosses. */
  revision: number
  paintedRevision: WeakMap<Document, number>
}

export const glossing: GlossState = {
  wanted: false,
  densityMask: 0,
  glosses: new Map(),
  misses: new Set(),
  requested: new Set(),
  revision: 0,
  paintedRevision: new WeakMap(),
}

/** Glosses stand on coloured words, so there are none without colours. */
export function isGlossing(): boolean {
  return glossing.wanted && isColoring()
}
