import { sendToHost } from '../hostEvents'
import { openChapters } from '../page'
import { clearCustomSelection, customSelection, restoreClicks } from './customSelection'
import { selectedDocuments } from './nativeSelection'
import { getSelectionRange } from './payload'

/**
 * The tap that ends a selection does nothing else, whatever lies under it. The next one counts again.
 * In a chapter a mouse ends it with the press already, since its drag selects anew. Listens in a chapter,
 * or in the page itself for taps beside the chapters.
 */
export function listenForEndingTap(doc: Document): void {
  const isChapter = doc !== document
  let hadSelection = false
  const press = () => {
    hadSelection = customSelection.active || selectedChapters().length > 0
    restoreClicks()
  }
  const pressPointer = (event: PointerEvent) => {
    const { isPrimary, pointerType, button, shiftKey, ctrlKey } = event
    if (!isPrimary) return
    press()
    // With Control a Mac opens the context menu, which copies what is selected.
    const selectsAnew =
      isChapter && pointerType === 'mouse' && button === 0 && !shiftKey && !ctrlKey
    if (selectsAnew) endSelections()
  }
  const click = (event: MouseEvent) => {
    // Enter on a link is a click too, and no press comes before it.
    if (!hadSelection || event.detail === 0) return
    // Beside the chapters neither the browser nor a touch has ended it.
    if (!isChapter) endSelections()
    if (customSelection.active || getSelectionRange(doc.getSelection())) return
    event.preventDefault()
    event.stopImmediatePropagation()
    // Reported as a tap beside the text, on which the app puts away what it has opened.
    sendToHost('onClick', { x: 0, y: 0 })
  }
  doc.addEventListener('pointerdown', pressPointer, true)
  // After a long press, a busy Chromium can leave out the pointer events of the next touch.
  doc.addEventListener('touchstart', ({ touches }) => touches.length === 1 && press(), {
    capture: true,
    passive: true,
  })
  // Ahead of everything that answers clicks in the document, such as its highlights.
  doc.defaultView!.addEventListener('click', click, true)
}

/** Without this, a drag that begins on selected text would carry that text away. */
function endSelections(): void {
  clearCustomSelection(true)
  for (const doc of selectedChapters()) {
    doc.getSelection()?.removeAllRanges()
    // The browser's own event comes later, when a quick mouse may have selected other words already.
    doc.dispatchEvent(new Event('selectionchange'))
  }
}

/** Each chapter on screen has a selection of its own, which outlasts one in another chapter. */
function selectedChapters(): Document[] {
  return openChapters()
    .map(({ doc }) => doc)
    .filter((doc) => selectedDocuments.has(doc))
}
