import { isElement } from '../shared/nodeKinds'
import { countedChildren } from './childSlots'
import type { CfiLevel, ParsedCfi } from './model'
import { nodeToParts, type Position, partsToNode, stepsTo } from './position'
import { buildRange, collapse } from './range'
import { type ChildFilter, markTransparentFilter } from './transparentMarks'
import { cfiToString } from './write'

/** The CFI of a range inside its document; a section's own CFI is put in front by `joinIndir`. */
export function fromRange(range: Range, filter: ChildFilter = markTransparentFilter): string {
  const start = [nodeToParts(range.startContainer, range.startOffset, filter)]
  if (range.collapsed) return cfiToString(start)
  return buildRange(start, [nodeToParts(range.endContainer, range.endOffset, filter)])
}

/** The range that a CFI names in a document, once the section's own level has been taken off. */
export function toRange(
  doc: Document,
  cfi: ParsedCfi,
  filter: ChildFilter = markTransparentFilter,
): Range {
  const root = doc.documentElement
  const start = partsToNode(root, collapse(cfi)[0], filter, true)
  const end = partsToNode(root, collapse(cfi, true)[0], filter)
  const range = doc.createRange()
  setStart(range, start)
  setEnd(range, end)
  return range
}

function setStart(range: Range, { node, offset, beside }: Position): void {
  if (beside === 'before') range.setStartBefore(node)
  else if (beside === 'after') range.setStartAfter(node)
  else range.setStart(node, offset)
}

function setEnd(range: Range, { node, offset, beside }: Position): void {
  if (beside === 'before') range.setEndBefore(node)
  else if (beside === 'after') range.setEndAfter(node)
  else range.setEnd(node, offset)
}

/** The CFIs of elements that share a parent and are given in document order. */
export function fromElements(elements: Element[]): string[] {
  const parent = elements[0]?.parentNode
  if (!parent) return []
  const base = stepsTo(parent, markTransparentFilter)
  const cfis: string[] = []
  let index = 0
  for (const child of countedChildren(parent, markTransparentFilter)) {
    if (!isElement(child)) continue
    index += 2
    if (child !== elements[cfis.length]) continue
    cfis.push(cfiToString([[...base, { index, ...(child.id && { id: child.id }) }]]))
  }
  return cfis
}

/** The node that one level leads to. */
export function toElement(doc: Document, level: CfiLevel): Node {
  return partsToNode(doc.documentElement, level, markTransparentFilter).node
}
