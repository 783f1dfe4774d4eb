import { focusText } from './focus'
import { sendToHost } from './hostEvents'
import { page } from './page'

/** What the user has followed to the open note. */
let reference: HTMLElement | null

/** The element in which notes open over the page; a view of the note fills its `main`. */
export function footnoteDialog(): HTMLElement | null {
  return document.getElementById('footnote-dialog')
}

export function wireFootnoteDialog(): void {
  const dialog = footnoteDialog()
  if (!dialog) return
  dialog.style.display = 'none'
  // Taps on the note itself stay in its own document.
  dialog.addEventListener('click', closeFootNote)
}

export function isFootNoteOpen(): boolean {
  return footnoteDialog()?.style.display === 'block'
}

/** Shows the dialog, which holds the note by now, and gives it the keys. */
export function openFootNote(dialog: HTMLElement): void {
  if (!isFootNoteOpen()) reference = page.chapter?.doc.activeElement as HTMLElement | null
  dialog.style.display = 'block'
  setTabStop(false)
  focusText()
}

export function closeFootNote(): void {
  const dialog = footnoteDialog()
  const hadFocus = document.hasFocus() && dialog?.contains(document.activeElement)
  if (dialog) dialog.style.display = 'none'
  page.note = undefined
  setTabStop(true)
  if (hadFocus) {
    focusText()
    reference?.focus({ preventScroll: true })
  }
  sendToHost('onFootnoteClose')
}

/** Tab leads from a note to what the app has opened for it, not into the text that lies below. */
function setTabStop(isStop: boolean): void {
  const frame = page.chapter?.doc.defaultView?.frameElement as HTMLElement | null | undefined
  if (frame) frame.tabIndex = isStop ? 0 : -1
}
