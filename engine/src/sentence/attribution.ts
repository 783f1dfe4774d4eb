import { SENTENCE_STARTERS } from './abbreviations'
import { closesQuotation } from './quotes'

const VERBS = `said answered replied asked whispered shouted muttered exclaimed continued
  added thought declared announced demanded insisted suggested warned promised agreed murmured growled
  hissed sighed snapped barked cried yelled laughed chuckled nodded groaned moaned screamed grunted
  huffed sobbed gasped giggled snorted stammered stuttered`.split(/\s+/)

/** "the old man whispered", "said Holmes" and what follows up to the sentence's mark. */
const ATTRIBUTION = new RegExp(
  `^(?:[a-z.'’-]+\\s+){0,4}(?:${VERBS.join('|')})\\b[^"“”]*[.!?]$`,
  'i',
)

const MAX_WORDS = 8
/** After a question, a name with more words behind it rather begins a sentence of its own. */
const MAX_WORDS_AFTER_NAME = 3

/** True for "she asked." and its like, which say who spoke but not what. */
export function isShortAttribution(sentence: string): boolean {
  const text = sentence.trim()
  const words = text.split(/\s+/)
  const [first = ''] = words
  const isCapital = /^\p{Lu}/u.test(first) && first !== 'I'
  if (isCapital && SENTENCE_STARTERS.has(first.toLowerCase())) return false
  return words.length <= (isCapital ? MAX_WORDS_AFTER_NAME : MAX_WORDS) && ATTRIBUTION.test(text)
}

/** The quote behind a piece of speech, on either side of the mark that it always has. */
const SPEECH_END = /(?:[,.!?…—-]\s*(["'“”])|(["'“”])\s*,)\s+/g

/** Parts a line of dialogue from the words that name its speaker; nothing for any other text. */
export function splitDialogue(text: string): { dialogue: string; attribution: string } | undefined {
  for (const { 0: end, 1: quote = '', 2: quoteBeforeComma, index } of text.matchAll(SPEECH_END)) {
    const start = index + end.length
    const attribution = text.slice(start)
    if (!ATTRIBUTION.test(attribution)) continue
    if (!closesSpeech(text.slice(0, index), quote || quoteBeforeComma!)) continue
    return { dialogue: text.slice(0, start).trim(), attribution }
  }
  return undefined
}

/** The speech has begun with the text or before it; words quoted in a narration begin within. */
function closesSpeech(before: string, quote: string): boolean {
  const [opening = ''] = /^\s*["'“”]/.exec(before) ?? []
  // Everywhere else it is an apostrophe.
  if (quote === "'") return opening.endsWith(quote)
  return !closesQuotation(before.slice(opening.length), quote)
}
