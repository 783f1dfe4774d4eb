import playButton from '../../ui/styles/playButton.css?inline'
import stillness from '../../ui/styles/stillness.css?inline'
import cardBase from './cardBase.css?inline'
import cardNight from './cardNight.css?inline'
import cardPaper from './cardPaper.css?inline'
import cardSheet from './cardSheet.css?inline'
import cardStylesheet from './cardStylesheet.css?inline'

const CARD_STYLESHEET = [playButton, cardStylesheet, stillness].join('\n')

/** The cards of a deck share their template, and large ones take a while to read. */
const recent = new Map<string, CSSStyleSheet>()
const MOST_RECENT = 20

/** All styles of one side of a card, from its template and from the side itself; `packMarkup` is empty for the app's own cards. */
export function faceSheets(template = '', faceStyles = '', packMarkup = ''): CSSStyleSheet[] {
  const knowsNight = /night_?mode/i.test(template + faceStyles)
  const setsColours = packMarkup && /color|background/i.test(template + faceStyles + packMarkup)
  const night = knowsNight ? cardNight : ''
  const sheet = setsColours ? cardSheet : ''
  const paper = setsColours && !knowsNight ? cardPaper : ''
  // The app's own rules come behind the template's, so that they win over an equal rule.
  return [
    cardBase + sheet + paper,
    templateCss(template),
    night + CARD_STYLESHEET,
    templateCss(faceStyles),
  ].map(sheetOf)
}

/** A template may hold whole pieces of a page; `:root` is the app's page and never the card's. */
function templateCss(css: string): string {
  return css
    .replace(/<!--[\s\S]*?-->/g, '')
    .replace(/<script\b[\s\S]*?<\/script\s*>/gi, '')
    .replace(/<\/?style\b[^>]*>/gi, '')
    .replace(/background-image\s*:\s*url\(\s*(["']).*?\1\s*\)\s*;?/gi, '')
    .replace(/:root\b/g, 'html')
}

function sheetOf(css: string): CSSStyleSheet {
  const sheet = recent.get(css) ?? readSheet(css)
  recent.delete(css)
  recent.set(css, sheet)
  if (recent.size > MOST_RECENT) recent.delete(recent.keys().next().value!)
  return sheet
}

/** Imports of other files are left out by the browser. */
function readSheet(css: string): CSSStyleSheet {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(css)
  for (let i = sheet.cssRules.length - 1; i >= 0; i--) {
    // The one selector that sees the app around the card: what it finds could be told to a server.
    if (sheet.cssRules[i]!.cssText.includes(':host')) sheet.deleteRule(i)
  }
  return sheet
}
