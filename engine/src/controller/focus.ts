import { openChapters, page, shownChapters } from './page'

/** Gives the keys to the open note, or else to the chapter that is read. */
export function focusText(): void {
  const text = page.note?.renderer.getContents()[0] ?? shownChapters()[0]
  // Its frame can still count as focused in this page, and would then not take the focus again.
  text?.doc.defaultView?.focus()
}

/** The app can focus only this page, where the browser's own keys would do nothing to the text. */
export function passFocusOn(): void {
  // The browser is still busy with the page's own focus, and would come back to it.
  setTimeout(() => {
    const hasPage = document.hasFocus() && !openChapters().some(({ doc }) => doc.hasFocus())
    if (hasPage) focusText()
  })
}
