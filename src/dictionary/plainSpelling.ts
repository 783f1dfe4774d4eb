/** Words that are in capitals an abbreviation as well, or a month. */
const WORDS_IN_HEADLINES = new Set(
  'AD AM COL FIG ICE IT LED LENT MAR MAY PIN RAM REV RIP SAT US WED WHO ZIP'.split(' '),
)

/** "May I come in?", "Miss this train and …": the sentence's own capital. */
const BEGINNING =
  /^(?:May\s+(?:I|God|Heaven|(?!(?:is|was|has|had|and|or)\b)\p{Ll}+)|(?:Lent|Miss|Sat)\s+\p{Ll}+)\b/u

/**
 * A word of a text as it would stand inside a sentence: "us" for the "US" of the headline "HE TOLD US".
 * The dictionary tells "US" and "Miss" from "us" and "miss" by their capitals.
 */
export function plainSpelling(word: string, sentence: string): string {
  const isHeadline = !/\p{Ll}/u.test(sentence) && /\p{L}\P{L}+\p{L}/u.test(sentence)
  if (isHeadline) return WORDS_IN_HEADLINES.has(word) ? word.toLowerCase() : word
  const at = sentence.indexOf(word)
  const isFirst = at >= 0 && /(?:^|[.!?…:]\P{L}*\s|["“‘'(—])\P{L}*$/u.test(sentence.slice(0, at))
  return isFirst && BEGINNING.test(sentence.slice(at)) ? word.toLowerCase() : word
}
