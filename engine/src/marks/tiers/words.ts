import { page } from '../../controller/page'
import type { TierWordEntry } from '../../protocol'
import { touchesWord, wordKey } from '../../shared/words'
import type { TierEntry } from '../../wordwise'
import { markableTexts, type TextMark, wrapParts } from '../markedText'
import { isColoring, tiers } from './state'
import { JOINED_STYLE } from './tierStyles'

const LETTERS = /[A-Za-z]+/g

/** Takes in words whose tier is not known yet, and answers them. */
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
  for (const { data } of markableTexts(doc, 'tcl-')) {
    for (const [letters] of data.matchAll(LETTERS)) {
      const word = letters.toLowerCase()
      if (!tiers.table.has(word)) unknown.add(word)
    }
    yield
  }
}

/** Wraps every word of the table that is not wrapped yet; tells step by step how many texts it replaces. */
export function* colorWords(doc: Document): Generator<number> {
  for (const text of visibleFirst(doc, markableTexts(doc, 'tcl-'))) {
    if (!isColoring()) return
    const marks = text.isConnected ? tierMarks(text.data) : []
    if (marks.length) wrapParts(text, marks)
    yield marks.length && 1
  }
}

/** The reader must not wait for the colours of a whole chapter before the page at hand has its own. */
function visibleFirst(doc: Document, texts: Text[]): Text[] {
  const { range } = page.view?.lastLocation ?? {}
  if (range?.startContainer.ownerDocument !== doc) return texts
  const first = texts.findIndex((text) => range.comparePoint(text, text.length) >= 0)
  return first > 0 ? [...texts.slice(first), ...texts.slice(0, first)] : texts
}

function tierMarks(text: string): TextMark[] {
  const marks: TextMark[] = []
  for (const { 0: letters, index: start } of text.matchAll(LETTERS)) {
    const entry = tiers.table.get(letters.toLowerCase())
    const end = start + letters.length
    if (entry && !touchesWord(text, start, end)) {
      const style = /\S/.test(text.charAt(start - 1)) ? JOINED_STYLE : undefined
      marks.push({ start, end, className: tierClass(entry), style })
    }
  }
  return marks
}

function tierClass({ tier, segment, faded }: TierEntry): string {
  if (faded) return 'tcl-simple'
  if (tier !== 7 || typeof segment !== 'number') return `tcl-${tier}`
  return `tcl-beyond-${Math.min(2, Math.max(0, segment))}`
}
