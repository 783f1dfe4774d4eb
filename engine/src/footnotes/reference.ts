import { blockAround, LABEL, readsAsLabel, wordsOf } from './markup'

const REFERENCE_TYPES = ['biblioref', 'glossref', 'noteref']
const REFERENCE_ROLES = ['doc-biblioref', 'doc-glossref', 'doc-noteref']

const PLAIN_LABEL = new RegExp(`^${LABEL}$`, 'u')
const BRACKETED_LABEL = new RegExp(String.raw`^(?:\[${LABEL}\]|\(${LABEL}\))$`, 'u')

/** A link to a place in a section of the book; Kindle books have no other links. */
const PLACE = /^(?:filepos:|kindle:|(?!\w+:)[^#]*#.)/i

/**
 * Whether a link refers to a note: `yes` when its markup says so, `maybe` when it only looks like a
 * reference. The latter is tested on demand because it costs a style computation.
 */
export function isFootnoteReference(a: Element): { yes: boolean; maybe: () => boolean } {
  const { types, roles } = wordsOf(a)
  return {
    yes:
      REFERENCE_ROLES.some((role) => roles.has(role)) || REFERENCE_TYPES.some((t) => types.has(t)),
    maybe: () =>
      !roles.has('doc-backlink') &&
      !types.has('backlink') &&
      (readsAsReference(a) ||
        isSuperscript(a) ||
        (a.children.length === 1 && isSuperscript(a.children[0]!)) ||
        (a.parentElement !== null && isSuperscript(a.parentElement))),
  }
}

/**
 * Whether a link is the number, letter or sign of a note. A document that is not shown has no styles, so
 * numbers that only a style raises are missed there.
 */
export function marksNote(a: Element): boolean {
  if (!readsAsLabel(a)) return false
  const { yes, maybe } = isFootnoteReference(a)
  return yes || maybe()
}

/** Many books write a plain "[1]", or raise the number in a way of their own. */
function readsAsReference(a: Element): boolean {
  if (!PLACE.test(a.getAttribute('href') ?? '')) return false
  const text = a.textContent.trim()
  const before = a.previousSibling?.textContent?.at(-1) ?? ''
  const after = a.nextSibling?.textContent?.at(0) ?? ''
  const isInSup = a.closest('sup') !== null || a.querySelector('sup') !== null
  const isReference =
    (isInSup && PLAIN_LABEL.test(text)) ||
    BRACKETED_LABEL.test(text) ||
    BRACKETED_LABEL.test(before + text + after)
  return isReference && !beginsNote(a)
}

/** A note mostly begins with the same label, as a link back to its reference. */
function beginsNote(a: Element): boolean {
  const block = blockAround(a)
  const before = a.ownerDocument.createRange()
  before.setStart(block, 0)
  before.setEndBefore(a)
  return /^\s*[[(]?$/.test(before.toString()) && !readsAsLabel(block)
}

function isSuperscript(element: Element): boolean {
  return /^(super|\d)/.test(getComputedStyle(element).verticalAlign)
}
