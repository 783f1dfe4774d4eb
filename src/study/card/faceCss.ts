import cardBase from './cardBase.css?inline'
import CARD_STYLESHEET from './cardStylesheet.css?inline'

/** Rules that hold inside the card elements with this `data-styles` and nowhere else. */
export interface FaceCss {
  id: string
  text: string
}

/** Cards of one template share its rules; large ones take a while to prepare. */
const recent = new Map<string, FaceCss>()
const MOST_RECENT = 20
let count = 0

/** All rules of one side of a card, from its template and from the side itself. */
export function faceCss(template = '', faceStyles = ''): FaceCss {
  const key = `${template}\0${faceStyles}`
  const known = recent.get(key)
  if (known) return known
  const id = String(++count)
  const element = `.anki-card[data-styles="${id}"]`
  const inside = `:where(${element}, ${element} *)`
  // The app's own rules come behind the template's, so that they win over an equal rule.
  const text = [cardBase, templateCss(template), CARD_STYLESHEET, templateCss(faceStyles)]
    .map((css) => confineCss(css, inside))
    .join('\n')
  const made = { id, text }
  recent.set(key, made)
  if (recent.size > MOST_RECENT) recent.delete(recent.keys().next().value!)
  return made
}

/** Card templates style a page of their own; here the card element stands for that page. */
function templateCss(css: string): string {
  return css
    .replace(/<!--[\s\S]*?-->/g, '')
    .replace(/<script\b[\s\S]*?<\/script\s*>/gi, '')
    .replace(/<\/?style\b[^>]*>/gi, '')
    .replace(/\/\*[\s\S]*?\*\//g, '')
    .replace(/background-image\s*:\s*url\(\s*(["']).*?\1\s*\)\s*;?/gi, '')
    .replace(/(?:\b(?:body|html)|:root)\s*\{/g, '.anki-card{')
    .replace(/\.card(?![\w-])/g, '.anki-card')
    .replaceAll('.anki-card.anki-card', '.anki-card')
}

function confineCss(css: string, inside: string): string {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(css)
  confineRules(sheet, inside)
  return Array.from(sheet.cssRules, ({ cssText }) => cssText).join('\n')
}

function confineRules(parent: CSSStyleSheet | CSSGroupingRule, inside: string): void {
  for (let i = parent.cssRules.length - 1; i >= 0; i--) {
    const rule = parent.cssRules[i]!
    if (!confineRule(rule, inside)) parent.deleteRule(i)
  }
}

/** False for a rule that would hold in the whole app whatever stands around it, such as a font face. */
function confineRule(rule: CSSRule, inside: string): boolean {
  if (rule instanceof CSSKeyframesRule) {
    rule.name = cardAnimation(rule.name)
    return true
  }
  if (rule instanceof CSSStyleRule) {
    const { selectorText, style } = rule
    rule.selectorText = confineSelectors(selectorText, inside)
    if (rule.selectorText === selectorText) return false
    const names = style.animationName
    if (names) style.animationName = names.split(', ').map(cardAnimation).join(', ')
  } else if (!(rule instanceof CSSConditionRule)) {
    return false
  }
  confineRules(rule, inside)
  return true
}

/** The names of animations have no borders, and the app has its own "fadeIn". */
function cardAnimation(name: string): string {
  return name === 'none' ? name : `card-${name}`
}

/** Adds a condition to each selector of a list; it must stand before a pseudo-element. */
function confineSelectors(list: string, inside: string): string {
  let confined = ''
  let depth = 0
  let isDone = false
  for (const [token] of list.matchAll(/"(?:\\.|[^"\\])*"|\\.|::|[\s\S]/g)) {
    if (token === '(' || token === '[') depth += 1
    if (token === ')' || token === ']') depth -= 1
    if (depth === 0 && !isDone && (token === '::' || token === ',')) {
      confined += inside
      isDone = true
    }
    if (depth === 0 && token === ',') isDone = false
    confined += token
  }
  return isDone ? confined : confined + inside
}
