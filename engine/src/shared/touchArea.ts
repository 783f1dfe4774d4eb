const LOOKING = 'data-nuvik-looking'

/**
 * Browsers move a touch to something near that can be tapped. The root element is one page wide, so on
 * the second page a touch beside it would be moved out of the chapter and never reach it. The area
 * behind the text keeps it there, but steps aside while text is selected: it would answer for the
 * blank space around the text, and the selection would run to the end of the chapter.
 */
export const TOUCH_AREA = `html::after { content: ""; position: fixed; inset: 0; z-index: -1 }
html:is(:active, [${LOOKING}])::after { pointer-events: none }`

/** Looks for text at a point as if the area were not there. */
export function withoutTouchArea<Found>(doc: Document, look: () => Found): Found {
  const root = doc.documentElement
  root.setAttribute(LOOKING, '')
  try {
    return look()
  } finally {
    root.removeAttribute(LOOKING)
  }
}
