/*
 * Replaces glosses that merely point to another word with that word's first glosses, changing the
 * given map in place. An entry qualifies only if the pointer is its single line and the other word
 * has an entry of its own.
 */
import type { Entry } from './entries.ts'
import { formatGlosses } from './glossLayout.ts'
import type { GlossLine } from './sourceGlosses.ts'

/** Such as "<主英>=motorize" or "believable的变形". */
const REFERENCE = /^(?:<[^>]*>)?\s*(?:（?[=＝]\s*([a-z-]+)）?|([a-z-]+)\s*(?:（[^）]*）)?的变形)$/i
const BORROWED_LINES = 2
const BORROWED_SENSES = 2

/** Gives the entries that only name another word the first senses of that word. */
export function explainReferences(entries: Map<string, Entry>): void {
  for (const [word, entry] of entries) {
    const [line, ...others] = entry.lines
    const [, same, base] = REFERENCE.exec(line?.senses.join('；') ?? '') ?? []
    const target = entries.get((same ?? base ?? '').toLowerCase())
    if (others.length > 0 || !target || target === entry) continue
    // Core lines and notes are filtered out before the cut, so they don't use up the two places.
    const lines = target.lines
      .filter(({ pos, isNote }) => pos !== 'core.' && !isNote)
      .slice(0, BORROWED_LINES)
      .map((borrowed) => shorten(word.endsWith('ly') ? toAdverb(borrowed) : borrowed))
    if (lines.length > 0) entries.set(word, { ...entry, lines, t: formatGlosses(lines) })
  }
}

function toAdverb(line: GlossLine): GlossLine {
  if (line.pos !== 'adj.') return line
  // Turns the adjective's ending into the adverb's, as 可信的 into 可信地.
  return { pos: 'adv.', senses: line.senses.map((sense) => sense.replace(/的$/, '地')) }
}

function shorten(line: GlossLine): GlossLine {
  return { ...line, senses: line.senses.slice(0, BORROWED_SENSES) }
}
