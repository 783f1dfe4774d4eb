import { page } from './page'

/** Gives the keys to a chapter or a note, by default to the chapter that is read. */
export function focusText(doc = page.chapter?.doc): void {
  const frame = doc?.defaultView?.frameElement as HTMLElement | null | undefined
  frame?.focus({ preventScroll: true })
}

/** The app can focus only the page, where the browser's own keys would scroll nothing. */
export function passFocusOn(): void {
  if (document.activeElement === document.body) focusText()
}
