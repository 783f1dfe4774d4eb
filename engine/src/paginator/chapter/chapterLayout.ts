import { addStyleOnce } from '../../shared/chapterRoot'
import { screenLengths } from './bookLengths'
import type { Writing } from './direction'

/** What a chapter is laid out by, in CSS pixels. */
export type ChapterLayout = PagesLayout | ScrollLayout

interface Spacing {
  /** Space before and after a scrolled chapter. */
  margin: number
  /** Between columns; half of it lies on either side of the text. */
  gap: number
  /** Of one column, or the longest line in scrolled flow. */
  columnWidth: number
  topMargin: number
  bottomMargin: number
}

export interface PagesLayout extends Spacing {
  flow: 'paginated'
  width: number
  height: number
}

export interface ScrollLayout extends Spacing {
  flow: 'scrolled'
}

/** Room below the last line for the handles of a selection, and between stacked chapters. */
export const SCROLLED_BOTTOM_PADDING = 48

const OWN_SIZES_ID = 'nuvik-own-sizes'

const ROOT = {
  'box-sizing': 'border-box',
  overflow: 'hidden',
  'overflow-wrap': 'break-word',
  position: 'static',
  border: '0',
  margin: '0',
  'max-height': 'none',
  'max-width': 'none',
  'min-height': '0',
  'min-width': '0',
}

/** The body fills its column, whatever width the book gives it. */
const BODY = { 'min-inline-size': '0', 'inline-size': 'auto' }

/** Length of a page along the direction in which pages follow each other. */
export function pageLengthOf(layout: PagesLayout, writing: Writing): number {
  return writing.vertical ? layout.height : layout.width
}

/** Of a chapter in horizontal writing. The frame tells its width without laying out the text in it. */
export function lineLengthOf(doc: Document, { flow, columnWidth, gap }: ChapterLayout): number {
  if (flow === 'paginated') return columnWidth
  const { clientWidth } = doc.defaultView?.frameElement ?? doc.documentElement
  return Math.min(columnWidth, clientWidth - gap)
}

/** Turns the document into a strip of columns that overflows its root element page by page. */
export function layOutPages(doc: Document, layout: PagesLayout, writing: Writing): void {
  const { width, height, topMargin, bottomMargin } = layout
  // The browser cuts lengths to 1/64 px: a gap made of two such halves keeps page n at n times its length.
  const half = Math.floor(layout.gap * 32) / 64
  setStyles(doc.documentElement, {
    ...ROOT,
    ...screenLengths(),
    'column-width': `${Math.trunc(layout.columnWidth)}px`,
    'column-gap': `${half * 2}px`,
    'column-fill': 'auto',
    width: `${width}px`,
    height: `${height}px`,
    padding: writing.vertical
      ? `${half}px ${topMargin}px ${half}px ${bottomMargin}px`
      : `${topMargin}px ${half}px ${bottomMargin}px ${half}px`,
  })
  if (doc.body) {
    setStyles(doc.body, { ...BODY, 'max-height': 'none', 'max-width': 'none', margin: '0' })
  }
  doc.getElementById(OWN_SIZES_ID)?.remove()
}

/** Turns the document into one column as long as its text. */
export function layOutScroll(doc: Document, layout: ScrollLayout, writing: Writing): void {
  const side = `${layout.gap / 2}px`
  setStyles(doc.documentElement, {
    ...ROOT,
    ...screenLengths(),
    'column-width': 'auto',
    width: 'auto',
    height: 'auto',
    padding: writing.vertical ? `${side} 0` : `0 ${side} ${SCROLLED_BOTTOM_PADDING}px`,
  })
  if (!doc.body) return
  const longestLine = `${layout.columnWidth}px`
  setStyles(doc.body, {
    ...BODY,
    'max-width': writing.vertical ? 'none' : longestLine,
    'max-height': writing.vertical ? longestLine : 'none',
    margin: 'auto',
  })
  // Without a document type, as in MOBI books, both would fill the frame, which could never shrink.
  if (doc.compatMode === 'BackCompat') {
    const extent = writing.vertical ? 'width' : 'height'
    setStyles(doc.documentElement, { [extent]: 'max-content' })
    setStyles(doc.body, { 'block-size': 'max-content' })
    // Sizes in percent would count from the frame as well: none at first, and then growing without end.
    addStyleOnce(doc, OWN_SIZES_ID, `[${extent}$="%"] { ${extent}: auto }`)
  }
}

/** Important, so that no style sheet of the book can undo the layout. */
export function setStyles(
  element: Element & ElementCSSInlineStyle,
  styles: Record<string, string>,
): void {
  for (const [name, value] of Object.entries(styles)) {
    element.style.setProperty(name, value, 'important')
  }
}
