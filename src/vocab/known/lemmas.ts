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

type FindLemma = (text: string) => string | null

/** `bestLemma` with a memory that lives as long as the table. */
export const lemmaFinderOf = rememberLemmas(bestLemma)
/** The same for `extractLemma`. */
export const frontLemmaFinderOf = rememberLemmas(extractLemma)

function rememberLemmas(find: (text: string, table: CocaFrequencyTable) => string | null) {
  const finders = new WeakMap<CocaFrequencyTable, FindLemma>()
  return (table: CocaFrequencyTable): FindLemma => {
    let finder = finders.get(table)
    if (!finder) {
      const lemmas = new Map<string, string | null>()
      finder = (text) => {
        let lemma = lemmas.get(text)
        if (lemma === undefined) {
          lemma = find(text, table)
          lemmas.set(text, lemma)
        }
        return lemma
      }
      finders.set(table, finder)
    }
    return finder
  }
}
