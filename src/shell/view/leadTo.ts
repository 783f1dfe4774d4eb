/** Puts the focus on a text: a screen reader reads it out, and Tab goes on from there. */
export function leadTo(text: HTMLElement): void {
  text.tabIndex = -1
  text.focus({ preventScroll: true })
}
