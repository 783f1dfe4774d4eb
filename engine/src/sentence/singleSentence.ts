import { isAttributionOnly } from './attribution'
import { boundariesOf, sentenceByPattern } from './boundaries'
import { QUOTES } from './quotes'
import { endsWithTitle, sentenceAt } from './segments'

/** The sentence that holds the start of a selection, as it stands in the text; empty when there is none. */
export function extractSingleSentence(text: string, start: number, end: number): string {
  if (!text || start < 0 || end < 0) return ''
  const sentence = segmentedSentence(text, start, end) || sentenceByPattern(text, start, end)
  return withDialogue(text, start, sentence)
}

function segmentedSentence(text: string, start: number, end: number): string {
  const found = sentenceAt(text, start)
  if (!found) return ''
  const sentence = text.slice(found.start, found.end)
  const { target } = found
  const joinsTwo = boundariesOf(text).some(
    (boundary) =>
      boundary.start >= target.start &&
      boundary.start < target.end &&
      target.end - boundary.end > 5,
  )
  if (!joinsTwo) return sentence
  const shorter = sentenceByPattern(text, start, end)
  return shorter && shorter.length < sentence.length && !endsWithTitle(shorter) ? shorter : sentence
}

const ENDS_WITH_QUOTE = new RegExp(`[${QUOTES}][.!?]?$`)

/** Puts the question or exclamation back in front of the "she asked" that was cut off from it. */
function withDialogue(text: string, start: number, sentence: string): string {
  const attribution = sentence.trim()
  if (!isAttributionOnly(attribution)) return sentence
  const before = text.slice(0, Math.max(text.lastIndexOf(attribution, start), 0)).trimEnd()
  if (!ENDS_WITH_QUOTE.test(before)) return sentence
  const dialogue = before.slice(boundariesOf(before).at(-1)?.end ?? 0).trim()
  return `${dialogue} ${attribution}`
}
