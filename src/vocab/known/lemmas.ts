import { withoutSoundsAndLinks, withoutTags } from '../../db/cards/cardWords'
import { lemmaCandidates } from '../../dictionary/lemmaCandidates'
import { fillGaps } from '../../utils/markup/gaps'
import type { CocaFrequencyTable } from '../cocaFrequency'
import { bestLemma } from '../cocaLemma'

/** The word of the table that a card teaches; null for a front of more than two words. */
export function extractLemma(front: string, table: CocaFrequencyTable): string | null {
  const text = withoutTags(withoutSoundsAndLinks(fillGaps(front)))
  const words = text.trim().toLowerCase().split(/\s+/)
  if (words.length > 2) return null
  for (const word of words) {
    const candidates = lemmaCandidates(word.replace(/[^a-z'-]/g, ''))
    const lemma = candidates.find((candidate) => Object.hasOwn(table, candidate))
    if (lemma) return lemma
  }
  return null
}

/** `bestLemma` with a memory, for walks that meet the same forms again and again. */
export function createLemmaFinder(table: CocaFrequencyTable): (form: string) => string | null {
  const lemmas = new Map<string, string | null>()
  return (form) => {
    let lemma = lemmas.get(form)
    if (lemma === undefined) {
      lemma = bestLemma(form, table)
      lemmas.set(form, lemma)
    }
    return lemma
  }
}
