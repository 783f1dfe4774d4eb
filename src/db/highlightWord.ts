import { createElement, type ReactNode } from 'react'
import { escapeRegExp } from '../utils/escapeRegExp'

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
    .map((part, index) => (index % 2 ? emphasised(part, index) : part))
    .filter((part) => part !== '')
}

/** The pattern's own word boundary takes the last letter of "café" for a space. */
const LETTER = '[\\p{Script=Latin}\\d_]'

function patternOf(word: string): string {
  return `(?<!${LETTER})${escapeRegExp(word)}(?:s|es|ed|ing|er|est)?(?!${LETTER})`
}

function emphasised(part: string, key: number): ReactNode {
  const style = { fontWeight: 700, color: 'var(--hl-color, currentColor)' }
  return createElement('span', { key, style }, part)
}
