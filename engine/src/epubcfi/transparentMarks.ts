import { isElement } from '../shared/nodeKinds'

/** Answers like a DOM node filter about an element or a text. */
export type ChildFilter = (node: Element | Text) => number

export const ACCEPT = 1
/** Leaves a node out together with everything in it. */
export const REJECT = 2
/** Puts a node's children in its place. */
export const SKIP = 3

/** Words are wrapped in these while a chapter is open, so positions must not notice them. */
const MARK_CLASS = /^(?:tcl-|wlm-|nuvik-tw$)/

function isMarkSpan(element: Element): boolean {
  const name: unknown = element.className
  // The class of an SVG element is an object.
  return typeof name === 'string' && name !== '' && MARK_CLASS.test(name)
}

export const markTransparentFilter: ChildFilter = (node) =>
  isElement(node) && isMarkSpan(node) ? SKIP : ACCEPT
