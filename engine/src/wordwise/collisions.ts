import type { GlossCandidate } from './candidates'
import type { GlossBox } from './measure'

/** Two glosses may overlap by this much before one of them has to go. */
export const GLOSS_COLLIDE_TOL_PX = 0.5
/** Words whose tops differ by no more stand on one line. */
export const SAME_LINE_EPS_PX = 2

/** Drops glosses that would cover a harder word's gloss, or an earlier one's, on their line. */
export function suppressGlosses(candidates: GlossCandidate[]): GlossCandidate[] {
  return linesOf(candidates)
    .flatMap(keepApart)
    .sort((a, b) => a.seq - b.seq)
}

function linesOf(candidates: GlossCandidate[]): GlossCandidate[][] {
  const lines: GlossCandidate[][] = []
  for (const candidate of candidates.toSorted((a, b) => a.wordTop - b.wordTop || a.seq - b.seq)) {
    const line = lines.at(-1)
    if (line && candidate.wordTop - line[0]!.wordTop <= SAME_LINE_EPS_PX) line.push(candidate)
    else lines.push([candidate])
  }
  return lines
}

function keepApart(line: GlossCandidate[]): GlossCandidate[] {
  const kept: GlossCandidate[] = []
  for (const candidate of line.toSorted((a, b) => b.tier - a.tier || a.seq - b.seq)) {
    if (!kept.some(({ box }) => boxesCollide(box, candidate.box))) kept.push(candidate)
  }
  return kept
}

function boxesCollide(a: GlossBox, b: GlossBox): boolean {
  const width = Math.min(a.right, b.right) - Math.max(a.left, b.left)
  const height = Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top)
  return width > GLOSS_COLLIDE_TOL_PX && height > GLOSS_COLLIDE_TOL_PX
}
