import { withoutSoftHyphens } from '../shared/text/softHyphens'
import { ABBREVIATIONS, TITLE_ABBREVIATIONS } from './abbreviations'
import { getSentenceSegmenter } from './segmenter'

/** A stretch of text; the end is exclusive. */
export interface TextSpan {
  start: number
  end: number
}

interface TargetSentence extends TextSpan {
  /** The one segment that holds the offset, before abbreviations joined others to it. */
  target: TextSpan
}

/** The sentence of a block of text that holds an offset, with the white space behind it. */
export function getSentenceRangeOffsets(text: string, offset: number): TextSpan | undefined {
  if (offset < 0) return undefined
  const sentence = sentenceAt(text, offset)
  return sentence && { start: sentence.start, end: sentence.end }
}

/** Nothing for an empty text and where the platform cannot segment. */
export function sentenceAt(text: string, offset: number): TargetSentence | undefined {
  const segments = [...(getSentenceSegmenter()?.segment(text) ?? [])].map(({ segment, index }) => ({
    text: segment,
    start: index,
    end: index + segment.length,
  }))
  if (!segments.length) return undefined
  const found = segments.findIndex(({ end }) => offset < end)
  const target = found < 0 ? segments.length - 1 : found

  // The segmenter also splits behind "Mr." and its like, so those parts are joined again.
  let first = target
  while (first > 0 && endsWithAbbreviation(segments[first - 1]!.text)) first -= 1
  let last = target
  while (
    last < segments.length - 1 &&
    endsWithTitle(segments[last]!.text) &&
    /^\s*\p{Lu}/u.test(segments[last + 1]!.text)
  ) {
    last += 1
  }
  return { start: segments[first]!.start, end: segments[last]!.end, target: segments[target]! }
}

export function endsWithTitle(text: string): boolean {
  return TITLE_ABBREVIATIONS.has(lastAbbreviation(text))
}

function endsWithAbbreviation(text: string): boolean {
  const dotted = /(?:^|\s)(?:[a-z]\.){1,4}$/i
  return dotted.test(text.trim()) || ABBREVIATIONS.has(lastAbbreviation(text))
}

function lastAbbreviation(text: string): string {
  return /([a-z]+)\.$/i.exec(withoutSoftHyphens(text).trim())?.[1]?.toLowerCase() ?? ''
}
