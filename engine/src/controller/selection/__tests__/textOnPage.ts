import type { ReaderFrame } from '../../../../../tests/fixtures/readerFrame'
import { framePlacement, toPagePoint } from '../../frameGeometry'

export type Point = [x: number, y: number]

/** The first place in the chapters on screen where a text stands. */
export function findText(reader: ReaderFrame, text: string): Range {
  for (const { doc } of reader.view().renderer.getContents()) {
    const walker = doc.createTreeWalker(doc.body, NodeFilter.SHOW_TEXT)
    while (walker.nextNode()) {
      const start = (walker.currentNode as Text).data.indexOf(text)
      if (start < 0) continue
      const range = doc.createRange()
      range.setStart(walker.currentNode, start)
      range.setEnd(walker.currentNode, start + text.length)
      return range
    }
  }
  throw new Error(`"${text}" is not on screen`)
}

/** The middle of a text, where a finger would touch it. */
export function placeOf(reader: ReaderFrame, text: string): Point {
  const range = findText(reader, text)
  const frame = framePlacement(range.startContainer.ownerDocument!)
  const { left, right, top, bottom } = range.getBoundingClientRect()
  const { x, y } = toPagePoint(frame, { x: (left + right) / 2, y: (top + bottom) / 2 })
  return [x, y]
}

/** Resolves when the chapters have their fonts and have not moved for some frames. */
export async function textAtRest(reader: ReaderFrame): Promise<void> {
  let last = ''
  for (let calm = 0; calm < 12; calm++) {
    await new Promise(requestAnimationFrame)
    const docs = reader
      .view()
      .renderer.getContents()
      .map(({ doc }) => doc)
    await Promise.all(docs.map(({ fonts }) => fonts.ready))
    const now = JSON.stringify(
      docs.map((doc) => doc.defaultView?.frameElement?.getBoundingClientRect()),
    )
    if (now !== last) calm = 0
    last = now
  }
}
