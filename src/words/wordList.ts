import type { SenseSelection } from '../db/database'
import type { SenseCandidateGroup } from '../dictionary/senseCandidates'

/** For pickers of senses where none can have a card yet; one object, so that nothing redraws. */
export const EMPTY_CARDIFIED_SENSES: ReadonlySet<string> = new Set()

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
