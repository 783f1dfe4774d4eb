import { TOUCH_AREA } from '../shared/touchArea'
import { applyBackground } from './background'
import { chaptersInOrder } from './contents'
import { setTouchAction } from './layoutPass'
import type { ChapterStyles, PaginatorState } from './state'

/** Gives a fresh chapter the places for the reading styles, around the book's own, and fills them. */
export function prepareStyles(state: PaginatorState, doc: Document): void {
  if (doc.head) {
    // Made in the document's own namespace, which is XHTML or HTML.
    const fonts = doc.createElement('style')
    const main = doc.createElement('style')
    const touchArea = doc.createElement('style')
    touchArea.textContent = TOUCH_AREA
    doc.head.prepend(fonts, touchArea)
    doc.head.append(main)
    state.styles.elements.set(doc, { fonts, main })
  }
  applyStyles(state, doc)
  applyOpacity(state, doc)
  // Set after the first layout, it would make the browser look at every element again.
  setTouchAction(state, doc)
}

export function setStyles(state: PaginatorState, styles: ChapterStyles): void {
  state.styles.current = styles
  refreshStyles(state)
}

/** Brings every chapter on screen or beside it up to date. */
export function refreshStyles(state: PaginatorState): void {
  for (const doc of loadedDocuments(state)) {
    applyStyles(state, doc)
    applyOpacity(state, doc)
  }
  applyBackground(state)
  const { view } = state
  // A font can change the layout without any element reporting a new size.
  view?.document?.fonts?.ready.then(() => view.expand())
}

export function setOpacity(state: PaginatorState, opacity: string, fadeMs: number): void {
  state.styles.opacity = opacity
  state.styles.fadeMs = fadeMs
  for (const doc of loadedDocuments(state)) applyOpacity(state, doc)
}

/** Previews too: one that came during a fade would stay blank until the reader has entered it. */
function loadedDocuments(state: PaginatorState): Document[] {
  return chaptersInOrder(state).flatMap(({ view }) => view.document ?? [])
}

/** Even the same text, written again, would reload the fonts and shift the lines for a moment. */
function applyStyles({ styles }: PaginatorState, doc: Document): void {
  const elements = styles.elements.get(doc)
  if (!elements || styles.current === null) return
  const [fonts, main] = typeof styles.current === 'string' ? [null, styles.current] : styles.current
  if (fonts !== null && elements.fonts.textContent !== fonts) elements.fonts.textContent = fonts
  if (elements.main.textContent !== main) elements.main.textContent = main
}

function applyOpacity({ styles }: PaginatorState, doc: Document): void {
  const style = doc.body?.style
  if (!style) return
  const duration = `${styles.fadeMs}ms`
  if (style.transitionDuration !== duration) style.transition = `opacity ${duration} ease`
  if (style.opacity !== styles.opacity) style.opacity = styles.opacity
}
