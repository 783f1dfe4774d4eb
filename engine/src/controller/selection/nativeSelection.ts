import { keepRanges } from '../../shared/text/keepRanges'

/**
 * Chapters in which the system's own selection holds text. Asking a document that has no selection for
 * it would make the browser lay the chapter out.
 */
export const selectedDocuments = new WeakSet<Document>()

/** Chapters in which a mouse button is down: their caret is the start of the selection to come. */
const pressedDocuments = new WeakSet<Document>()

export function followMousePress(doc: Document): void {
  doc.addEventListener('mousedown', () => pressedDocuments.add(doc))
  doc.addEventListener('mouseup', () => pressedDocuments.delete(doc))
}

/**
 * Call it before text nodes are replaced by others with the same text; the returned function
 * selects the same letters again.
 */
export function keepNativeSelection(doc: Document): () => void {
  const isSelecting = selectedDocuments.has(doc) || pressedDocuments.has(doc)
  const selection = isSelecting ? doc.getSelection() : null
  if (!selection?.rangeCount) return () => undefined
  const range = selection.getRangeAt(0).cloneRange()
  const { anchorNode, anchorOffset } = selection
  const isForward = anchorNode === range.startContainer && anchorOffset === range.startOffset
  const putBack = keepRanges(doc, [range])
  return () => {
    putBack()
    if (selection.rangeCount && isSameRange(selection.getRangeAt(0), range)) return
    const { startContainer, startOffset, endContainer, endOffset } = range
    // A user who is still selecting goes on moving the same end.
    if (isForward) selection.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset)
    else selection.setBaseAndExtent(endContainer, endOffset, startContainer, startOffset)
  }
}

function isSameRange(a: Range, b: Range): boolean {
  return (
    a.compareBoundaryPoints(Range.START_TO_START, b) === 0 &&
    a.compareBoundaryPoints(Range.END_TO_END, b) === 0
  )
}
