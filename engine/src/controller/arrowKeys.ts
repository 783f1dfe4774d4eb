import { pageTurnOfKey } from '../shared/pageTurnKeys'
import { nextPage, prevPage } from './navigation'

const TURNS = { prevPage, nextPage }

/** After a click into the book the keys arrive in its documents and never reach the app. */
export function turnPagesByArrowKeys(doc: Document): void {
  doc.addEventListener('keydown', turnPage)
}

function turnPage(event: KeyboardEvent): void {
  const turn = pageTurnOfKey(event)
  if (!turn) return
  // The browser would scroll the columns by a few pixels as well.
  event.preventDefault()
  TURNS[turn]()
}
