import { elementRulesOf } from './styleRules'

const NEGATIVE_MARGIN = /margin(-left|-right|-inline[a-z-]*)?:[^;]*-[\d.]/
const SIDES = ['Left', 'Right'] as const

/**
 * Books pull blocks out into the margins of their pages, which give way to the reader's own. The first
 * letters of the lines would be cut off there, so a block goes no further out than its column.
 */
export function keepMarginsInside(doc: Document): void {
  const rules = elementRulesOf(doc).filter(({ style }) => NEGATIVE_MARGIN.test(style.cssText))
  // An unknown selector in this list spoils none of the others.
  const elements = doc.body.querySelectorAll<HTMLElement>(
    `:is(${['[style*="-"]', ...rules.map((rule) => rule.selectorText)]})`,
  )
  const pulled = [...elements].flatMap((element) =>
    SIDES.map((side) => ({ element, side, margin: marginInside(element, side) })),
  )
  // Every margin is read before the first is written, so that the chapter is laid out once.
  for (const { element, side, margin } of pulled) {
    if (margin === undefined) continue
    element.style.setProperty(`margin-${side.toLowerCase()}`, `${margin}em`, 'important')
  }
}

/** In em, how far out the block may reach; nothing when it does not reach beyond its column. */
function marginInside(element: HTMLElement, side: (typeof SIDES)[number]): number | undefined {
  const style = getComputedStyle(element)
  const own = Number.parseFloat(style[`margin${side}`])
  const isBlock = style.float !== 'none' || !/^(inline|ruby|none)/.test(style.display)
  if (!(own < 0) || !isBlock || style.position === 'absolute') return undefined
  const outside = own + roomBeside(element, side)
  return outside < 0 ? Math.min(0, own - outside) / Number.parseFloat(style.fontSize) : undefined
}

/** What the boxes around a block leave free on one side, within its column or table cell. */
function roomBeside(element: HTMLElement, side: (typeof SIDES)[number]): number {
  const parent = element.parentElement
  if (!parent || parent.matches('body, td, th')) return 0
  const style = getComputedStyle(parent)
  const own = [style[`margin${side}`], style[`padding${side}`], style[`border${side}Width`]]
  return own.reduce((sum, width) => sum + (Number.parseFloat(width) || 0), roomBeside(parent, side))
}
