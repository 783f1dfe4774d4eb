import type { SelectionPosition } from '../../protocol'
import type { View } from '../../view'
import { sendToHost } from '../hostEvents'
import { page } from '../page'
import { findOnPage, getPosition, placeOf } from './placeOnPage'

/** The words beside which the app has opened its card or its bar. */
interface OpenWords {
  /** That of the book or of a note. */
  view: View
  cfi: string
  /** Where the app believes them to be, in a window of this size; null when out of sight. */
  pos: SelectionPosition | null
  windowSize: string
}

let open: OpenWords | undefined

const windowSize = () => `${innerWidth} ${innerHeight}`

export function followWords(
  view: View,
  { cfi, pos }: { cfi: string; pos: SelectionPosition },
): void {
  open = { view, cfi, pos, windowSize: windowSize() }
}

export function forgetWords(): void {
  open = undefined
}

/**
 * Call it whenever the text may have moved. On a page of another shape the words can lie beyond its end,
 * and it then turns to them; a user who turns the page leaves them.
 */
export function updateOpenWords(): void {
  if (!open || !page.view || !innerWidth) return
  const { view, cfi, pos: last } = open
  const isResized = open.windowSize !== windowSize()
  open.windowSize = windowSize()
  const words = findOnPage(page.view, cfi)?.range
  const box = words && getPosition(words)
  const pos = box && box.left < box.right && box.top < box.bottom ? box : null
  if (isResized && last && !pos && view === page.view) {
    open.pos = null
    void view.renderer.goTo(view.resolveCFI(cfi))
    return
  }
  if (!isResized && SIDES.every((side) => pos?.[side] === last?.[side])) return
  open.pos = pos
  sendToHost('onSelectionMoved', words && pos ? placeOf(words, view) : null)
}

const SIDES = ['left', 'top', 'right', 'bottom'] as const
