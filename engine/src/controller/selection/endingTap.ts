import { sendToHost } from '../hostEvents'
import { openChapters } from '../page'
import { clearCustomSelection, customSelection, restoreClicks } from './customSelection'
import { selectedDocuments } from './nativeSelection'
import { getSelectionRange } from './payload'

/**
 * The tap that ends a selection does nothing else, whatever lies under it. The next one counts again.
 * A mouse ends it with the press already, since its drag selects anew.
 */
export function listenForEndingTap(doc: Document): void {
  let hadSelection = false
  const press = ({ isPrimary, pointerType, button, shiftKey, ctrlKey }: PointerEvent) => {
    if (!isPrimary) return
    hadSelection = customSelection.active || selectedChapters().length > 0
    restoreClicks()
    // With Control a Mac opens the context menu, which copies what is selected.
    if (pointerType === 'mouse' && button === 0 && !shiftKey && !ctrlKey) endSelections()
  }
  const click = (event: MouseEvent) => {
    const isOver = !customSelection.active && !getSelectionRange(doc.getSelection())
    if (!hadSelection || !isOver) return
    // Enter on a link is a click too, and no press comes before it.
    hadSelection = false
    event.preventDefault()
    event.stopImmediatePropagation()
    // Reported as a tap beside the text, on which the app puts away what it has opened.
    sendToHost('onClick', { x: 0, y: 0 })
  }
  doc.addEventListener('pointerdown', press, true)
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
