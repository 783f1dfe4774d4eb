import { cardWordOf } from '../../db/cards/cardWords'
import { lemmaCandidates } from '../../dictionary/lemmaCandidates'
import type { CocaFrequencyTable } from '../../vocab/cocaFrequency'

/** A word that a daily article is to contain. */
export interface ArticleTargetWord {
  lemma: string
  /** The card it came from, and how hard the user finds that. */
  cardId?: number
  rankScore?: number
  from: 'rank' | 'books' | 'vocabBand'
}

/** One of the cards that the user finds hardest. */
interface DifficultCard {
  cardId: number
  front: string
  rankScore: number
}

/** The frequency rank of a lemma, Infinity when it has none. */
type RankOf = (lemma: string) => number

const LEMMA_PATTERN = /^[a-z][a-z'-]*$/
const DEFAULT_FREQ_WINDOW = 5000

// Difficulty of a rank R: BASE - SLOPE · log10(R). A band reaches this far to both sides.
const DIFFICULTY_BASE = 11.781
const DIFFICULTY_SLOPE = 2.211
const BAND_REACH = 1.5

/** The first known lemma of a hard card's word, or null. */
function firstRankedLemma({ front }: DifficultCard, rankOf: RankOf): string | null {
  const lemmas = lemmaCandidates(cardWordOf({ front }))
  return lemmas.find((lemma) => LEMMA_PATTERN.test(lemma) && Number.isFinite(rankOf(lemma))) ?? null
}

/** The lemmas of the hardest cards, each with the first card that has it. */
export function buildRankedLemmaPool(cards: DifficultCard[], rankOf: RankOf): ArticleTargetWord[] {
  const pool = new Map<string, ArticleTargetWord>()
  for (const card of cards) {
    const lemma = firstRankedLemma(card, rankOf)
    if (lemma === null || pool.has(lemma)) continue
    pool.set(lemma, { lemma, cardId: card.cardId, rankScore: card.rankScore, from: 'rank' })
  }
  return [...pool.values()]
}

export function excludeLemmas(
  pool: ArticleTargetWord[],
  lemmas: ReadonlySet<string>,
): ArticleTargetWord[] {
  return pool.filter(({ lemma }) => !lemmas.has(lemma))
}

export function topByRankScore(pool: ArticleTargetWord[], count: number): ArticleTargetWord[] {
  return pool
    .toSorted(
      (a, b) => (b.rankScore ?? 0) - (a.rankScore ?? 0) || (a.cardId ?? 0) - (b.cardId ?? 0),
    )
    .slice(0, count)
}

/** The ranks around a vocabulary's edge, where words are neither known by heart nor out of reach. */
export function vocabBandRange(vocabularySize: number): { min: number; max: number } {
  const centre = DIFFICULTY_BASE - DIFFICULTY_SLOPE * Math.log10(vocabularySize)
  const rankAt = (difficulty: number) => 10 ** ((DIFFICULTY_BASE - difficulty) / DIFFICULTY_SLOPE)
  return { min: rankAt(centre + BAND_REACH), max: rankAt(centre - BAND_REACH) }
}

/** The most frequent words of the band. */
export function wordsInVocabBand(
  table: CocaFrequencyTable,
  vocabularySize: number,
  excluded: ReadonlySet<string>,
  count: number,
): string[] {
  const { min, max } = vocabBandRange(vocabularySize)
  return Object.entries(table)
    .filter(([word, { r }]) => r >= min && r <= max && !excluded.has(word))
    .sort(([, a], [, b]) => a.r - b.r)
    .slice(0, count)
    .map(([word]) => word)
}

/** The ranks from which an article may take its other words. */
export function frequencyWindowOf(vocabularySize: number | null | undefined): number {
  const isKnown = Number.isFinite(vocabularySize) && vocabularySize! > 0
  return isKnown ? Math.floor(vocabularySize!) : DEFAULT_FREQ_WINDOW
}
