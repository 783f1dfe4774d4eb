/** Headlines have the plain word more often than what it means in capitals; "PIN" and "ZIP" they haven't. */
const WORDS_IN_HEADLINES = new Set('AM ICE IT LED LENT MAY SAT US WED WHO'.split(' '))

/** "May I come in?", "Miss this train and …": the sentence's own capital. */
const BEGINNING =
  /^(?:May\s+(?:I|God|Heaven|(?!(?:is|was|has|had|and|or)\b)\p{Ll}+)|(?:Lent|Miss|Sat)\s+\p{Ll}+)\b/u

/** "The Fed", "as Fed officials say". No verb begins behind the first words, or goes before the last ones. */
const BANK =
  /\b(?:the|a|former|York|U\.?S\.?|after|as|at|by|expects?|for|in|of)\s+Fed\b|\bFed(?:['’]s|\)|\s+(?:board|chair\w*|decisions?|funds|governors?|meetings?|minutes|officials?|policy\w*|rates?|is|has|will|would|says|cuts|holds|keeps|lowers|raises))(?!\p{L})/iu

/**
 * A word of a text as it would stand inside a sentence: "us" for the "US" of the headline "HE TOLD US".
 * The dictionary tells "US" and "Miss" from "us" and "miss" by their capitals.
 */
export function plainSpelling(word: string, sentence: string): string {
  // Verse and titles have the verb with a capital too: "How We Fed the Baby".
  if (/^fed$/i.test(word)) return BANK.test(sentence) ? word : 'fed'
  const isHeadline = !/\p{Ll}/u.test(sentence) && /\p{L}\P{L}+\p{L}/u.test(sentence)
  if (isHeadline) {
    // No sentence begins with "us", and no article stands before it.
    const isCountry = word === 'US' && /(?:^\P{L}*|\bTHE )US\b/u.test(sentence)
    return WORDS_IN_HEADLINES.has(word) && !isCountry ? word.toLowerCase() : word
  }
  const at = sentence.indexOf(word)
  const isFirst = at >= 0 && /(?:^|[.!?…:]\P{L}*\s|["“‘'(—])\P{L}*$/u.test(sentence.slice(0, at))
  return isFirst && BEGINNING.test(sentence.slice(at)) ? word.toLowerCase() : word
}
