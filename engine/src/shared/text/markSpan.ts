/** Tells the reader's own colours in program listings from those a book brings, which positions count. */
export const CODE_MARK = 'nuvik-code'

/** Words are wrapped in these while a chapter is open; no position or context may notice them. */
const MARK_CLASS = /^(?:tcl-|wlm-|nuvik-code |nuvik-tw$)/

export function isMarkSpan(element: Element): boolean {
  const name: unknown = element.className
  // The class of an SVG element is an object.
  return typeof name === 'string' && name !== '' && MARK_CLASS.test(name)
}
