import { addStyleOnce } from '../../shared/chapterRoot'
import { elementRulesOf } from './styleRules'

const VIEWPORT_LENGTH = /(-?\d*\.?\d+)[sld]?v(w|h|i|b|min|max)\b/g
/** The letters of an embedded font or picture can spell such a length by chance. */
const URL_FUNCTION = /url\(/i
const FIXED_LENGTH = /^\d*\.?\d+[a-z]+$/

const WIDTHS_ID = 'nuvik-widths'
const WITHIN_COLUMN = '{ max-width: 100%; max-width: -webkit-fill-available }'
/** Their lines are wrapped even where a book forbids it. The few words of a span may stay together. */
const BLOCKS = ':is(p, div, li, dt, dd, blockquote, h1, h2, h3, h4, h5, h6)'
const WRAPPING = new Map([
  ['nowrap', 'normal'],
  ['pre', 'pre-wrap'],
])

/**
 * Adapts the lengths of a book's styles to the page. Nothing gets wider than the column it stands in: what
 * sticks out would be cut off, or lie on the text of the next page.
 */
export function adaptLengths(doc: Document): void {
  const inline = [...doc.querySelectorAll<HTMLElement>('[style]')].map(({ style }) => style)
  const rules = elementRulesOf(doc)
  for (const style of [...rules.map(({ style }) => style), ...inline]) {
    if (style.cssText.search(VIEWPORT_LENGTH) >= 0) followScreen(style)
    for (const name of ['min-width', 'max-width']) limit(style, name)
  }
  const wide = rules.filter(({ style }) => /\d/.test(style.width))
  const selectors = new Set(wide.map(({ selectorText }) => selectorText))
  // Ahead of the book's styles and without weight, so that narrower limits of its own hold.
  const css = ['[style*="width"]', '[width]', ...selectors].map(
    (selector) => `:where(${selector}) ${WITHIN_COLUMN}`,
  )
  css.push(wrapLines('[style*="nowrap"]', 'normal'))
  for (const { selectorText, style } of rules) {
    const whiteSpace = WRAPPING.get(style.whiteSpace)
    if (whiteSpace) css.push(wrapLines(selectorText, whiteSpace))
  }
  addStyleOnce(doc, WIDTHS_ID, css.join('\n'), 'prepend')
}

function wrapLines(selector: string, whiteSpace: string): string {
  return `${BLOCKS}:is(${selector}) { white-space: ${whiteSpace} !important }`
}

/**
 * A chapter's frame is as long as its text, so a length that depends on the viewport would grow with
 * the text it stretches, without end. Such lengths are taken from the screen instead.
 */
function followScreen(style: CSSStyleDeclaration): void {
  for (const name of [...style]) {
    const value = style.getPropertyValue(name)
    if (URL_FUNCTION.test(value)) continue
    const adapted = value.replace(VIEWPORT_LENGTH, 'calc($1 * var(--nuvik-v$2))')
    style.setProperty(name, adapted, style.getPropertyPriority(name))
  }
}

/** The lengths that `adaptLengths` has put in, for the screen as it is now. */
export function screenLengths(): Record<string, string> {
  const width = innerWidth / 100
  const height = innerHeight / 100
  const lengths = {
    w: width,
    i: width,
    h: height,
    b: height,
    min: Math.min(width, height),
    max: Math.max(width, height),
  }
  return Object.fromEntries(
    Object.entries(lengths).map(([side, length]) => [`--nuvik-v${side}`, `${length}px`]),
  )
}

function limit(style: CSSStyleDeclaration, name: string): void {
  const value = style.getPropertyValue(name)
  if (!FIXED_LENGTH.test(value)) return
  style.setProperty(name, `min(${value}, 100%)`, style.getPropertyPriority(name))
}
