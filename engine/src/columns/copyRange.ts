import { isElement } from '../shared/nodeKinds'

/** An element of the chapter with its copy. */
export interface CopiedElement {
  source: HTMLElement
  copy: HTMLElement
}

export interface RangeCopy {
  range: Range
  /** The element that holds the copy. */
  content: HTMLElement
  /** Every copied element, in document order. */
  elements: CopiedElement[]
  /** The elements that the range enters and leaves halfway, from the outermost inwards. */
  cutAtStart: CopiedElement[]
  cutAtEnd: CopiedElement[]
}

/** A boundary point; none where the range covers a node to its edge. */
type Cut = { node: Node; offset: number } | null

/**
 * Copies a range within `source` together with all elements around it, so that lists, margins and
 * inherited styles are the same, but of their content only what lies in the range.
 */
export function copyRange(range: Range, source: Element, content: HTMLElement): RangeCopy {
  const result: RangeCopy = { range, content, elements: [], cutAtStart: [], cutAtEnd: [] }
  const { startContainer, startOffset, endContainer, endOffset } = withWholeElements(range)
  copyChildren(
    source,
    content,
    { node: startContainer, offset: startOffset },
    { node: endContainer, offset: endOffset },
    result,
  )
  return result
}

/** An element as the first or last node of a range belongs to it whole. */
function withWholeElements(range: Range): Range {
  const whole = range.cloneRange()
  const { startContainer, startOffset, endContainer, endOffset } = range
  if (isElement(startContainer) && startOffset === 0) whole.setStartBefore(startContainer)
  if (isElement(endContainer) && endOffset === 0) whole.setEndAfter(endContainer)
  return whole
}

function copyChildren(source: Node, target: Node, start: Cut, end: Cut, result: RangeCopy): void {
  const first = start ? childAt(source, start) : source.firstChild
  const last = end ? childAt(source, end, -1) : source.lastChild
  if (!last) return
  for (let child = first; child; child = child.nextSibling) {
    const cutStart = child === first && start?.node !== source ? start : null
    const cutEnd = child === last && end?.node !== source ? end : null
    const copy = copyNode(child, cutStart, cutEnd, result)
    if (copy) target.appendChild(copy)
    if (child === last) break
  }
}

function copyNode(source: Node, start: Cut, end: Cut, result: RangeCopy): Node | null {
  if (!isElement(source)) {
    const copy = source.cloneNode()
    if (start || end) copy.nodeValue = source.nodeValue!.slice(start?.offset, end?.offset)
    return copy.nodeValue ? copy : null
  }
  const copy = source.cloneNode(!start && !end) as HTMLElement
  const element = { source: source as HTMLElement, copy }
  result.elements.push(element)
  if (!start && !end) {
    const copies = copy.querySelectorAll<HTMLElement>('*')
    for (const [i, descendant] of source.querySelectorAll<HTMLElement>('*').entries()) {
      result.elements.push({ source: descendant, copy: copies[i]! })
    }
    return copy
  }
  if (start) result.cutAtStart.push(element)
  if (end) result.cutAtEnd.push(element)
  copyChildren(source, copy, start, end, result)
  return copy.hasChildNodes() ? copy : null
}

/** The child that holds a point, or the one right after it (with -1: right before it). */
function childAt(parent: Node, { node, offset }: NonNullable<Cut>, shift = 0): Node | null {
  if (node === parent) return parent.childNodes[offset + shift] ?? null
  let child: Node | null = node
  while (child && child.parentNode !== parent) child = child.parentNode
  return child
}
