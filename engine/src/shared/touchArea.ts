const SEARCHING = 'data-nuvik-searching'

/**
 * Browsers move a touch to something near that can be tapped. The root element is one page wide, so on
 * the second page a touch beside it would be moved out of the chapter and never reach it. The area
 * behind the text keeps it there, but steps aside while text is selected: it would answer for the
 * blank space around the text, and the selection would run to the end of the chapter.
 */
export const TOUCH_AREA = `html::after { content: ""; position: fixed; inset: 0; z-index: -1 }
html:is(:active, [${SEARCHING}])::after { pointer-events: none }`

/** Runs a search for the text at a point as if the area were not there. */
export function withoutTouchArea<Found>(doc: Document, find: () => Found): Found {
  const root = doc.documentElement
  root.setAttribute(SEARCHING, '')
  try {
    return find()
  } finally {
    root.removeAttribute(SEARCHING)
  }
}
