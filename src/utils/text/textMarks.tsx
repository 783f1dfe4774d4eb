import type { CSSProperties, ReactNode } from 'react'
import { escapeRegExp } from './escapeRegExp'

/** Shows the first place of a query in bold. */
export function boldMatchInText(text: string, query: string): ReactNode {
  return markHits(text, query, { fontWeight: 700, color: 'var(--primary)' }, 1)
}

/** Underlines the first place of a word with dots. */
export function underlineWordInText(
  text: string,
  word: string,
  colour: string,
  style?: CSSProperties,
): ReactNode {
  const underline = { textDecoration: `underline dotted ${colour}`, textUnderlineOffset: 3 }
  return markHits(text, word, { ...underline, ...style }, 1)
}

/** Marks every place where a query stands. */
export function highlightAllHits(text: string, query: string, style: CSSProperties): ReactNode {
  return markHits(text, query.trim(), style)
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

function markHits(
  text: string,
  query: string,
  style: CSSProperties,
  limit = Number.POSITIVE_INFINITY,
): ReactNode {
  if (!query) return text
  const hits = [...text.matchAll(new RegExp(escapeRegExp(query), 'gi'))].slice(0, limit)
  if (!hits.length) return text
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

/** The pattern's own word boundary takes the last letter of "café" for a space. */
const LETTER = '[\\p{Script=Latin}\\d_]'

function patternOf(word: string): string {
  return `(?<!${LETTER})${escapeRegExp(word)}(?:s|es|ed|ing|er|est)?(?!${LETTER})`
}
