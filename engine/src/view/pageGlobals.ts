/** What the reader page offers on its window; a page without it (a test, a debug page) is fine. */
interface PageGlobals {
  /** Set from the reading style before a view is opened. */
  _nuvikCardMode?: boolean
  _nuvikClassicMode?: boolean
  isFootNoteOpen?(): boolean
  closeFootNote?(): void
  hostBridge?: { callHandler(name: string, data?: unknown): unknown }
  reader?: { annotationsByValue?: Map<string, unknown> }
  renderAnnotations?(annotations: unknown[]): unknown
}

export const page = globalThis as typeof globalThis & PageGlobals
