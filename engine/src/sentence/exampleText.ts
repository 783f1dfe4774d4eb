/*
 * Makes a sentence cut from running text able to stand alone. Speech with an attribution is
 * rebuilt in straight double quotes; other text loses up to two wrapping pairs and then the quotes
 * at its edges that lack a partner. Speech that turns out empty gets only that last step.
 */
import { splitDialogue } from './attribution'
import { closesQuotation, opensQuotation, QUOTES, unwrapQuotes } from './quotes'

const LEADING_QUOTES = new RegExp(`^[\\s${QUOTES}]+(?=[A-Za-z0-9])`)
const QUOTES_BEFORE_MARK = new RegExp(`[\\s${QUOTES}]+(?=[.!?]$)`)
const TRAILING_QUOTES = new RegExp(`[\\s${QUOTES}]+$`)

/** Frees a sentence cut out of a page from the quotes of its neighbours, and tidies quoted speech. */
export function normalizeExampleText(text: string): string {
  const sentence = text.trim()
  const parts = splitDialogue(sentence)
  if (parts) return repairDialogue(parts.dialogue, parts.attribution) ?? dropStrayQuotes(sentence)
  const inside = unwrapQuotes(sentence)?.trim()
  return dropStrayQuotes(inside === undefined ? sentence : (unwrapQuotes(inside) ?? inside))
}

function dropStrayQuotes(text: string): string {
  let sentence = text.trim()
  if (!opensQuotation(sentence)) sentence = sentence.replace(LEADING_QUOTES, '')
  for (const run of [QUOTES_BEFORE_MARK, TRAILING_QUOTES]) {
    // The text in front of the run decides: in `He left".` no quote is open before the mark, so
    // the result is `He left.`
    sentence = sentence.replace(run, (quotes, index: number) =>
      [...quotes].some((quote) => closesQuotation(sentence.slice(0, index), quote)) ? quotes : '',
    )
  }
  return sentence.trim()
}

function repairDialogue(dialogue: string, attribution: string): string | undefined {
  const spoken = dialogue
    .replace(/^(?:["“”「『«]+|')/, '')
    .replace(/["'“”」』»]\s*,?\s*$/, '')
    .replace(/,\s*$/, '')
    .trim()
  if (!spoken) return undefined
  // "Go" becomes `"Go," he said`, while "Go!" keeps its own mark.
  const comma = /[.!?…—-]$/.test(spoken) ? '' : ','
  return `"${spoken}${comma}" ${attribution}`
}
