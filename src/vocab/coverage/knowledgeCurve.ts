import type { RankBucketAxis } from '../fingerprint/rankBucketAxis'

/** The share of words that the user knows along the log ranks `xs`; it never rises. */
export interface SmoothedCurve {
  xs: number[]
  smoothed: number[]
}

const CURVE_SAMPLE_POINTS = 512

/** A sample looks this far to either side: about a factor of 1.42 in rank. */
const CURVE_WINDOW_LOG = 0.35

/** Null for an axis without words. */
export function smoothedUserCurve(
  axis: RankBucketAxis,
  knownWords: ReadonlySet<string>,
): SmoothedCurve | null {
  const { xs, rs, ws } = buildUserKnowledgeCurve(axis, knownWords)
  return xs.length > 0 ? { xs, smoothed: isotonicNonIncreasing(rs, ws) } : null
}

/** At each log rank of `xs`, the known share `rs` of the `ws` words around it. */
function buildUserKnowledgeCurve(
  { size, sortedLemmas, sortedLogRanks: logRanks }: RankBucketAxis,
  knownWords: ReadonlySet<string>,
): { xs: number[]; rs: number[]; ws: number[] } {
  const [xs, rs, ws]: [number[], number[], number[]] = [[], [], []]
  if (size === 0) return { xs, rs, ws }
  const knownBefore = [0]
  for (const [i, lemma] of sortedLemmas.entries()) {
    knownBefore.push(knownBefore[i]! + (knownWords.has(lemma) ? 1 : 0))
  }
  const [lo, hi] = [logRanks[0]!, logRanks.at(-1)!]
  let [start, end] = [0, 0]
  for (let sample = 0; sample < CURVE_SAMPLE_POINTS; sample++) {
    const x = lo + ((hi - lo) * sample) / (CURVE_SAMPLE_POINTS - 1)
    while (start < size && logRanks[start]! < x - CURVE_WINDOW_LOG) start += 1
    while (end < size && logRanks[end]! <= x + CURVE_WINDOW_LOG) end += 1
    const words = end - start
    xs.push(x)
    rs.push(words > 0 ? (knownBefore[end]! - knownBefore[start]!) / words : (rs.at(-1) ?? 0))
    ws.push(words || 1)
  }
  return { xs, rs, ws }
}

/** The closest list that never rises: neighbours that would are pooled into their weighted mean. */
export function isotonicNonIncreasing(values: number[], weights: number[]): number[] {
  const blocks: { sum: number; weight: number; length: number }[] = []
  const meanOf = (block: (typeof blocks)[number]) => block.sum / block.weight
  for (const [i, value] of values.entries()) {
    const block = { sum: value * weights[i]!, weight: weights[i]!, length: 1 }
    while (blocks.length > 0 && meanOf(blocks.at(-1)!) < meanOf(block)) {
      const earlier = blocks.pop()!
      block.sum += earlier.sum
      block.weight += earlier.weight
      block.length += earlier.length
    }
    blocks.push(block)
  }
  return blocks.flatMap((block) => new Array<number>(block.length).fill(meanOf(block)))
}

/** Outside of `xs`, which rise, the nearest value holds. */
export function interpolateLinear(xs: number[], values: number[], x: number): number {
  if (xs.length === 0) return 0
  let [left, right] = [0, xs.length - 1]
  if (x <= xs[left]!) return values[left]!
  if (x >= xs[right]!) return values[right]!
  while (right - left > 1) {
    const middle = (left + right) >> 1
    if (xs[middle]! <= x) left = middle
    else right = middle
  }
  const width = xs[right]! - xs[left]!
  if (width < 1e-12) return values[right]!
  return values[left]! + ((values[right]! - values[left]!) * (x - xs[left]!)) / width
}
