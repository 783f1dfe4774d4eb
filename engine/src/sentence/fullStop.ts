import { withoutSoftHyphens } from '../shared/text/softHyphens'
import { NON_TERMINAL_ABBREVIATIONS, SENTENCE_STARTERS } from './abbreviations'

const SENTENCE_START = /^[\s"'“”‘’([]*[\p{Lu}\p{Script=Han}]/u

/** Whether the full stop that ends `before` also ends its sentence, judged by the text behind it. */
export function shouldBreakAfterPeriod(before: string, after: string): boolean {
  const next = withoutSoftHyphens(after)
    .replace(/^["'“”‘’)\]]+/, '')
    .trimStart()
  if (!next) return true
  if (!SENTENCE_START.test(next)) return false

  const word = /([a-z][a-z.]*)\.$/i.exec(withoutSoftHyphens(before))?.[1]
  if (!word) return true
  const letters = word.replaceAll('.', '').toLowerCase()
  const isInitial = letters.length === 1
  if (isInitial || /^[a-z]\./i.test(next)) return false

  const isAcronym = /[a-z]\.[a-z]/i.test(word)
  if (!isAcronym && !NON_TERMINAL_ABBREVIATIONS.has(letters)) return true
  return SENTENCE_STARTERS.has(/[A-Za-z\u00C0-\u024F]+/.exec(next)?.[0].toLowerCase() ?? '')
}
