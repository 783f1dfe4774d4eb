import { isChineseTerm, segmentChinese } from '../../src/dictionary/chineseText.ts'
import { isSingleWord } from './common.ts'
import type { Entry, Sources } from './entries.ts'

const RAREST_RANK = 60_000

/**
 * The Chinese terms that lead to an entry, with their prominence: every sense as a whole, and far
 * more weakly the words inside it. Early senses and frequent words come first.
 */
export function chineseTermsOf({ word, lines }: Entry, { ranks, wordnet }: Sources) {
  const terms = new Map<string, number>()
  if (!isSingleWord(word) && !wordnet.lemmas.has(word)) return terms
  const add = (term: string, prominence: number) =>
    terms.set(term, Math.max(prominence, terms.get(term) ?? 0))
  const rank = Math.min(RAREST_RANK, ranks.get(word) ?? RAREST_RANK)
  const frequency = Math.round(400 * (1 - Math.log(rank) / Math.log(RAREST_RANK)))

  for (const [row, { senses, isNote }] of lines.entries()) {
    if (isNote) continue
    for (const [place, sense] of senses.entries()) {
      const bare = sense.replace(/（[^）]*）|[（）…]/g, '').trim()
      if (isChineseTerm(bare)) add(bare, Math.round(600 / (1 + place + row / 2)) + frequency)
      if (bare.length < 2 || !ranks.has(word)) continue
      for (const term of segmentChinese(bare)) {
        add(term, Math.round(100 / (1 + place)) + Math.round(frequency / 4))
      }
    }
  }
  return terms
}
