import { renewGlosses } from '../../marks/glosses'
import { BLEND_MODE_PROPERTY } from '../../overlayer'
import type { ReaderStyle } from '../../protocol'
import { page as globals } from '../../view/pageGlobals'
import type { Typesetting } from '../../view/reading'
import { waitFrames } from '../fades'
import { sendToHost } from '../hostEvents'
import { whileRearranging } from '../locationReports'
import { returnToPlace } from '../navigation'
import { page, shownChapters } from '../page'
import { changeCodeHighlightTheme } from './codeHighlighter'
import { markDarkDrawings } from './darkDrawings'
import { loadFontInAllDocs } from './fonts'
import { isDarkPage } from './imageDimming'
import { getCSS, getFontCSS } from './readingStyles'
import { fadeAround, isStyleFading } from './styleFade'

/** Changes of these move the lines, which the reader should not see. */
const FADING_FIELDS = [
  'fontSize',
  'fontName',
  'spacing',
  'paragraphSpacing',
  'letterSpacing',
  'sideMargin',
  'pageTurnStyle',
] as const

const PAGE_FILLING_FIELDS = [
  'fontName',
  'fontWeight',
  'sideMargin',
  'maxColumnCount',
  'columnThreshold',
  'writingMode',
  'hyphenate',
  'textIndent',
  'letterSpacing',
  'spacing',
  'paragraphSpacing',
  'headingFontSize',
  'useBookStyles',
] as const

const FADE_OUT_MS = 180
/** Another flow takes time to build, so the blank begins sooner. */
const FLOW_FADE_OUT_MS = 100
const FONTS_DELAY_MS = 50

/** The style that the page shows; `page.style` can be ahead of it during a fade. */
let applied: Partial<ReaderStyle> = {}

/** Takes over the fields that are given and brings the page up to date. */
export function changeStyle(change: Partial<ReaderStyle>): void {
  page.style = { ...page.style, ...change }
  announceTurnStyle()
  // A book that is still opening is shown in the new style at once.
  if (!page.view) return
  const isNewFlow = willRefreshLayout(applied)
  const apply = ({ beforeJump = false } = {}) => {
    if (isNewFlow) whileRearranging(applyStyle)
    else applyStyle()
    if (isNewFlow && !beforeJump) returnToPlace({ isHidden }).catch((error) => console.error(error))
    notifyStyleApplied().catch((error) => console.error(error))
  }
  const isHidden =
    isStyleFading() || FADING_FIELDS.some((name) => page.style[name] !== applied[name])
  if (isHidden) {
    fadeAround(apply, {
      fadeOutMs: isNewFlow ? FLOW_FADE_OUT_MS : FADE_OUT_MS,
      navigates: isNewFlow,
    })
  } else apply()
  if (change.codeHighlightTheme) changeCodeHighlightTheme(change.codeHighlightTheme)
}

/** The view reads these when it makes a renderer, be it for the book or for a note. */
export function announceTurnStyle(): void {
  globals._nuvikCardMode = page.style.pageTurnStyle === 'card'
  globals._nuvikClassicMode = page.style.pageTurnStyle === 'noAnimation'
}

/** Gives the renderer the current style. Attributes keep their text unless it changes: each write lays the book out. */
export function applyStyle(): void {
  const { style, view } = page
  if (!view) return
  applied = style
  const { renderer } = view
  view.changeTypesetting(typesettingOf(style))
  for (const [name, value] of Object.entries(rendererAttributes(style))) {
    if (value === undefined || renderer.getAttribute(name) === value) continue
    if (value === null) renderer.removeAttribute(name)
    else renderer.setAttribute(name, value)
  }
  renderer.setStyles?.([getFontCSS(style), getCSS(style)])
  const blendMode = isDarkPage(style.backgroundColor) ? 'screen' : 'multiply'
  document.documentElement.style.setProperty(BLEND_MODE_PROPERTY, blendMode)
  for (const { doc } of shownChapters()) void markDarkDrawings(doc)
  renewGlosses()
  setTimeout(() => void loadFontInAllDocs(page.style), FONTS_DELAY_MS)
}

/** What decides, besides the size of the page, how much text fills it. */
export function typesettingOf(style: Partial<ReaderStyle>): Typesetting {
  const fields = PAGE_FILLING_FIELDS.map((name) => style[name] ?? null)
  const flow = style.pageTurnStyle === 'scroll' ? 'scrolled' : 'paginated'
  const css = style.customCSSEnabled ? style.customCSS : null
  return { typeSize: style.fontSize ?? 1, details: JSON.stringify([flow, ...fields, css]) }
}

/** Null removes an attribute, undefined leaves it as it is. */
function rendererAttributes(
  style: Partial<ReaderStyle>,
): Record<string, string | null | undefined> {
  const { pageTurnStyle } = style
  const withUnit = (value: number | undefined, unit = '') =>
    value === undefined ? undefined : `${value}${unit}`
  return {
    flow: pageTurnStyle === 'scroll' ? 'scrolled' : 'paginated',
    'top-margin': withUnit(style.topMargin, 'px'),
    'bottom-margin': withUnit(style.bottomMargin, 'px'),
    gap: withUnit(style.sideMargin, '%'),
    'background-color': style.backgroundColor,
    'max-column-count': withUnit(style.maxColumnCount),
    'column-threshold': withUnit(style.columnThreshold, 'px'),
    'bgimg-url': style.backgroundImage ?? null,
    'bgimg-blur': String(style.bgimgBlur ?? 0),
    'bgimg-opacity': String(style.bgimgOpacity ?? 1),
    'bgimg-fit': style.bgimgFit ?? 'cover',
    animated: pageTurnStyle === 'noAnimation' ? null : 'true',
    'card-gesture-active': pageTurnStyle === 'card' ? '' : null,
    'no-swipe': pageTurnStyle === 'noAnimation' ? '' : null,
  }
}

/** Whether the change arranges the text in another way, so that the place must be found again. */
function willRefreshLayout(old: Partial<ReaderStyle>): boolean {
  const { writingMode, pageTurnStyle } = page.style
  const styles = [old.pageTurnStyle, pageTurnStyle]
  return (
    old.writingMode !== writingMode ||
    (old.pageTurnStyle !== pageTurnStyle && styles.includes('scroll'))
  )
}

/** Tells the app when the new colours are on screen, so that its own surroundings change with them. */
export async function notifyStyleApplied(): Promise<void> {
  await waitFrames(1)
  const { backgroundColor, pageTurnStyle } = page.style
  if (backgroundColor) {
    sendToHost('onStyleApplied', { backgroundColor, pageTurnStyle: pageTurnStyle ?? null })
  }
}
