import { clamp } from '../shared/clamp'
import type { TextSpan } from './segments'

/** From the mark that ends a sentence to the first character of the next one. */
export function boundariesOf(text: string): TextSpan[] {
  const pattern = /[.!?]["')\]]*\s+(?=[A-Z"'(])/g
  return [...text.matchAll(pattern)].map((match) => ({
    start: match.index,
    end: match.index + match[0].length,
  }))
}

/** The sentence around a selection by its marks alone; knows no abbreviations. Empty when there is none. */
export function sentenceByPattern(
  text: string,
  selectionStart: number,
  selectionEnd: number,
): string {
  const from = clamp(selectionStart, 0, text.length)
  const to = clamp(selectionEnd, from, text.length)
  const boundaries = boundariesOf(text)
  let start = boundaries.findLast((boundary) => boundary.end <= from)?.end ?? 0
  let end = boundaries.find((boundary) => boundary.end > to)?.end ?? text.length

  const lineBefore = text.lastIndexOf('\n', from)
  if (lineBefore > start) start = lineBefore + 1
  const lineAfter = text.indexOf('\n', to + 1)
  if (lineAfter >= 0 && lineAfter < end) end = lineAfter

  if (end === text.length) end = markAfter(text, to) ?? end
  if (start === 0) start = markBefore(text, from) ?? start
  return text.slice(start, end).trim()
}

function markAfter(text: string, offset: number): number | undefined {
  const found = text.slice(offset).search(/[.!?](?:\s|$)/)
  return found < 0 ? undefined : offset + found + 1
}

function markBefore(text: string, offset: number): number | undefined {
  const found = /^.*[.!?](?=\s|$)/s.exec(text.slice(0, offset))
  return found?.[0].length
}
