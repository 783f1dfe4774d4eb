import { keepRanges } from '../../shared/text/keepRanges'

/**
 * Chapters in which the system's own selection holds text. Asking a document that has no selection for
 * it would make the browser lay the chapter out.
 */
export const selectedDocuments = new WeakSet<Document>()

/** For changes that replace text nodes but keep the text; the answer selects the same letters again. */
export function keepNativeSelection(doc: Document): () => void {
  const selection = selectedDocuments.has(doc) ? doc.getSelection() : null
  if (!selection?.rangeCount) return () => undefined
  const range = selection.getRangeAt(0).cloneRange()
  const { anchorNode, anchorOffset } = selection
  const isForward = anchorNode === range.startContainer && anchorOffset === range.startOffset
  const putBack = keepRanges(doc, [range])
  return () => {
    putBack()
    if (selection.rangeCount && isSameRange(selection.getRangeAt(0), range)) return
    const { startContainer, startOffset, endContainer, endOffset } = range
    // Whoever is still selecting moves the end that was moved before.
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
