import cardBase from './cardBase.css?inline'
import CARD_STYLESHEET from './cardStylesheet.css?inline'

const INSIDE_CARD = ':where(.anki-card, .anki-card *)'

/** All rules of one card. The app's own come last, so that they win over an equal rule. */
export function cardCss(template = '', faceStyles = ''): string {
  return [cardBase, templateCss(template), CARD_STYLESHEET, templateCss(faceStyles)]
    .map(confineCss)
    .join('\n')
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
    .replace('.anki-card.anki-card', '.anki-card')
}

/** Keeps every rule of a style sheet away from what is not in a card. */
export function confineCss(css: string): string {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(css)
  confineRules(sheet)
  return Array.from(sheet.cssRules, ({ cssText }) => cssText).join('\n')
}

function confineRules(parent: CSSStyleSheet | CSSConditionRule | CSSStyleRule): void {
  for (let i = parent.cssRules.length - 1; i >= 0; i--) {
    const rule = parent.cssRules[i]!
    if (!confineRule(rule)) parent.deleteRule(i)
  }
}

/** False for a rule that would hold in the whole app whatever stands around it, such as a font face. */
function confineRule(rule: CSSRule): boolean {
  if (rule instanceof CSSKeyframesRule) {
    rule.name = cardAnimation(rule.name)
    return true
  }
  if (rule instanceof CSSStyleRule) {
    const { selectorText, style } = rule
    rule.selectorText = confineSelectors(selectorText)
    if (rule.selectorText === selectorText) return false
    const names = style.animationName
    if (names) style.animationName = names.split(', ').map(cardAnimation).join(', ')
  } else if (!(rule instanceof CSSConditionRule)) {
    return false
  }
  confineRules(rule)
  return true
}

/** The names of animations have no borders, and the app has its own "fadeIn". */
function cardAnimation(name: string): string {
  return name === 'none' ? name : `card-${name}`
}

/** Lets each selector of a list match in cards only; that must stand before a pseudo-element. */
function confineSelectors(list: string): string {
  let confined = ''
  let depth = 0
  let isDone = false
  for (const [token] of list.matchAll(/"(?:\\.|[^"\\])*"|\\.|::|[\s\S]/g)) {
    if (token === '(' || token === '[') depth += 1
    if (token === ')' || token === ']') depth -= 1
    if (depth === 0 && !isDone && (token === '::' || token === ',')) {
      confined += INSIDE_CARD
      isDone = true
    }
    if (depth === 0 && token === ',') isDone = false
    confined += token
  }
  return isDone ? confined : confined + INSIDE_CARD
}
