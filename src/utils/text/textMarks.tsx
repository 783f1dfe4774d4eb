import type { CSSProperties, ReactNode } from 'react'
import { escapeRegExp } from './escapeRegExp'

/** Shows the first place of a word in bold. */
export function boldWordInText(text: string, word: string): ReactNode {
  return markHits(text, findWord(text, word), { fontWeight: 700, color: 'var(--primary)' })
}

/** Underlines the first place of a word with dots. */
export function underlineWordInText(
  text: string,
  word: string,
  colour: string,
  style?: CSSProperties,
): ReactNode {
  const underline = { textDecoration: `underline dotted ${colour}`, textUnderlineOffset: 3 }
  return markHits(text, findWord(text, word), { ...underline, ...style })
}

/** Marks every place where a query stands. */
export function highlightAllHits(text: string, query: string, style: CSSProperties): ReactNode {
  const pattern = escapeRegExp(query.trim())
  return pattern ? markHits(text, text.matchAll(new RegExp(pattern, 'gi')), style) : text
}

/** A sentence ready to show, with the studied word and its inflections emphasised. */
export function highlightWordParts(text: string, word: string, inflection?: string): ReactNode {
  const patterns = new Map<string, string>()
  for (const candidate of [word, inflection ?? '']) {
    const trimmed = candidate.trim()
    const key = trimmed.toLowerCase()
    if (trimmed && !patterns.has(key)) patterns.set(key, patternOf(trimmed))
  }
  if (!text || !patterns.size) return text
  // Splitting by a group puts the matches at the odd places.
  return text
    .split(new RegExp(`(${[...patterns.values()].join('|')})`, 'giu'))
    .map((part, index) => {
      if (index % 2 === 0) return part
      return (
        <span key={index} style={{ fontWeight: 700, color: 'var(--hl-color, currentColor)' }}>
          {part}
        </span>
      )
    })
    .filter((part) => part !== '')
}

/** A paragraph with its own line breaks, cut after some lines when a number is given. */
export function clampedText({
  content,
  maxLines = 0,
  className,
  style,
}: {
  content?: string | null
  maxLines?: number
  className?: string
  style?: CSSProperties
}): ReactNode {
  if (!content) return null
  const clamp: CSSProperties = {
    display: '-webkit-box',
    WebkitBoxOrient: 'vertical',
    WebkitLineClamp: maxLines,
    overflow: 'hidden',
  }
  return (
    <p
      className={className}
      style={{ whiteSpace: 'pre-wrap', ...(maxLines > 0 && clamp), ...style }}
    >
      {content}
    </p>
  )
}

function markHits(text: string, hits: Iterable<RegExpExecArray>, style: CSSProperties): ReactNode {
  const parts: ReactNode[] = []
  let end = 0
  for (const { 0: hit, index } of hits) {
    parts.push(
      text.slice(end, index),
      <span key={`hit-${index}`} style={style}>
        {hit}
      </span>,
    )
    end = index + hit.length
  }
  return [...parts, text.slice(end)].filter((part) => part !== '')
}

/** The first place of a word: "I" is not the letter in "Alice", but "run" may only stand in "running". */
function findWord(text: string, word: string): RegExpExecArray[] {
  const letters = escapeRegExp(word)
  if (!letters) return []
  const hit =
    new RegExp(`(?<!${LETTER})${letters}(?!${LETTER})`, 'iu').exec(text) ??
    new RegExp(letters, 'i').exec(text)
  return hit ? [hit] : []
}

/** The pattern's own word boundary takes the last letter of "café" for a space. */
const LETTER = '[\\p{Script=Latin}\\d_]'

function patternOf(word: string): string {
  return `(?<!${LETTER})${escapeRegExp(word)}(?:s|es|ed|ing|er|est)?(?!${LETTER})`
}
