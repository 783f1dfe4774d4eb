import { isElement } from '../shared/nodeKinds'
import { isMarkSpan } from '../shared/text/markSpan'

/**
 * Answers like a DOM node filter about an element or a text: anything but `ACCEPT` and `SKIP`
 * leaves the node out together with everything in it.
 */
export type ChildFilter = (node: Element | Text) => number

export const ACCEPT = 1
/** Puts a node's children in its place. */
export const SKIP = 3

export const markTransparentFilter: ChildFilter = (node) =>
  isElement(node) && isMarkSpan(node) ? SKIP : ACCEPT
