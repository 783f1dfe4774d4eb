import { rangeFromTextOffsets, resolveSelectionOffsets } from '../shared/text/textOffsets'

/** A copy of the whole chapter of a note that stands alone, with the place of the note in its text. */
interface Origin {
  chapter: Document
  start: number
}

const origins = new WeakMap<Document, Origin>()

/** Leaves nothing but the note in the body. */
export function isolate(doc: Document, note: Element | Range): void {
  if (!('startContainer' in note) && note.contains(doc.body)) return
  const range = rangeOver(doc, note)
  const { selStart: start } = resolveSelectionOffsets(doc.body, range)
  origins.set(doc, { chapter: doc.cloneNode(true) as Document, start })
  const contents = range.extractContents()
  doc.body.replaceChildren(contents)
}

/** Positions are those of the chapter, so a range of a lone note must first be found there again. */
export function rangeInChapter(range: Range): Range {
  const doc = range.startContainer.ownerDocument!
  const origin = origins.get(doc)
  return (origin && moveRange(range, doc, origin.chapter, origin.start)) ?? range
}

/** Finds a place of a chapter in a document that may show only one note of it. */
export function findInNote(
  doc: Document,
  find: (chapter: Document) => Range | undefined,
): Range | undefined {
  const origin = origins.get(doc)
  if (!origin) return find(doc)
  const place = find(origin.chapter)
  return place && moveRange(place, origin.chapter, doc, -origin.start)
}

/** The same letters in another copy of a text, or nothing where that lacks some of them. */
function moveRange(range: Range, from: Document, to: Document, shift: number): Range | undefined {
  const { selStart, selEnd } = resolveSelectionOffsets(from.body, range)
  const [start, end] = [selStart + shift, selEnd + shift]
  if (start === end || start < 0 || end > to.body.textContent.length) return undefined
  return rangeFromTextOffsets(to.body, start, end) ?? undefined
}

function rangeOver(doc: Document, note: Element | Range): Range {
  if ('startContainer' in note) return note
  const range = doc.createRange()
  // A list item or an aside would bring its own number or frame along, a hidden note stay hidden.
  const isHidden = getComputedStyle(note).display === 'none'
  if (isHidden || note.matches('li, aside')) range.selectNodeContents(note)
  else range.selectNode(note)
  return range
}
