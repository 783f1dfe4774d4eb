import { collapseSpace } from '../shared/text/collapseSpace'
import { spanAround } from '../shared/text/textSpan'
import { normalizeExampleText } from './exampleText'
import { singleSentence } from './singleSentence'

const MAX_CONTEXT_CHARS = 600

/** The mark that ends a sentence, with what may follow it. */
const NEXT_END = /[.!?][)\]"'’”»」』]*(?=\s|$)/

/**
 * The sentence in which a word was looked up, ready to be kept with it; of a very long one the part
 * around the word. Offsets of −1 mean that the selection could not be placed in the block; the fallback,
 * the selected text itself, then serves.
 */
export function buildContextSentence(
  text: string,
  start: number,
  end: number,
  fallback = '',
): string {
  const span = start < 0 || end < 0 ? undefined : singleSentence(text, start)
  let sentence = collapseSpace(span ? text.slice(span.start, span.end) : '')
  // A line end has cut it off.
  if (/[\p{L}\p{N}]$/u.test(sentence)) sentence += NEXT_END.exec(text.slice(end))?.[0] ?? ''
  const context = normalizeExampleText(sentence || collapseSpace(fallback))
  const place = span ? collapseSpace(text.slice(span.start, start)).length : 0
  const { start: from, end: to } = spanAround(
    context,
    { start: place, end: place + Math.max(0, end - start) },
    MAX_CONTEXT_CHARS,
  )
  return context.slice(from, to)
}
