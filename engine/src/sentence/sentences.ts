import type { TextSpan } from '../shared/text/textSpan'
import { isAbbreviation, STOP_CONTEXT_LENGTH } from './fullStop'
import { getSentenceSegmenter } from './segmenter'

/** The marks behind which a segmenter, if there is one, can miss that a quotation begins a sentence. */
const MARKS = /[.!?]["'”’)\]]*\s+(?=["'“‘(\p{Lu}])/gu

/** The sentence of a block of text that holds an offset, with the white space behind it. */
export function getSentenceRangeOffsets(text: string, offset: number): TextSpan | undefined {
  // The sentence is framed on the page, and a guess by the marks alone would show.
  return offset < 0 || !getSentenceSegmenter() ? undefined : sentenceAt(text, offset)
}

/** An offset behind the text means its last sentence. */
export function sentenceAt(text: string, offset: number): TextSpan | undefined {
  if (!text) return undefined
  const ends = sentenceEnds(text)
  const found = ends.findIndex((end) => offset < end)
  const index = found < 0 ? ends.length - 1 : found
  return { start: ends[index - 1] ?? 0, end: ends[index]! }
}

function sentenceEnds(text: string): number[] {
  const segments = getSentenceSegmenter()?.segment(text) ?? []
  const ends = new Set([
    ...Array.from(segments, ({ segment, index }) => index + segment.length),
    ...Array.from(text.matchAll(MARKS), ({ 0: mark, index }) => index + mark.length),
    text.length,
  ])
  return [...ends].sort((a, b) => a - b).filter((end) => endsSentence(text, end))
}

/** Segmenters also part "Mr." and its like from the name. */
function endsSentence(text: string, end: number): boolean {
  const before = text.slice(Math.max(0, end - STOP_CONTEXT_LENGTH), end)
  const stop = /\.(?=["'”’)\]]*\s*$)/.exec(before)
  if (!stop || end === text.length) return true
  const after = before.slice(stop.index + 1) + text.slice(end, end + STOP_CONTEXT_LENGTH)
  return !isAbbreviation(before.slice(0, stop.index + 1), after)
}
