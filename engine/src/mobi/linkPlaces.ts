import { fromRange, type ParsedCfi, parse, toRange } from '../epubcfi'
import { isBlank } from '../shared/blankText'
import { isElement, isText } from '../shared/nodeKinds'
import { HTML } from '../shared/parseMarkup'
import { type LinkTarget, type MarkupSection, withMarks } from './markup'
import type { MOBI } from './opener'

const PICTURES = new Set(['img', 'svg', 'hr', 'video', 'audio'])

/**
 * Finds the targets of links in a section that is shown without anchors. They are marked in a copy, by
 * comments because those change nothing around them, and then described by their position.
 */
export class LinkPlaces {
  readonly #positions = new Map<string, ParsedCfi>()
  /** Asked for again at every turned page, entry by entry. */
  readonly #found = new WeakMap<Document, Map<string, Element | Range>>()

  constructor(section: MarkupSection, targets: LinkTarget[], mobi: MOBI) {
    const outside = targets.map((target) => ({ ...target, offset: behindTag(section, target) }))
    const marked = withMarks(section, outside, ({ digits }) =>
      mobi.encode(`<!--filepos${digits}-->`),
    )
    const copy = new DOMParser().parseFromString(mobi.decode(marked), HTML)
    const marks = copy.createTreeWalker(copy.body, NodeFilter.SHOW_COMMENT)
    while (marks.nextNode()) {
      const mark = marks.currentNode as Comment
      const place = mark.data.startsWith('filepos') && placeBehind(mark)
      if (place) this.#positions.set(mark.data, parse(fromRange(place)))
    }
  }

  /** The element or the point in the text that a link leads to. */
  find(doc: Document, id: string): Element | Range | undefined {
    const position = this.#positions.get(id)
    const found = this.#found.get(doc) ?? new Map<string, Element | Range>()
    this.#found.set(doc, found)
    const place = found.get(id) ?? (position && placeAt(doc, position))
    if (place) found.set(id, place)
    return place
  }
}

function placeAt(doc: Document, position: ParsedCfi): Element | Range | undefined {
  try {
    const range = toRange(doc, position)
    return isElement(range.startContainer) ? range.startContainer : range
  } catch {
    // A window on a footnote holds nothing else of the section.
    return undefined
  }
}

/** A damaged link may lead into the middle of a tag, where no comment can stand. */
function behindTag({ end, bytes }: MarkupSection, { offset }: LinkTarget): number {
  const contentStart = end - bytes.length
  let i = offset - contentStart - 1
  while (i >= 0 && bytes[i] !== LESS && bytes[i] !== GREATER) i--
  if (i < 0 || bytes[i] === GREATER) return offset
  const tagEnd = bytes.indexOf(GREATER, i)
  return tagEnd < 0 ? offset : contentStart + tagEnd + 1
}

const LESS = 0x3c
const GREATER = 0x3e

/** The first thing to be seen behind a mark: the outermost element that begins there, or a letter. */
function placeBehind(mark: Comment): Range | undefined {
  const doc = mark.ownerDocument
  const walker = doc.createTreeWalker(doc.body)
  walker.currentNode = mark
  let place: Node | null = walker.nextNode()
  while (place && !isVisible(place)) place = walker.nextNode()
  if (!place) return undefined
  while (!place.parentNode!.contains(mark)) place = place.parentNode!
  const range = doc.createRange()
  range.setStart(place, isText(place) ? place.data.search(/\S/) : 0)
  range.collapse(true)
  return range
}

function isVisible(node: Node): boolean {
  return isText(node) ? !isBlank(node.data) : isElement(node) && PICTURES.has(node.localName)
}
