import type { TierWordEntry } from '../../protocol'
import { clamp } from '../../shared/clamp'
import { withoutSoftHyphens } from '../../shared/text/softHyphens'
import { touchesWord, wordKey } from '../../shared/text/words'
import { continuesCapital } from '../../word-range'
import type { TierEntry } from '../../wordwise'
import { glossing } from '../glossState'
import { type TextMark, uncoloredTexts, visibleFirst, wrapParts } from '../markedText'
import { rewriteGradually } from '../textPasses'
import { isColoring, tiers } from './state'
import { KERNED_STYLE } from './tierStyles'

/** A run of letters, with the soft hyphens between them. */
const LETTERS = /[A-Za-z]+(?:\u00ad+[A-Za-z]+)*/g

/** Adds the words whose tier is not known yet to the table, and returns them. */
export function addTierWords(entries: TierWordEntry[]): string[] {
  const added: string[] = []
  for (const { word, tier, segment, faded } of entries) {
    const key = wordKey(word)
    if (!key || tiers.table.has(key) || !(tier >= 0 && tier <= 7)) continue
    tiers.table.set(key, { tier, segment, faded: faded === true })
    added.push(key)
  }
  return added
}

/** Notes the words of a chapter that the table lacks: rare ones, and inflected forms of words it has. */
export function* collectUnknownWords(doc: Document): Generator<void> {
  const unknown = tiers.unknownWords.get(doc) ?? new Set()
  tiers.unknownWords.set(doc, unknown)
  for (const { data } of uncoloredTexts(doc)) {
    for (const [letters] of data.matchAll(LETTERS)) {
      const word = withoutSoftHyphens(letters).toLowerCase()
      if (!tiers.table.has(word)) unknown.add(word)
    }
    yield
  }
}

/**
 * Wraps every word of the table that is not wrapped yet, and returns how many texts it has
 * replaced.
 */
export function* colorWords(doc: Document): Generator<unknown, number> {
  const replaced = yield* rewriteGradually(doc, wrapWords(doc))
  // The new spans may get glosses.
  if (replaced) glossing.paintedRevision.delete(doc)
  return replaced
}

function* wrapWords(doc: Document): Generator<number> {
  for (const text of visibleFirst(doc, uncoloredTexts(doc), (text) => text)) {
    if (!isColoring() || !doc.defaultView) return
    const marks = text.isConnected ? tierMarks(text.data) : []
    if (marks[0]?.start === 0 && continuesCapital(text)) marks.shift()
    if (marks.length) wrapParts(text, marks)
    yield marks.length && 1
  }
}

function tierMarks(text: string): TextMark[] {
  const marks: TextMark[] = []
  for (const { 0: letters, index: start } of text.matchAll(LETTERS)) {
    const entry = tiers.table.get(withoutSoftHyphens(letters).toLowerCase())
    const end = start + letters.length
    if (entry && !touchesWord(text, start, end)) {
      const isKerned = /\S/.test(text.charAt(start - 1)) || /[A-Z]/.test(text.charAt(start))
      const style = isKerned ? KERNED_STYLE : undefined
      marks.push({ start, end, className: tierClass(entry), style })
    }
  }
  return marks
}

function tierClass({ tier, segment, faded }: TierEntry): string {
  if (faded) return 'tcl-simple'
  if (tier !== 7 || typeof segment !== 'number') return `tcl-${tier}`
  return `tcl-beyond-${clamp(segment, 0, 2)}`
}
