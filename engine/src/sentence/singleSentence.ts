import type { TextSpan } from '../shared/text/textSpan'
import { isShortAttribution } from './attribution'
import { QUOTES } from './quotes'
import { sentenceAt } from './sentences'

const ENDS_WITH_QUOTE = new RegExp(`[${QUOTES}][.!?]?\\s*$`)

/** The sentence that holds the start of a selection, as it stands in the text; empty when there is none. */
export function extractSingleSentence(text: string, start: number, end: number): string {
  const span = start < 0 || end < 0 ? undefined : singleSentence(text, start)
  return span ? text.slice(span.start, span.end) : ''
}

/** A short "she asked." comes with the question in front of it, from which its mark has parted it. */
export function singleSentence(text: string, offset: number): TextSpan | undefined {
  const sentence = sentenceAt(text, offset)
  if (!sentence?.start || !isShortAttribution(text.slice(sentence.start, sentence.end))) {
    return sentence
  }
  const speech = sentenceAt(text, sentence.start - 1)!
  const isSpeech = ENDS_WITH_QUOTE.test(text.slice(speech.start, speech.end))
  return isSpeech ? { start: speech.start, end: sentence.end } : sentence
}
