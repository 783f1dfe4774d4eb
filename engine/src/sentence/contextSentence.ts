import { collapseSpace } from '../shared/text/collapseSpace'
import { isInsideCharacter } from '../shared/text/surrogates'
import { normalizeExampleText } from './exampleText'
import { extractSingleSentence } from './singleSentence'

const MAX_CONTEXT_CHARS = 600

/** What may follow the mark that ends a sentence. */
const CLOSERS = `[)\\]"'’”»」』]*`
const COMPLETE = new RegExp(`[.!?]${CLOSERS}$`)
const NEXT_END = new RegExp(`[.!?]${CLOSERS}(?=\\s|$)`)

/**
 * The sentence in which a word was looked up, ready to be kept with it. Offsets of −1 mean that the
 * selection could not be placed in the block; the fallback, the selected text itself, then serves.
 */
export function buildContextSentence(
  text: string,
  start: number,
  end: number,
  fallback = '',
): string {
  let sentence = collapseSpace(extractSingleSentence(text, start, end) || fallback)
  if (sentence && end >= 0 && !COMPLETE.test(sentence)) {
    sentence += NEXT_END.exec(text.slice(end))?.[0] ?? ''
  }
  const context = normalizeExampleText(sentence)
  if (context.length <= MAX_CONTEXT_CHARS) return context
  const halves = isInsideCharacter(context, MAX_CONTEXT_CHARS)
  return context.slice(0, halves ? MAX_CONTEXT_CHARS - 1 : MAX_CONTEXT_CHARS)
}
