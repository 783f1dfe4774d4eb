import type { CocaFrequencyTable } from '../cocaFrequency'
import type { Random } from '../random'
import { generatePseudowords } from './pseudowords'
import type { TierSizeEstimate } from './sizeEstimate'
import { AnswerLevel, clampLevel } from './tierAnswers'
import type { TierIndex } from './tierIndex'
import {
  createTierSession,
  nextTierWord,
  PSEUDOWORD_SLOTS,
  recordTierAnswer,
  type SamplerMode,
  TEST_ITEM_COUNT,
  type TierSession,
} from './tierSampler'
import { estimateTierSizeV2, tierSizeIntervalV2 } from './vocabTierEstimatorV2'

export interface TierTestItem {
  word: string
  isPseudoword: boolean
}

export interface TierTestSession {
  sampler: TierSession
  /** The next position to fill. */
  position: number
  /** To real words. */
  answers: ReadonlyMap<string, number>
  pseudowordPresented: number
  pseudowordAnswers: Map<string, number>
}

export interface TierTestEstimate {
  /** Not rounded. */
  estimateSize: number
  ci95: [number, number]
  pseudowordPresented: number
  /** Pseudowords that the user claimed to know. */
  pseudowordHits: number
  raw: TierSizeEstimate
}

export interface TierTestEngine {
  id: 'tier'
  itemCount: number
  plannedPseudowords: number
  createSession: () => TierTestSession
  /** Null when the position has no item; the next call moves on to the following one. */
  nextItem: (session: TierTestSession) => TierTestItem | null
  recordAnswer: (session: TierTestSession, item: TierTestItem, level: number) => void
  estimate: (session: TierTestSession) => TierTestEstimate
}

interface Options {
  /** Words beside those of the table that a pseudoword must not be. */
  extraRealWords?: ReadonlySet<string>
  mode?: SamplerMode
  random?: Random
}

/** Mixes the sampler's real words with the pseudowords that give guessing away. */
export function createTierTestEngine(
  index: TierIndex,
  table: CocaFrequencyTable,
  { extraRealWords, mode, random }: Options = {},
): TierTestEngine {
  return {
    id: 'tier',
    itemCount: TEST_ITEM_COUNT,
    plannedPseudowords: PSEUDOWORD_SLOTS.size,
    createSession() {
      const sampler = createTierSession(index, { mode, random })
      const { answers } = sampler
      return { sampler, position: 0, answers, pseudowordPresented: 0, pseudowordAnswers: new Map() }
    },
    nextItem(session) {
      if (session.position >= TEST_ITEM_COUNT) return null
      const isPseudoword = PSEUDOWORD_SLOTS.has(session.position++)
      const word = isPseudoword
        ? generatePseudowords(table, 1, extraRealWords, random)[0]
        : nextTierWord(session.sampler, index)?.word
      if (word === undefined) return null
      if (isPseudoword) session.pseudowordPresented += 1
      return { word, isPseudoword }
    },
    recordAnswer(session, { word, isPseudoword }, level) {
      if (isPseudoword) session.pseudowordAnswers.set(word, clampLevel(level))
      else recordTierAnswer(session.sampler, word, level)
    },
    estimate({ answers, pseudowordPresented, pseudowordAnswers }) {
      const raw = estimateTierSizeV2(index, answers)
      const { estimateSize } = raw
      // Resampled answers drift to one side when a tier has few, so the range may miss the result.
      const [low, high] = tierSizeIntervalV2(index, answers, { random })
      const claimed = [...pseudowordAnswers.values()].filter((level) => level === AnswerLevel.Known)
      return {
        estimateSize,
        ci95: [Math.min(low, Math.round(estimateSize)), Math.max(high, Math.round(estimateSize))],
        pseudowordPresented,
        pseudowordHits: claimed.length,
        raw,
      }
    },
  }
}
