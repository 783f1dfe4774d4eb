import type { TierWordEntry } from '../../../engine/src/protocol'
import { lemmaCandidates } from '../../dictionary/lemmaCandidates'
import { singleFlight } from '../../utils/async'
import { createTimeSlicer, yieldToMain } from '../../utils/yieldToMain'
import { loadCocaFrequency } from '../../vocab/cocaFrequency'
import { rankedWords } from '../../vocab/rankedWords'
import {
  BEYOND_TIER,
  beyondSegmentOf,
  buildTierIndex,
  loadExamTags,
  type TierIndex,
} from '../../vocab/vocabTierEstimator'

/** The words that the page colours. */
export interface TierTable {
  words: TierWordEntry[]
  /** Entries for the inflected forms among tokens that the table lacks. */
  variantsFor: (tokens: string[]) => TierWordEntry[]
}

/** A word of the first tier that is this frequent counts as simple, and so does a form of such a word. */
const SIMPLE_RANK = 2000

/** Forms of frequent words that one can't understand from them. */
const FORMS_WITH_OWN_MEANING = new Set(
  `barring bearing bowling canned dogged dues footing icing longing outing rung seasoned seasoning
  siding stricken taxing wrought`.split(/\s+/),
)

/** Exam lists hold the function words too, and a colour on those is only noise. */
const WORDWISE_STOP_WORDS = new Set(
  `a an the this that these those some any each every no all both such
  i me my mine you your yours he him his she her hers it its we us our ours they them their theirs
  myself yourself himself herself itself ourselves themselves who whom whose which what
  be am is are was were been being have has had having do does did done
  will would shall should can could may might must
  and or but nor so yet if as than because while when where why how then there here not
  of in on at to for from by with about into onto up down out off over under too very mr mrs ms`.split(
    /\s+/,
  ),
)

let tierIndex: TierIndex | undefined

const loadReaderTierIndex = singleFlight(async () => {
  if (tierIndex) return tierIndex
  const [table, examTags] = await Promise.all([loadCocaFrequency(), loadExamTags()])
  await yieldToMain()
  // Sorted in a task of its own; the index finds the list cached.
  rankedWords(table)
  await yieldToMain()
  tierIndex = await buildTierIndex(table, examTags)
  await yieldToMain()
  return tierIndex
})

export async function loadTierTable(tiers: readonly number[], fade: boolean): Promise<TierTable> {
  return buildTierTable(await loadReaderTierIndex(), tiers, fade)
}

export async function buildTierTable(
  index: TierIndex,
  tiers: readonly number[],
  fade: boolean,
): Promise<TierTable> {
  const words = await collectWordwiseWords(index, tiers, fade)
  const byWord = new Map(words.map((entry) => [entry.word, entry]))
  return { words, variantsFor: (tokens) => tierVariantsForTokens(tokens, byWord) }
}

/** Simple words are faded, or with `fade` off left out. */
async function collectWordwiseWords(index: TierIndex, tiers: readonly number[], fade: boolean) {
  const pause = createTimeSlicer()
  const rankOf = (word: string) => index.byWord.get(word)?.cocaRank ?? Number.POSITIVE_INFINITY
  const isFrequent = (word: string) => rankOf(word) <= SIMPLE_RANK
  const isSimple = (word: string, tier: number) => {
    if (tier === 1) return lemmaCandidates(word).some(isFrequent)
    // "Comely" and "stately" are no forms of "come" and "state".
    if (word.endsWith('ly') || FORMS_WITH_OWN_MEANING.has(word)) return false
    return lemmaCandidates(word).some((lemma) => lemma !== word && isFrequent(lemma))
  }
  const entries: TierWordEntry[] = []
  for (const tier of tiers) {
    for (const word of index.wordsByTier[tier] ?? []) {
      await pause()
      if (WORDWISE_STOP_WORDS.has(word)) continue
      if (isSimple(word, tier)) {
        if (fade) entries.push({ word, tier, faded: true })
      } else if (tier === BEYOND_TIER) {
        entries.push({ word, tier, segment: beyondSegmentOf(rankOf(word)) })
      } else {
        entries.push({ word, tier })
      }
    }
  }
  return entries
}

function tierVariantsForTokens(tokens: string[], table: Map<string, TierWordEntry>) {
  const words = new Set(tokens.map((token) => token.trim().toLowerCase()))
  return [...words].flatMap((word) => {
    if (table.has(word) || WORDWISE_STOP_WORDS.has(word)) return []
    const lemma = lemmaCandidates(word).find((candidate) => table.has(candidate))
    return lemma ? [{ ...table.get(lemma)!, word }] : []
  })
}
