import { sendToHost } from '../hostEvents'
import { customSelection, restoreClicks } from './customSelection'
import { selectedDocuments } from './nativeSelection'
import { getSelectionRange } from './payload'

/** The tap that ends a selection does nothing else, whatever lies under it. The next one counts again. */
export function listenForEndingTap(doc: Document): void {
  let hadSelection = false
  const press = ({ isPrimary }: PointerEvent) => {
    if (!isPrimary) return
    hadSelection = customSelection.active || selectedDocuments.has(doc)
    restoreClicks()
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
