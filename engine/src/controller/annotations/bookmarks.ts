import { collapse, compare } from '../../epubcfi'
import type { BookmarkItem } from '../../protocol'
import type { DrawOptions, ExportedAnnotation } from '../../shared/renderer'
import { RIBBON_KEY_PREFIX } from '../../view/annotations'
import { shownChapters } from '../page'
import { AnnotationRegistry } from './annotationRegistry'

const bookmarks = new AnnotationRegistry('[Bookmark] register failed:')

/** Replaces all ribbons. In the order of the text, since those of one page hang side by side. */
export function loadBookmarks(items: BookmarkItem[]): void {
  if (!Array.isArray(items)) return
  bookmarks.clear()
  for (const item of items.toSorted(byPlace)) addBookmark(item)
}

export function addBookmark({ cfi }: BookmarkItem): void {
  bookmarks.register(cfi, { value: RIBBON_KEY_PREFIX + cfi, type: 'ribbon' })
}

export function removeBookmark({ cfi }: BookmarkItem): void {
  bookmarks.unregister(cfi)
}

/**
 * The column in which a ribbon hangs, for the ribbon drawing. It is measured at each drawing, because
 * the marks of a chapter are drawn again whenever its columns change.
 */
export function buildRibbonOpts(doc: Document, range: Range): DrawOptions {
  const options = {
    __ribbon: true,
    get columnWidth() {
      return columnsOf(doc).width
    },
    get gap() {
      return columnsOf(doc).gap
    },
    get contentLeft() {
      return columnsOf(doc).left
    },
    get contentTop() {
      return columnsOf(doc).top
    },
    /** Up to the edge of the screen. */
    get topExtent() {
      return columnsOf(doc).top
    },
    /** How many ribbons hang in the same column before this one. */
    get stack() {
      const ribbons = ribbonsBeside(doc, range)
      const own = ribbons.findIndex((ribbon) => ribbon.options === options)
      return own < 0 ? ribbons.length : own
    },
  }
  return options
}

interface Columns {
  left: number
  top: number
  width: number
  gap: number
}

function columnsOf(doc: Document): Columns {
  const root = doc.documentElement
  const style = doc.defaultView!.getComputedStyle(root)
  const { left, top } = doc.body.getBoundingClientRect()
  const width = root.getBoundingClientRect().width - 2 * left
  return {
    left,
    top,
    width: width > 50 ? width : root.clientWidth - 2 * Number.parseFloat(style.paddingLeft),
    gap: Number.parseFloat(style.columnGap) || 0,
  }
}

function ribbonsBeside(doc: Document, range: Range): ExportedAnnotation[] {
  const place = range.getClientRects()[0]
  const layer = shownChapters().find((chapter) => chapter.doc === doc)?.overlayer
  if (!place || !layer) return []
  const { left, width, gap } = columnsOf(doc)
  const column = Math.floor((place.left - left + 1) / (width + gap))
  const start = left + column * (width + gap)
  return layer.exportWindow(start - 2, start + width + 2).filter(({ options }) => options?.__ribbon)
}

function byPlace(a: BookmarkItem, b: BookmarkItem): number {
  try {
    return compare(collapse(a.cfi), collapse(b.cfi))
  } catch {
    return 0
  }
}
