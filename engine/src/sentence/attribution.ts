import { QUOTES } from './quotes'

const ATTRIBUTION_VERBS =
  `said answered replied asked whispered shouted muttered exclaimed continued
  added thought declared announced demanded insisted suggested warned promised agreed murmured growled
  hissed sighed snapped barked cried yelled laughed chuckled nodded groaned moaned screamed grunted
  huffed sobbed gasped giggled snorted stammered stuttered`.split(/\s+/)

/** "the old man whispered", "She said" and what follows up to the sentence's mark. */
const ATTRIBUTION = `(?:[a-z][a-z'\\s-]{0,50}|[a-z]+)\\s+(?:${ATTRIBUTION_VERBS.join('|')})\\b[^.!?]*`

const ATTRIBUTION_ONLY = new RegExp(`^${ATTRIBUTION}[.!?]?\\s*$`, 'i')

/** True for "she asked." and its like, which say who spoke but not what. */
export function isAttributionOnly(sentence: string): boolean {
  return !new RegExp(`[${QUOTES}]`).test(sentence) && ATTRIBUTION_ONLY.test(sentence)
}

const QUOTE_END = `(?:,\\s*["'“”]|["'“”]\\s*,|”)`

const DIALOGUE = new RegExp(`^\\s*(.+?${QUOTE_END})\\s+(${ATTRIBUTION}[.!?])\\s*$`, 'i')

/** Parts a line of dialogue from the words that name its speaker; nothing for any other text. */
export function splitDialogue(text: string): { dialogue: string; attribution: string } | undefined {
  const [, dialogue, attribution] = DIALOGUE.exec(text) ?? []
  return dialogue && attribution ? { dialogue, attribution } : undefined
}
