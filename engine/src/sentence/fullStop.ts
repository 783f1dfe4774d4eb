import { withoutSoftHyphens } from '../shared/text/softHyphens'
import { NON_TERMINAL_ABBREVIATIONS, SENTENCE_STARTERS } from './abbreviations'

/** As much of the text around a full stop as the rules below can need. */
export const STOP_CONTEXT_LENGTH = 80

const SENTENCE_START = /^[\s"'“”‘’([]*[\p{Lu}\p{Script=Han}]/u

/** Whether the full stop that ends `before` also ends its sentence, judged by the text behind it. */
export function shouldBreakAfterPeriod(before: string, after: string): boolean {
  const next = textBehindStop(after)
  return !next || (SENTENCE_START.test(next) && !isAbbreviation(before, after))
}

/** Whether the full stop that ends `before` belongs to an abbreviation within its sentence. */
export function isAbbreviation(before: string, after: string): boolean {
  const text = withoutSoftHyphens(before)
  const word = /(\p{L}[\p{L}\p{M}.]*)\.$/u.exec(text)?.[1]
  // "Said I." is a whole sentence, "Robert I." is not.
  if (!word || /(?:^|\s)\p{Ll}+\s+I\.$/u.test(text)) return false
  const next = textBehindStop(after)
  const letters = word.replaceAll('.', '').toLowerCase()
  const isInitial = letters.length === 1
  if (isInitial || /^[a-z]\./i.test(next)) return true

  const isAcronym = /[a-z]\.[a-z]/i.test(word)
  if (!isAcronym && !NON_TERMINAL_ABBREVIATIONS.has(letters)) return false
  const [nextWord = ''] = /[A-Za-z\u00C0-\u024F]+/.exec(next) ?? []
  const isNumeral = /^I[,.;:)]/.test(next)
  return isNumeral || !SENTENCE_START.test(next) || !SENTENCE_STARTERS.has(nextWord.toLowerCase())
}

function textBehindStop(after: string): string {
  return withoutSoftHyphens(after)
    .replace(/^["'“”‘’)\]]+/, '')
    .trimStart()
}
