declare global {
  interface Window {
    /** The selection that the page controller keeps while its handles are shown. */
    __nuvikCustomSel?: { active?: boolean }
  }
}

/** Selecting text, with the system's handles or the reader's own, never moves the page. */
export function hasSelection(): boolean {
  return !!window.getSelection()?.toString() || !!window.__nuvikCustomSel?.active
}
