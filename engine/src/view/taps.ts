import type { FixedLayoutDocument } from '../shared/renderer'
import { emit } from './events'
import { page } from './pageGlobals'
import type { Reading } from './reading'

/** Reports taps on a section document in coordinates of the page. */
export function wireTaps(reading: Reading, doc: FixedLayoutDocument, index: number): void {
  const { renderer, view } = reading
  doc.addEventListener('click', ({ clientX, clientY }) => {
    if (isBesideNote(doc)) {
      page.closeFootNote?.()
      return
    }
    if (renderer.cardGestureBusy) return
    if (doc.getSelection()?.type === 'Range') return
    // Fixed-layout pages are scaled as a whole.
    const { scale = 1 } = doc
    const frame = doc.defaultView?.frameElement?.getBoundingClientRect()
    const x = clientX * scale + (frame?.left ?? 0)
    const y = clientY * scale + (frame?.top ?? 0)
    emit(view, 'click-view', { x, y, index })
  })
}

/** Catches the taps beside the text: on the margins, or below a short page. */
export function wireMargins({ renderer, view }: Reading): void {
  renderer.addEventListener('click', (event) => {
    if (page.isFootNoteOpen?.()) {
      page.closeFootNote?.()
      // Without this the dialog would close the note a second time.
      event.stopPropagation()
      return
    }
    const { clientX, clientY } = event
    const width = window.innerWidth
    const screens = width > 0 ? Math.max(0, Math.ceil(clientX / width) - 1) : 0
    emit(view, 'click-view', { x: clientX - screens * width, y: clientY, index: null })
  })
}

/** Whether a note is open over this document. A tap beside a note only closes it. */
export function isBesideNote(doc: Document & { __isFootNote?: boolean }): boolean {
  return page.isFootNoteOpen?.() === true && !doc.__isFootNote
}
