import { sendToHost } from './hostEvents'
import { page } from './page'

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

export function closeFootNote(): void {
  const dialog = footnoteDialog()
  if (dialog) dialog.style.display = 'none'
  page.note = undefined
  sendToHost('onFootnoteClose')
}
