import { pageTurnOfKey } from '../shared/pageTurnKeys'
import { focusText } from './focus'
import { closeFootNote } from './footnoteDialog'
import { sendToHost } from './hostEvents'
import { nextPage, prevPage } from './navigation'
import { page } from './page'
import { clearNativeSelection, getSelectionRange } from './selection/payload'
import { getScrollContainer } from './selection/scrollLock'
import { onCursorKey, placeTextCursor } from './selection/textCursor'

const TURNS = { prevPage, nextPage }

/** After a click into the book the keys arrive in its documents and never reach the app. */
export function listenForKeys(doc: Document): void {
  doc.addEventListener('keydown', onKeyDown)
  doc.addEventListener('keyup', onKeyUp)
}

function onKeyDown(event: KeyboardEvent): void {
  const doc = event.currentTarget as Document
  // The event that tells of a new selection can come after the next key.
  const hasSelection = getSelectionRange(doc.getSelection()) !== null
  const turn = scrollsNote(doc, event.key) ? undefined : pageTurnOfKey(event)
  const isUnderBar = hasSelection || page.cardVisible
  // Also a note that is still loading.
  if (event.key === 'Escape' && page.note && !isUnderBar) closeFootNote()
  else if (event.key === 'Escape' || (turn && hasSelection)) {
    // The app only hears of a selection that rests, and would leave a newer one.
    if (hasSelection) clearNativeSelection()
    // Reported as a tap beside the text, on which the app closes its bar.
    sendToHost('onClick', { x: 0, y: 0 })
  }
  if (!turn) {
    // Pressed before the focus has passed on: this page itself has neither text nor controls.
    if (doc === document) focusText()
    else onCursorKey(event)
    return
  }
  // The browser would scroll the columns by a few pixels as well.
  event.preventDefault()
  TURNS[turn]()
}

/** Only the arrows turn the page over a note that is too long for its window. */
function scrollsNote(doc: Document, key: string): boolean {
  const isNote = page.note?.renderer.getContents().some((content) => content.doc === doc)
  const container = isNote && getScrollContainer(page.note!)
  return !!container && container.scrollHeight > container.clientHeight && !key.startsWith('Arrow')
}

/** Tab has brought the focus here, which only the text cursor shows. */
function onKeyUp({ key, currentTarget }: KeyboardEvent): void {
  if (key === 'Tab') placeTextCursor(currentTarget as Document)
}
