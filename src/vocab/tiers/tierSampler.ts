import { sum } from '../numbers'
import { pickOne, type Random } from '../random'
import { clampLevel, findBoundaryTier, groupAnswersByTier, meanTierScore } from './tierAnswers'
import { BEYOND_TIER, TIER_COUNT, type TierIndex } from './tierIndex'

export interface TierItem {
  word: string
  tier: number
  pos: number
  isPseudoword: false
}

export type SamplerMode = 'static' | 'dynamic'

/** Phase 1 asks two words of every tier; phase 2 asks rounds of words around the boundary tier. */
export interface TierSession {
  /** Handed out so far. */
  realWords: TierItem[]
  answers: Map<string, number>
  /** Every word that was ever queued. */
  exclude: Set<string>
  phase1Queue: TierItem[]
  phase2Round: number
  phase2Queue: TierItem[]
  phase2Mode: SamplerMode
  random: Random
}

type Quota = [tier: number, count: number]
type TierSample = typeof sampleBeyondTier

export const TEST_ITEM_COUNT = 40

/** The positions, counted from 0, at which a test shows a pseudoword. */
export const PSEUDOWORD_SLOTS: ReadonlySet<number> = new Set([4, 10, 16, 22, 28, 34])

const MAX_REAL_WORDS = TEST_ITEM_COUNT - PSEUDOWORD_SLOTS.size
const PHASE1_WORDS_PER_TIER = 2
const MAX_ROUNDS = 3
const ROUND_SIZE = 6
const BEYOND_SEGMENT_WEIGHTS = [5, 3, 1]

export function createTierSession(
  index: TierIndex,
  { mode = 'static', random = Math.random }: { mode?: SamplerMode; random?: Random } = {},
): TierSession {
  const session: TierSession = {
    realWords: [],
    answers: new Map(),
    exclude: new Set(),
    phase1Queue: [],
    phase2Round: 0,
    phase2Queue: [],
    phase2Mode: mode,
    random,
  }
  session.phase1Queue = index.wordsByTier.flatMap((_, tier) =>
    drawItems(session, index, [tier, PHASE1_WORDS_PER_TIER], sampleTier),
  )
  return session
}

/** A round is planned when its first word is drawn, from the answers recorded by then. */
export function nextTierWord(session: TierSession, index: TierIndex): TierItem | null {
  if (session.realWords.length >= MAX_REAL_WORDS) return null
  const isUsedUp = session.phase1Queue.length === 0 && session.phase2Queue.length === 0
  if (isUsedUp && session.phase2Round < MAX_ROUNDS) {
    if (session.phase2Mode === 'dynamic') planDynamicRound(session, index)
    else planPhase2Round(session, index)
    session.phase2Round += 1
  }
  const item = session.phase1Queue.shift() ?? session.phase2Queue.shift()
  if (item) session.realWords.push(item)
  return item ?? null
}

export function recordTierAnswer(session: TierSession, word: string, level: number): void {
  session.answers.set(word, clampLevel(level))
}

/** Three words of the boundary tier, two of the next, one of the tier before. */
function planPhase2Round(session: TierSession, index: TierIndex): void {
  const boundary = findBoundaryTier(index, session.answers)
  const quotas: Quota[] = [
    [boundary, 3],
    [boundary + 1, 2],
    [boundary - 1, 1],
  ]
  queueRound(session, index, boundary, quotas, sampleBeyondTier)
}

/** Of the boundary tier and its neighbours, those answered closest to one half get most words. */
function planDynamicRound(session: TierSession, index: TierIndex): void {
  const boundary = findBoundaryTier(index, session.answers)
  const rates = groupAnswersByTier(index, session.answers).map(meanTierScore)
  const candidates = [boundary - 1, boundary, boundary + 1].filter(isTier).map((tier) => ({
    tier,
    weight: 1 / (Math.abs((rates[tier] ?? 0.5) - 0.5) + 0.08),
    count: 0,
  }))
  const totalWeight = sum(candidates.map(({ weight }) => weight))
  for (const candidate of candidates) {
    candidate.count = Math.floor((candidate.weight / totalWeight) * ROUND_SIZE)
  }
  const byWeight = candidates.toSorted((a, b) => b.weight - a.weight)
  const missing = ROUND_SIZE - sum(candidates.map(({ count }) => count))
  for (let turn = 0; turn < missing; turn++) byWeight[turn % byWeight.length]!.count += 1
  const quotas = candidates.map(({ tier, count }): Quota => [tier, count])
  queueRound(session, index, boundary, quotas, sampleTier)
}

/** Tiers that don't exist or have run dry leave their places to the tiers around the boundary. */
function queueRound(
  session: TierSession,
  index: TierIndex,
  boundary: number,
  quotas: Quota[],
  sample: TierSample,
): void {
  const queue = quotas.flatMap((quota) => drawItems(session, index, quota, sample))
  for (const tier of [boundary, boundary + 1, boundary - 1, boundary + 2]) {
    queue.push(...drawItems(session, index, [tier, ROUND_SIZE - queue.length], sample))
  }
  session.phase2Queue = queue
}

function drawItems(
  { exclude, random }: TierSession,
  index: TierIndex,
  [tier, count]: Quota,
  sample: TierSample,
): TierItem[] {
  if (!isTier(tier)) return []
  return sample(index, tier, count, exclude, random).map((word) => {
    exclude.add(word)
    return { word, tier, pos: index.byWord.get(word)!.pos, isPseudoword: false }
  })
}

/** One random word from each of `count` equal stretches of a list, in its order. */
function stratifiedSample(
  words: readonly string[],
  count: number,
  exclude: ReadonlySet<string>,
  random: Random = Math.random,
): string[] {
  if (count <= 0) return []
  const pool = words.filter((word) => !exclude.has(word))
  if (pool.length <= count) return pool
  const width = Math.floor(pool.length / count)
  return Array.from({ length: count }, (_, stratum) => {
    const end = stratum === count - 1 ? pool.length : (stratum + 1) * width
    return pickOne(pool.slice(stratum * width, end), random)
  })
}

/** The last tier is huge and mostly obscure, so its more frequent segments get most of the words. */
function sampleBeyondTier(
  index: TierIndex,
  tier: number,
  count: number,
  exclude: ReadonlySet<string>,
  random: Random = Math.random,
): string[] {
  if (tier !== BEYOND_TIER) return sampleTier(index, tier, count, exclude, random)
  const picked = BEYOND_SEGMENT_WEIGHTS.flatMap((weight, segment) => {
    const quota = Math.round((weight / sum(BEYOND_SEGMENT_WEIGHTS)) * count)
    return stratifiedSample(index.beyondSegments[segment]!, quota, exclude, random)
  })
  const taken = new Set([...exclude, ...picked])
  return [...picked, ...sampleTier(index, tier, count - picked.length, taken, random)]
}

function sampleTier(
  index: TierIndex,
  tier: number,
  count: number,
  exclude: ReadonlySet<string>,
  random?: Random,
): string[] {
  return stratifiedSample(index.wordsByTier[tier]!, count, exclude, random)
}

function isTier(tier: number): boolean {
  return tier >= 0 && tier < TIER_COUNT
}
