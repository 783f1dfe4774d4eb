import { unescapeHtml } from '../../utils/markup/escapeHtml'
import { fillGaps } from '../../utils/markup/gaps'
import type { Card } from '../schema'

const LONGEST_WORD = 50

/**
 * Like the other patterns here, it takes an unclosed tag up to the end of the text. Otherwise the search
 * for its end would begin anew at every further tag.
 */
export const LINE_BREAK = /<br\b[^>]*(?:>|$)|\n|\r/gi

/** The word that a card teaches. */
export function cardWordOf({ word, front }: Pick<Card, 'word' | 'front'>): string {
  return fillGaps(word?.trim() || unescapeHtml(frontFirstLine(front)))
}

/** The first line of a card's front that is no phonetic, as plain text. */
function frontFirstLine(front: string): string {
  const text = withoutSoundsAndLinks(front)
  const lines = text.split(LINE_BREAK).map((line) => withoutTags(line).trim())
  const word = lines.find((line) => line && !(line.startsWith('/') && line.endsWith('/')))
  return word ?? withoutTags(text).trim().slice(0, LONGEST_WORD)
}

/** Numbers the cards that share their word with others, by card id. */
export function numberDuplicateCardWords(
  cards: Pick<Card, 'id' | 'word' | 'front'>[],
): Map<number, number> {
  const idsByWord = new Map<string, number[]>()
  for (const card of cards) {
    const word = cardWordOf(card)
    if (!card.id || !word) continue
    const ids = idsByWord.get(word)
    if (ids) ids.push(card.id)
    else idsByWord.set(word, [card.id])
  }
  const numbers = new Map<number, number>()
  for (const ids of idsByWord.values()) {
    if (ids.length < 2) continue
    ids.sort((a, b) => a - b)
    ids.forEach((id, i) => {
      numbers.set(id, i + 1)
    })
  }
  return numbers
}

export function withoutSoundsAndLinks(html: string): string {
  return html
    .replace(/\[sound:[^\]]*(?:\]|$)/g, (tag) => (tag.endsWith(']') ? '' : tag))
    .trim()
    .replace(/https?:\/\/[^\s"'<>]*/gi, '')
}

export function withoutTags(html: string): string {
  return html.replace(/<[^>]*(?:>|$)/g, (tag) => (tag.endsWith('>') ? '' : tag))
}
