import { styleRulesOf } from './styleRules'

const VIEWPORT_LENGTH = /(-?\d*\.?\d+)[sld]?v(w|h|i|b|min|max)\b/g
/** The letters of an embedded font or picture can spell such a length by chance. */
const URL_FUNCTION = /url\(/i

/**
 * A chapter's frame is as long as its text, so a length that depends on the viewport would grow with
 * the text it stretches, without end. Such lengths are taken from the screen instead.
 */
export function fixViewportLengths(doc: Document): void {
  const inline = [...doc.querySelectorAll<HTMLElement>('[style]')].map(({ style }) => style)
  const rules = styleRulesOf(doc).flatMap((rule) =>
    'style' in rule ? [rule.style as CSSStyleDeclaration] : [],
  )
  for (const style of [...rules, ...inline]) {
    if (style.cssText.search(VIEWPORT_LENGTH) < 0) continue
    for (const name of [...style]) {
      const value = style.getPropertyValue(name)
      if (URL_FUNCTION.test(value)) continue
      style.setProperty(
        name,
        value.replace(VIEWPORT_LENGTH, pixels),
        style.getPropertyPriority(name),
      )
    }
  }
}

function pixels(_: string, share: string, side: string): string {
  const { innerWidth, innerHeight } = window
  const lengths: Record<string, number> = {
    w: innerWidth,
    i: innerWidth,
    h: innerHeight,
    b: innerHeight,
    min: Math.min(innerWidth, innerHeight),
    max: Math.max(innerWidth, innerHeight),
  }
  return `${(Number(share) * lengths[side]!) / 100}px`
}
