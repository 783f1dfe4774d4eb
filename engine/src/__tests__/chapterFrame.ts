import { onTestFinished } from 'vitest'
import { layOutPages } from '../paginator/chapter/chapterLayout'
import { getDirection } from '../paginator/chapter/direction'

/** Shows a chapter in a frame of its own until the test ends. */
export async function showChapter(
  body: string,
  { css = '', width = 390, height = 600 } = {},
): Promise<Document> {
  const markup = `<?xml version="1.0"?><html xmlns="http://www.w3.org/1999/xhtml" lang="en">
<head><title>Chapter</title><style>${css}</style></head><body>${body}</body></html>`
  const url = URL.createObjectURL(new Blob([markup], { type: 'application/xhtml+xml' }))
  const frame = document.createElement('iframe')
  Object.assign(frame.style, { border: 'none', width: `${width}px`, height: `${height}px` })
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }))
  frame.src = url
  document.body.append(frame)
  onTestFinished(() => {
    frame.remove()
    URL.revokeObjectURL(url)
  })
  await loaded
  const doc = frame.contentDocument!
  await Promise.all(Array.from(doc.fonts, (face) => face.load()))
  return doc
}

export interface PageSize {
  width?: number
  height?: number
  gap?: number
  margin?: number
  columns?: number
}

/**
 * Lays a chapter out in columns, one page each, the way the reader does; returns the page count.
 */
export function layOutColumns(
  doc: Document,
  { width = 390, height = 600, gap = 20, margin = 30, columns = 1 }: PageSize = {},
): number {
  const spacing = { margin, topMargin: margin, bottomMargin: margin, gap }
  const columnWidth = width / columns - gap
  const layout = { flow: 'paginated', width, height, columnWidth, ...spacing } as const
  layOutPages(doc, layout, getDirection(doc))
  const contents = doc.createRange()
  contents.selectNodeContents(doc.body)
  const pages = Math.ceil((contents.getBoundingClientRect().right - gap / 2) / width)
  ;(doc.defaultView!.frameElement as HTMLElement).style.width = `${pages * width}px`
  return pages
}

interface PlacedCharacter {
  character: string
  left: number
  top: number
}

/** Every letter and picture of a range, with its place in the chapter's viewport. */
export function visibleCharacters(range: Range): PlacedCharacter[] {
  const doc = range.startContainer.ownerDocument!
  const characters: PlacedCharacter[] = []
  const measure = doc.createRange()
  const add = (character: string, measured: Element | Range) => {
    // A letter after a soft hyphen also reports the hyphen, at the end of the line before.
    const box = [...measured.getClientRects()].at(-1)
    if (box?.height) characters.push({ character, left: box.left, top: box.top })
  }
  const walker = doc.createTreeWalker(range.commonAncestorContainer)
  for (let node: Node | null = walker.currentNode; node; node = walker.nextNode()) {
    if (!range.intersectsNode(node)) continue
    if (node.nodeName.toLowerCase() === 'img') add('picture', node as Element)
    if (node.nodeType !== Node.TEXT_NODE) continue
    const from = node === range.startContainer ? range.startOffset : 0
    const to = node === range.endContainer ? range.endOffset : node.nodeValue!.length
    for (let offset = from; offset < to; offset++) {
      const character = node.nodeValue![offset]!
      if (/\s/.test(character)) continue
      measure.setStart(node, offset)
      measure.setEnd(node, offset + 1)
      add(character, measure)
    }
  }
  return characters
}
