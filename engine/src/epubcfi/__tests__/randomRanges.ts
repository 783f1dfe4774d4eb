/** The same pseudo-random numbers in every run. */
export function numbersFrom(seed: number): (below: number) => number {
  // The state stays below 2147483648, so results run from 0 to below - 1. Seed 7 first gives state
  // 1282168116, about 0.597 of the modulus, hence 1 for below = 3.
  let state = seed
  return (below) => {
    state = (state * 1103515245 + 12345) % 2147483648
    return Math.floor((state / 2147483648) * below)
  }
}

/** Puts a piece of text into a span, as colouring and marking words do. */
export function markSomeText(doc: Document, random: (below: number) => number): void {
  const texts = textsOf(doc).filter((text) => text.nodeType === 3 && text.length > 1)
  const text = texts[random(texts.length)]!
  const range = doc.createRange()
  // At least one character is chosen: with length 5 and start 3, the end is 4 or 5. Staying inside
  // one text node keeps surroundContents from failing on a partly selected element.
  range.setStart(text, random(text.length - 1))
  range.setEnd(text, range.startOffset + 1 + random(text.length - range.startOffset))
  const mark = doc.createElementNS('http://www.w3.org/1999/xhtml', 'span')
  mark.className = ['tcl-3', 'wlm-1 wlm-rec', 'nuvik-tw'][random(3)]!
  range.surroundContents(mark)
}

export function randomRange(doc: Document, random: (below: number) => number): Range {
  const texts = textsOf(doc)
  const range = doc.createRange()
  const start = texts[random(texts.length)]!
  range.setStart(start, random(start.length))
  const end = texts[random(texts.length)]!
  const offset = 1 + random(end.length)
  // The range is still collapsed at its start here. An end that does not lie behind it is ignored,
  // leaving a collapsed range.
  if (range.comparePoint(end, offset) > 0) range.setEnd(end, offset)
  return range
}

function textsOf(doc: Document): Text[] {
  const walker = doc.createTreeWalker(
    doc.body,
    NodeFilter.SHOW_TEXT | NodeFilter.SHOW_CDATA_SECTION,
  )
  const texts: Text[] = []
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  return texts
}
