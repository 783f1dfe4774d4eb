import {
  EVERYDAY_PROMINENCE,
  GIVEN_PROMINENCE,
  isChineseTerm,
  segmentChinese,
} from '../../src/dictionary/chineseText.ts'
import { isSingleWord } from './common.ts'
import type { Entry, Sources } from './entries.ts'

const RAREST_RANK = 60_000
const COMMON_RANK = 3000

/**
 * Makes the Chinese terms that lead to an entry, with their prominence. Those that the team gives a
 * word come first; then every sense as a whole, and far more weakly the words inside it. Early senses
 * and frequent words go before others.
 */
export function createChineseIndexer(sources: Sources) {
  const { ranks, wordnet, lexicon, everydayTerms } = sources
  const everyday = new Set([...everydayTerms.values()].flat().map(({ term }) => term))
  /** The rank of the commonest word that a term is the first rendering of, where that is a common one. */
  const mainRanks = new Map<string, number>()
  for (const [word, { parts }] of lexicon) {
    const term = parts[0] && bareTerm(parts[0].renderings[0]!)
    const rank = ranks.get(word) ?? RAREST_RANK
    if (term && rank <= COMMON_RANK)
      mainRanks.set(term, Math.min(rank, mainRanks.get(term) ?? rank))
  }

  function termsGivenTo(word: string, skippedPos = ''): string[] {
    const parts = lexicon.get(word)?.parts.filter(({ pos }) => pos !== skippedPos) ?? []
    const renderings = parts.flatMap((part) => part.renderings.map(withoutRemarks))
    const terms = everydayTerms.get(word)?.filter(({ pos }) => pos !== skippedPos) ?? []
    return [
      // People search for 生气, not for 生气的.
      ...renderings.flatMap((rendering) => [bareTerm(rendering), rendering]),
      ...terms.map(({ term }) => term),
    ].filter(isChineseTerm)
  }

  /** A plural is found by what its singular doesn't mean, as "glasses" is by 眼镜; a verb form never. */
  function termsGivenToForm(word: string, lemma: string): string[] {
    const known = termsGivenTo(lemma)
    return termsGivenTo(word, 'v.').filter((term) => !known.includes(term))
  }

  return ({ word, rank = RAREST_RANK, lines, formOf }: Entry): Map<string, number> => {
    const terms = new Map<string, number>()
    const add = (term: string, prominence: number) =>
      terms.set(term, Math.max(prominence, terms.get(term) ?? 0))
    const frequency = frequencyScore(rank)

    const given = formOf ? termsGivenToForm(word, formOf) : termsGivenTo(word)
    for (const [place, term] of given.entries()) {
      // "Way" also means 习惯, but whoever searches for that wants "habit".
      const bare = bareTerm(term)
      const mainRank = bare === given[0] ? rank : (mainRanks.get(bare) ?? rank)
      const score = frequencyScore(Math.max(rank, mainRank))
      add(term, GIVEN_PROMINENCE + Math.round(200 / (1 + place)) + score)
    }
    for (const { term, place } of everydayTerms.get(word) ?? []) {
      // A search is in lower case, as for "u盘".
      add(term.toLowerCase(), EVERYDAY_PROMINENCE + Math.round(100 / (1 + place)))
    }
    if (formOf || (!isSingleWord(word) && !wordnet.lemmas.has(word))) return terms

    // For an everyday term the list is complete: what else means it is a rarity.
    const addSense = (term: string, prominence: number) => {
      if (isChineseTerm(term) && !everyday.has(term)) add(term, prominence)
    }
    for (const [row, { senses, isNote }] of lines.entries()) {
      if (isNote) continue
      for (const [place, sense] of senses.entries()) {
        const bare = withoutRemarks(sense)
        addSense(bare, Math.round(200 / (1 + place + row / 2)) + frequency)
        if (bare.length < 2 || !ranks.has(word)) continue
        for (const term of segmentChinese(bare)) {
          addSense(term, Math.round(50 / (1 + place)) + Math.round(frequency / 8))
        }
      }
    }
    return terms
  }
}

function frequencyScore(rank: number): number {
  return Math.round(1200 * (1 - Math.log(Math.min(rank, RAREST_RANK)) / Math.log(RAREST_RANK)))
}

function bareTerm(rendering: string): string {
  return withoutRemarks(rendering).replace(/[的地]$/, '')
}

function withoutRemarks(sense: string): string {
  return sense.replace(/（[^）]*）|[（）…]/g, '').trim()
}
