import type { NavigationTarget } from '../shared/book'
import { isElement, isText } from '../shared/nodeKinds'
import { isBlank } from '../shared/text/blankText'
import { blockAround, hasPicture, INLINE, readsAsLabel, wordsOf } from './markup'

/** What a note says of itself, the first match first. */
const NOTE_TYPES = [
  { type: 'biblioentry', role: 'doc-biblioentry', types: ['biblioentry'] },
  { type: 'definition', role: 'definition', types: ['glossdef'] },
  { type: 'endnote', role: 'doc-endnote', types: ['endnote', 'rearnote'] },
  { type: 'footnote', role: 'doc-footnote', types: ['footnote'] },
  { type: 'note', role: 'note', types: ['note'] },
] as const

export type NoteType = (typeof NOTE_TYPES)[number]['type']

export type FindNote = (
  doc: Document,
  target: NavigationTarget,
) => Element | Range | null | undefined

/** The place that a true reference points to; a link to a whole section has none. */
export const noteAt: FindNote = (doc, target) => {
  const place = placeOf(doc, target)
  const isMark = place && 'localName' in place && isOnlyMark(place) && !noteTypeOf(place)
  return isMark ? noteAround(doc, target) : place
}

/**
 * The note around the place of a link that only looks like a reference. Often that is an empty anchor
 * or a number, which may also stand before the note, in a paragraph or a table cell of its own.
 */
export const noteAround: FindNote = (doc, target) => {
  const place = placeOf(doc, target)
  let mark = place && 'startContainer' in place ? elementAt(place.startContainer) : place
  if (!mark) throw new Error('Failed to extract footnote')
  while (
    mark.parentElement &&
    mark.parentElement !== doc.body &&
    readsAsLabel(mark.parentElement)
  ) {
    mark = mark.parentElement
  }
  const around = blockAround(mark)
  const isBefore = around === doc.body || readsAsLabel(mark)
  const note = (isBefore && blockBehind(mark)) || around
  if (note === doc.body || readsAsLabel(note)) throw new Error('Failed to extract footnote')
  return note
}

export function noteTypeOf(note: Element | Range | null | undefined): NoteType | null {
  if (!note || 'startContainer' in note) return null
  const { types, roles } = wordsOf(note)
  const found = NOTE_TYPES.find(
    (entry) => roles.has(entry.role) || entry.types.some((t) => types.has(t)),
  )
  return found?.type ?? null
}

function placeOf(doc: Document, { anchor }: NavigationTarget): Element | Range | null | undefined {
  const place = typeof anchor === 'function' ? anchor(doc) : anchor
  return typeof place === 'number' ? null : place
}

function elementAt(node: Node): Element | null {
  return isElement(node) ? node : node.parentElement
}

/** A number or a single word is what a note begins with, whatever the link says. */
function isOnlyMark(element: Element): boolean {
  return readsAsLabel(element) || (element.matches(INLINE) && !/\S\s+\S/.test(element.textContent))
}

/** The block that directly follows an element; none when more text of the same block does. */
function blockBehind(element: Element): Element | null {
  let next = element.nextSibling
  while (next && !showsAnything(next)) next = next.nextSibling
  if (!next || !isElement(next)) return null
  return getComputedStyle(next).display.startsWith('inline') ? null : next
}

function showsAnything(node: Node): boolean {
  if (isElement(node)) return !isBlank(node.textContent) || hasPicture(node)
  return isText(node) && !isBlank(node.data)
}
