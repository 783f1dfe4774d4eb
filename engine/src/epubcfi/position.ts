import { isElement, isText } from '../shared/nodeKinds'
import { contentOfSlot, type SlotContent, slotOf } from './childSlots'
import type { CfiLevel, CfiStep } from './model'
import { type ChildFilter, SKIP } from './transparentMarks'

/** A place in a document: an offset inside a node, or the place beside it. */
export interface Position {
  node: Node
  offset: number
  beside?: 'before' | 'after'
}

/** The steps from the document's root element to a position. */
export function nodeToParts(node: Node, offset: number, filter: ChildFilter): CfiLevel {
  const inMark = isLookedThrough(node, filter) ? textPositionIn(node, offset) : undefined
  const target = inMark?.node ?? node
  const [parent, slot] = placeOf(target, filter)
  const steps = stepsTo(parent, filter)
  if (slot) {
    const step = stepOf(target, slot.index)
    step.offset = slot.textBefore + (inMark?.offset ?? offset)
    steps.push(step)
  }
  return steps
}

/** The steps from the root element down to a node, none for the root itself. */
export function stepsTo(node: Node, filter: ChildFilter): CfiLevel {
  const steps: CfiLevel = []
  const root = node.ownerDocument?.documentElement
  for (let inner = node; inner !== root; ) {
    const [parent, slot] = placeOf(inner, filter)
    if (slot) steps.unshift(stepOf(inner, slot.index))
    inner = parent
  }
  return steps
}

function stepOf(node: Node, index: number): CfiStep {
  return isElement(node) && node.id ? { index, id: node.id } : { index }
}

/** The nearest ancestor that counts, and the node's slot in it. */
function placeOf(node: Node, filter: ChildFilter) {
  let parent = node.parentNode
  while (parent && isLookedThrough(parent, filter)) parent = parent.parentNode
  if (!parent || parent === node.ownerDocument) {
    throw new Error('Only places inside the root element have a CFI')
  }
  return [parent, slotOf(node, parent, filter)] as const
}

function isLookedThrough(node: Node, filter: ChildFilter): boolean {
  return isElement(node) && filter(node) === SKIP
}

/** A boundary on a mark counts the mark's children; this is the same place in its text. */
function textPositionIn(mark: Node, offset: number): Position | undefined {
  if (offset === 0) {
    const first = textsBelow(mark)[0]
    return first && { node: first, offset: 0 }
  }
  const child = mark.childNodes[offset - 1]
  const last = child && (isText(child) ? child : textsBelow(child).at(-1))
  return last && { node: last, offset: last.length }
}

function textsBelow(node: Node): Text[] {
  return [...node.childNodes].flatMap((child) => (isText(child) ? child : textsBelow(child)))
}

/**
 * Follows steps down from a node, stopping at the last one that exists. Where a place lies between
 * two text nodes, `startsRange` takes the one behind it, so that a range holds whole text nodes.
 */
export function partsToNode(
  root: Element,
  steps: CfiLevel | undefined,
  filter: ChildFilter,
  startsRange = false,
): Position {
  const last = steps?.at(-1)
  if (!steps || !last) throw new Error('CFI names no place in the document')
  const named = last.id ? root.ownerDocument.getElementById(last.id) : undefined
  if (named) return { node: named, offset: 0 }

  let node: Node = root
  let texts: Text[] | undefined
  for (const { index } of steps) {
    if (texts) throw new Error('CFI leads into text')
    const slot = contentOfSlot(node, index, filter)
    if (Array.isArray(slot)) texts = slot
    else if (typeof slot === 'object') node = slot
    else return positionAround(node, slot)
  }
  const offset = last.offset ?? 0
  return texts ? positionInTexts(texts, offset, startsRange) : { node, offset }
}

function positionAround(node: Node, place: Extract<SlotContent, string> | undefined): Position {
  if (place === 'before' || place === 'after') return { node, offset: 0, beside: place }
  if (place === 'first') return { node: node.firstChild ?? node, offset: 0 }
  if (place === 'last') return { node: node.lastChild ?? node, offset: 0 }
  return { node, offset: 0 }
}

function positionInTexts(texts: Text[], offset: number, startsRange: boolean): Position {
  let before = 0
  for (const node of texts) {
    const end = before + node.length
    if (texts.length === 1 || offset < end || (offset === end && !startsRange)) {
      return { node, offset: offset - before }
    }
    before = end
  }
  const last = texts.at(-1)!
  return { node: last, offset: last.length }
}
