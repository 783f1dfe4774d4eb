import type { BookmarkItem } from '../protocol'
import type { DrawOptions } from '../shared/renderer'

/** Sets the key of a bookmark's ribbon apart from a highlight at the same place. */
export const RIBBON_KEY_PREFIX = 'nuvik-ribbon:'

export function loadBookmarks(_items: BookmarkItem[]): void {}

export function addBookmark(_item: BookmarkItem): void {}

export function removeBookmark(_item: BookmarkItem): void {}

/** The column in which a ribbon hangs, measured for the ribbon drawing. */
export function buildRibbonOpts(_doc: Document, _range: Range): DrawOptions {
  return { __ribbon: true }
}
