import type { SenseSelection } from '../../db/database'
import type { SenseCandidateGroup } from '../../dictionary/glossLines'
import { type LookedUpWord, lookupWordWithPhonetic } from '../../dictionary/senseCandidates'

/** A failed lookup counts as a word that the dictionary lacks. */
export function lookUpWord(word: string): Promise<LookedUpWord> {
  return lookupWordWithPhonetic(word).catch(() => ({ word, candidates: [] }))
}

/** The words of a pasted list, each once and in its first spelling; blanks belong to phrases. */
export function splitWordList(text: string): string[] {
  const words = new Map<string, string>()
  for (const piece of text.split(/[\r\n\t,;，；、]+/)) {
    const word = piece.trim()
    const key = word.toLowerCase()
    if (word && !words.has(key)) words.set(key, word)
  }
  return [...words.values()]
}

/** The first sense of each part of speech, for words that are added without a choice. */
export function sensesFromCandidates(groups: SenseCandidateGroup[]): SenseSelection[] {
  return groups.flatMap(({ pos, definitions: [text], examples: [example] }) => {
    if (!text) return []
    const { en, zh } = example ?? {}
    return [{ pos, text, ...(en && { exampleEn: en }), ...(zh && { exampleZh: zh }) }]
  })
}

/** The same senses in one line. */
export function joinGlosses(groups: SenseCandidateGroup[]): string {
  return sensesFromCandidates(groups)
    .map(({ text }) => text)
    .join('；')
}
