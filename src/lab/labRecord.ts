import { formatCount } from '../utils/text/formatCount'
import { labVariantCode } from '../utils/vocabModelRegistry'
import type { TierSizeEstimate } from '../vocab/vocabTierEstimator'
import type { RobustEstimate } from './robustBoundary'

export type LabAnswer = 1 | 2 | 3

/** Tier, rank and position are null for a pseudoword. */
export interface LabQuestion {
  index: number
  word: string
  isPseudo: boolean
  tier: number | null
  tierName: string
  cocaRank: number | null
  tierPos: number | null
  phase: 'phase1' | 'phase2' | 'pseudo'
}

export interface LabItem extends LabQuestion {
  answer: LabAnswer
  answerLabel: string
}

export interface LabComparison {
  v: 2
  current: TierSizeEstimate
  currentCI: [number, number]
  robust: RobustEstimate
}

/** One session, as it is stored and exported. */
export interface LabRecord {
  startedAt: number
  items: LabItem[]
  /** Records from before version 2 hold the tier model's estimate alone. */
  result: LabComparison | Partial<TierSizeEstimate> | null
  finishedAt?: number
  elapsedMs?: number
}

export const ANSWER_LABELS: Record<LabAnswer, string> = { 1: '不认识', 2: '模糊', 3: '认识' }

export const TIER_MODEL_CODE = labVariantCode('current')
export const ROBUST_MODEL_CODE = labVariantCode('robust-boundary-plan')

/** The estimate that heads a record, and both models' results where the record has them. */
export function readResult({ result }: LabRecord): {
  headline: Partial<TierSizeEstimate>
  comparison?: LabComparison
} {
  if (result && 'v' in result) return { headline: result.robust.raw, comparison: result }
  return { headline: result ?? {} }
}

export function formatSize(size = 0): string {
  return formatCount(Math.round(size))
}
