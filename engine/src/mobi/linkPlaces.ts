import { fromRange, type ParsedCfi, parse, toRange } from '../epubcfi'
import { HTML, parseAsShown } from '../shared/markup/parseMarkup'
import { isElement, isText } from '../shared/nodeKinds'
import { isBlank } from '../shared/text/blankText'
import { anchorOf, type LinkTarget, type MarkupSection, withMarks } from './markup'
import type { MOBI } from './opener'

const PICTURES = new Set(['img', 'svg', 'hr', 'video', 'audio'])

/**
 * Finds the targets that have no anchor in the shown section. They are marked in a copy, by
 * comments because those change nothing around them, and then described by their position.
 */
export class LinkPlaces {
  readonly #positions = new Map<string, ParsedCfi>()
  /** Asked for again at every turned page, entry by entry. */
  readonly #found = new WeakMap<Document, Map<string, Element | Range>>()

  /** `anchored` are the targets that do have an anchor in the shown section, and so in the copy. */
  constructor(section: MarkupSection, targets: LinkTarget[], anchored: LinkTarget[], mobi: MOBI) {
    const sought = new Set(outsideTags(section, targets.toSorted(byOffset)))
    const marked = withMarks(section, [...anchored, ...sought].sort(byOffset), (target) =>
      mobi.encode(sought.has(target) ? `<!--filepos${target.digits}-->` : anchorOf(target)),
    )
    const copy = parseAsShown(mobi.decode(marked), HTML)
    const walker = copy.createTreeWalker(copy.body)
    let waiting: Comment[] = []
    while (walker.nextNode()) {
      const node = walker.currentNode
      if (isMark(node)) waiting.push(node)
      else if (waiting.length && isVisible(node)) {
        this.#addPositions(waiting, node)
        waiting = []
      }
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

  /** Marks stand for the outermost element that begins with what is first seen behind them. */
  #addPositions(marks: Comment[], visible: Node): void {
    const known = new Map<Node, ParsedCfi>()
    for (const mark of marks) {
      let place = visible
      while (!place.parentNode!.contains(mark)) place = place.parentNode!
      const position = known.get(place) ?? positionOf(place)
      known.set(place, position)
      this.#positions.set(mark.data, position)
    }
  }
}

function byOffset(a: LinkTarget, b: LinkTarget): number {
  return a.offset - b.offset
}

function isMark(node: Node): node is Comment {
  return node.nodeType === Node.COMMENT_NODE && (node as Comment).data.startsWith('filepos')
}

function isVisible(node: Node): boolean {
  return isText(node) ? !isBlank(node.data) : isElement(node) && PICTURES.has(node.localName)
}

function positionOf(place: Node): ParsedCfi {
  const range = new Range()
  range.setStart(place, isText(place) ? place.data.search(/\S/) : 0)
  range.collapse(true)
  return parse(fromRange(range))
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

const LESS = 0x3c
const GREATER = 0x3e

/** A damaged link may lead into the middle of a tag, where no comment can stand. */
function outsideTags({ start, end, bytes }: MarkupSection, targets: LinkTarget[]): LinkTarget[] {
  const contentStart = end - bytes.length
  let i = 0
  let isInTag = false
  return targets
    .filter(({ offset }) => offset >= start && offset < end)
    .map(({ digits, offset }) => {
      for (; i < bytes.length && (contentStart + i < offset || isInTag); i++) {
        if (bytes[i] === LESS) isInTag = true
        else if (bytes[i] === GREATER) isInTag = false
      }
      return { digits, offset: contentStart + i }
    })
}
