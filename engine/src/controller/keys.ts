import { pageTurnOfKey } from '../shared/pageTurnKeys'
import { sendToHost } from './hostEvents'
import { nextPage, prevPage } from './navigation'
import { page } from './page'
import { selectedDocuments } from './selection/nativeSelection'
import { onCursorKey, placeTextCursor } from './selection/textCursor'

const TURNS = { prevPage, nextPage }

/** After a click into the book the keys arrive in its documents and never reach the app. */
export function listenForKeys(doc: Document): void {
  doc.addEventListener('keydown', onKeyDown)
  doc.addEventListener('keyup', onKeyUp)
}

/** The app can give the focus only to the page, and the browser scrolls only what has it. */
export function passFocusToChapter(): void {
  const frame = page.chapter?.doc.defaultView?.frameElement as HTMLElement | null | undefined
  if (document.activeElement === document.body) frame?.focus({ preventScroll: true })
}

function onKeyDown(event: KeyboardEvent): void {
  const turn = pageTurnOfKey(event)
  const leavesSelection = turn && selectedDocuments.has(event.currentTarget as Document)
  // Reported as a tap beside the text, on which the app closes its bar and clears the selection.
  if (event.key === 'Escape' || leavesSelection) sendToHost('onClick', { x: 0, y: 0 })
  if (!turn) {
    onCursorKey(event)
    return
  }
  // The browser would scroll the columns by a few pixels as well.
  event.preventDefault()
  TURNS[turn]()
}

/** Tab has brought the focus here, which only the text cursor shows. */
function onKeyUp({ key, currentTarget }: KeyboardEvent): void {
  if (key === 'Tab') placeTextCursor(currentTarget as Document)
}
