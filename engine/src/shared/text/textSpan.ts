import { clamp } from '../clamp'
import { isInsideCharacter } from './surrogates'

/** A stretch of text; the end is exclusive. */
export interface TextSpan {
  start: number
  end: number
}

/** The part of a text, of a limited length and in whole words, with a given place in its middle. */
export function spanAround(text: string, place: TextSpan, maxLength: number): TextSpan {
  if (text.length <= maxLength) return { start: 0, end: text.length }
  const room = Math.max(0, maxLength - (place.end - place.start))
  let start = clamp(place.start - Math.floor(room / 2), 0, text.length - maxLength)
  let end = start + maxLength
  if (start > 0 && !/\s/.test(text.charAt(start - 1))) {
    const gap = text.slice(start, place.start).search(/\s/)
    if (gap >= 0) start += gap
    else if (isInsideCharacter(text, start)) start += 1
  }
  while (start < place.start && /\s/.test(text.charAt(start))) start += 1
  if (end < text.length && !/\s/.test(text.charAt(end))) {
    const gap = /\s\S*$/.exec(text.slice(place.end, end))
    if (gap) end = place.end + gap.index
    else if (isInsideCharacter(text, end)) end -= 1
  }
  return { start, end }
}
