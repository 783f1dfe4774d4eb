import { createTimeSlicer } from '../../utils/yieldToMain'
import type { CocaFrequencyTable } from '../cocaFrequency'
import { rankedWords } from '../rankedWords'

/** Lower-case words with their exam tags, which single blanks separate: "cet4 cet6 ky". */
export type ExamTags = Record<string, string>

export interface TierWord {
  word: string
  cocaRank: number
  tier: number
  /** Place inside the tier, from 0 for its most frequent word to 1 for its rarest. */
  pos: number
}

/** The words of the frequency table by tier. Shared, so never changed. */
export interface TierIndex {
  byWord: ReadonlyMap<string, TierWord>
  counts: number[]
  /** Most frequent first. */
  wordsByTier: string[][]
  /** The last tier, split at `BEYOND_SEGMENT_CUTS`. */
  beyondSegments: string[][]
}

export const TIER_IDS = ['base', 'cet4', 'cet6', 'ky', 'ielts', 'toefl', 'gre', 'beyond'] as const
export const TIER_DISPLAY_NAMES = [
  '基础',
  'CET4',
  'CET6',
  '考研',
  'IELTS',
  'TOEFL',
  'GRE',
  '超纲',
] as const
export const TIER_COUNT = TIER_IDS.length

/** The tier of the rare words that no exam asks for. */
export const BEYOND_TIER = TIER_COUNT - 1
export const EXAM_TAG_TIERS: readonly string[] = TIER_IDS.slice(0, BEYOND_TIER)

/** A word without an exam tag is basic up to this rank. */
const BASE_RANK_CUT = 3000
const BEYOND_SEGMENT_CUTS = [20_000, 30_000] as const

/** A word belongs to the lowest exam that lists it; without one, its rank decides. */
export async function buildTierIndex(
  table: CocaFrequencyTable,
  examTags: ExamTags,
  baseRankCut = BASE_RANK_CUT,
): Promise<TierIndex> {
  const pause = createTimeSlicer()
  const tiers: TierWord[][] = TIER_IDS.map(() => [])
  const byWord = new Map<string, TierWord>()
  for (const { word, rank } of rankedWords(table)) {
    const tier = lowestExamTier(word, examTags) ?? (rank <= baseRankCut ? 0 : BEYOND_TIER)
    const entry = { word, cocaRank: rank, tier, pos: 0 }
    tiers[tier]!.push(entry)
    byWord.set(word, entry)
    await pause()
  }
  for (const entries of tiers) {
    for (const [place, entry] of entries.entries()) entry.pos = place / (entries.length - 1 || 1)
    await pause()
  }
  const beyondSegments: string[][] = [[], [], []]
  for (const { word, cocaRank } of tiers[BEYOND_TIER]!) {
    beyondSegments[beyondSegmentOf(cocaRank)]!.push(word)
  }
  await pause()
  return {
    byWord,
    counts: tiers.map((entries) => entries.length),
    wordsByTier: tiers.map((entries) => entries.map(({ word }) => word)),
    beyondSegments,
  }
}

export function beyondSegmentOf(rank: number): number {
  return BEYOND_SEGMENT_CUTS.filter((cut) => rank >= cut).length
}

function lowestExamTier(word: string, examTags: ExamTags): number | undefined {
  if (!Object.hasOwn(examTags, word)) return undefined
  const tags = examTags[word]!.split(' ')
  const tier = EXAM_TAG_TIERS.findIndex((id) => tags.includes(id))
  return tier < 0 ? undefined : tier
}
