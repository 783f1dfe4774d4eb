import { isElement, isText } from '../shared/nodeKinds'
import { ACCEPT, type ChildFilter, SKIP } from './transparentMarks'

/*
 * Children are numbered so that elements always sit at even slots: 0 is the place before the node,
 * then text (possibly none) and elements alternate, and the slot after the last text is the place
 * behind the node.
 */

/** An element, a run of text, or one of the places around a node's children. */
export type SlotContent = Element | Text[] | 'before' | 'first' | 'last' | 'after'

interface ChildSlot {
  index: number
  /** Length of the slot's text in front of the child. */
  textBefore: number
}

/** The slot that holds a child, or undefined when the filter leaves the child out. */
export function slotOf(child: Node, parent: Node, filter: ChildFilter): ChildSlot | undefined {
  if (!isText(child) && !isElement(child)) return undefined
  if (filter(child) !== ACCEPT) return undefined
  const before = { elements: 0, text: 0 }
  for (let node: Node = child; node !== parent; node = node.parentNode!) {
    countBefore(node as ChildNode, filter, before)
  }
  return isText(child)
    ? { index: before.elements * 2 + 1, textBefore: before.text }
    : { index: before.elements * 2 + 2, textBefore: 0 }
}

/** Counts backwards, because text matters only as far as the nearest element: long chapters need the speed. */
function countBefore(
  node: ChildNode,
  filter: ChildFilter,
  before: { elements: number; text: number },
): void {
  let sibling: ChildNode | null = node
  while (true) {
    sibling = before.elements
      ? (sibling as Element).previousElementSibling
      : sibling.previousSibling
    if (!sibling) return
    countNode(sibling, filter, before)
  }
}

function countNode(
  node: ChildNode,
  filter: ChildFilter,
  before: { elements: number; text: number },
): void {
  if (isText(node)) {
    if (!before.elements && filter(node) === ACCEPT) before.text += node.length
  } else if (isElement(node)) {
    const answer = filter(node)
    if (answer === ACCEPT) before.elements += 1
    else if (answer === SKIP && node.lastChild) {
      countNode(node.lastChild, filter, before)
      countBefore(node.lastChild, filter, before)
    }
  }
}

/** What a slot holds; undefined for a slot that does not exist and for the nothing between two elements. */
export function contentOfSlot(
  parent: Node,
  index: number,
  filter: ChildFilter,
): SlotContent | undefined {
  const search: SlotSearch = { index, elements: 0, texts: [] }
  searchSlot(parent, filter, search)
  if (search.found) return search.found
  if (search.texts.length) return search.texts
  if (countedChildren(parent, filter).next().done) {
    throw new Error('CFI leads into a node without children')
  }
  if (index === 0) return 'before'
  if (index === 1) return 'first'
  if (index === search.elements * 2 + 1) return 'last'
  return index === search.elements * 2 + 2 ? 'after' : undefined
}

interface SlotSearch {
  index: number
  /** Elements passed so far. */
  elements: number
  texts: Text[]
  found?: Element
}

/** Steps from element to element until the slot is near: long chapters need the speed. */
function searchSlot(parent: Node, filter: ChildFilter, search: SlotSearch): void {
  const isNear = () => search.elements * 2 + 1 === search.index
  let child: Node | null = parent.firstChild
  while (child && !search.found && search.elements * 2 <= search.index) {
    if (isElement(child)) {
      const answer = filter(child)
      if (answer === SKIP) searchSlot(child, filter, search)
      if (answer === ACCEPT) search.elements += 1
      if (answer === ACCEPT && search.elements * 2 === search.index) search.found = child
    } else if (isNear() && isText(child) && filter(child) === ACCEPT) {
      search.texts.push(child)
    }
    child = isNear() ? child.nextSibling : (child as Element).nextElementSibling
  }
}

/** The elements and texts that count as a node's children, in document order. */
export function* countedChildren(parent: Node, filter: ChildFilter): Generator<Element | Text> {
  for (let child = parent.firstChild; child; child = child.nextSibling) {
    if (!isElement(child) && !isText(child)) continue
    const answer = filter(child)
    if (answer === ACCEPT) yield child
    else if (answer === SKIP) yield* countedChildren(child, filter)
  }
}
