/*
 * Cuts a match out of the list of texts, with context taken only from the texts in which it starts
 * and ends.
 */
import { withoutSoftHyphens } from '../shared/text/softHyphens'
import { isInsideCharacter } from '../shared/text/surrogates'
import type { Excerpt, TextMatch } from './match'

/** Longest context on each side, in UTF-16 code units. */
const CONTEXT_LENGTH = 50

export function makeExcerpt(texts: string[], match: TextMatch): Excerpt {
  const { startIndex, startOffset, endIndex, endOffset } = match
  const start = texts[startIndex]!
  const end = texts[endIndex]!
  // From text 0, offset 3 to text 2, offset 1: the rest of text 0, all of text 1, one unit of text
  // 2.
  const matched =
    startIndex === endIndex
      ? start.slice(startOffset, endOffset)
      : start.slice(startOffset) +
        texts.slice(startIndex + 1, endIndex).join('') +
        end.slice(0, endOffset)
  return {
    pre: contextBefore(
      withoutSoftHyphens(start.slice(0, startOffset)).replace(/\s+/g, ' ').trimStart(),
    ),
    match: withoutSoftHyphens(matched),
    post: contextAfter(withoutSoftHyphens(end.slice(endOffset)).replace(/\s+/g, ' ').trimEnd()),
  }
}

function contextBefore(text: string): string {
  if (text.length < CONTEXT_LENGTH) return text
  // Of 80 units the last 50 stay, from 30; a cut inside a character moves to 31, towards the
  // match.
  const start = text.length - CONTEXT_LENGTH
  return `…${text.slice(isInsideCharacter(text, start) ? start + 1 : start)}`
}

function contextAfter(text: string): string {
  if (text.length < CONTEXT_LENGTH) return text
  // Here towards the match means back, to 49 units.
  const end = isInsideCharacter(text, CONTEXT_LENGTH) ? CONTEXT_LENGTH - 1 : CONTEXT_LENGTH
  return `${text.slice(0, end)}…`
}
