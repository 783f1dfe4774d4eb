/** Headlines have the plain word more often than what it means in capitals; "PIN" and "ZIP" they haven't. */
const WORDS_IN_HEADLINES = new Set('AM ICE IT LED LENT MAY SAT US WED WHO'.split(' '))

/** "May I come in?", "Miss this train and …": the sentence's own capital. */
const BEGINNING =
  /^(?:May\s+(?:I|God|Heaven|(?!(?:is|was|has|had|and|or)\b)\p{Ll}+)|(?:Lent|Miss|Sat)\s+\p{Ll}+)\b/u

/** What stands beside the bank in the news, and beside the verb hardly ever. */
const BEFORE_BANK = 'the|a|former|York|U\\.?S\\.?|after|as|at|by|expects?|for|in|of'
const AFTER_BANK = `board|chair\\w*|decisions?|funds|governors?|meetings?|minutes|officials?|policy\\w*|
  presidents?|rates?|vice|watchers?|can|could|has|is|may|might|will|would|cuts?|expects|faces|held|hikes?|
  hiked|holds|keeps|kept|leaves|lowers|lowered|meets|pauses|paused|plans|raises|raised|says|sees|
  signals|signall?ed|wants|warns|weighs|to\\s+(?:cut|hike|hold|keep|lower|pause|raise)`
const BANK = new RegExp(
  `\\b(?:${BEFORE_BANK})\\s+Fed\\b|\\bFed(?:['’]s|\\)|\\s+(?:${AFTER_BANK.replace(/\n\s*/g, '')}))(?!\\p{L})`,
  'iu',
)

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
