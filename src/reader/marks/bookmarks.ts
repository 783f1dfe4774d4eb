/*
 * Works out which bookmarks belong to the visible part of a chapter, and orders and groups them
 * for listing. A location is first split into its two ends, and bookmarks of the same chapter are
 * then compared with both. Places that cannot be compared yield null, which counts as damaged in
 * the view check but as a tie in sorting. The arrays passed in are left unchanged.
 */
import type { EpubBookmark } from '../../db/database'
import { hasCfiIndirection, safeCollapseCfi, safeCompareCfi } from '../cfi'

interface CfiRange {
  start: string
  end: string
}

interface BookmarkGroup {
  href: string
  title: string
  items: EpubBookmark[]
}

/** The two ends of what a location shows; null when it names no place within a chapter. */
export function visibleCfiRange(cfi: string): CfiRange | null {
  if (!hasCfiIndirection(cfi)) return null
  // For epubcfi(/6/4!/4,/2/1:5,/6/1:9) the ends are /6/4!/4/2/1:5 and /6/4!/4/6/1:9.
  const start = safeCollapseCfi(cfi)
  const end = safeCollapseCfi(cfi, true)
  return start && end ? { start, end } : null
}

/** The range includes its start, not its end. A damaged bookmark is one that cannot be compared. */
export function bookmarksInView(
  bookmarks: readonly EpubBookmark[],
  range: CfiRange | null,
  chapterHref: string,
): { inView: EpubBookmark[]; damaged: EpubBookmark[] } {
  const inView: EpubBookmark[] = []
  const damaged: EpubBookmark[] = []
  for (const bookmark of bookmarks) {
    // Without a range nothing can be judged, so both lists stay empty and no bookmark is called
    // damaged.
    if (!range || bookmark.chapterHref !== chapterHref) continue
    const toStart = comparePlaces(bookmark.cfi, range.start)
    const toEnd = comparePlaces(bookmark.cfi, range.end)
    if (toStart === null || toEnd === null) damaged.push(bookmark)
    else if (toStart >= 0 && toEnd < 0) inView.push(bookmark)
  }
  return { inView, damaged }
}

/**
 * Matches one exact place, not a range; a comparison that yields null is no match.
 */
export function hasBookmarkAt(
  bookmarks: readonly EpubBookmark[],
  chapterHref: string,
  cfi: string,
): boolean {
  return bookmarks.some(
    (bookmark) => bookmark.chapterHref === chapterHref && safeCompareCfi(bookmark.cfi, cfi) === 0,
  )
}

export function sortBookmarksByCfi(bookmarks: readonly EpubBookmark[]): EpubBookmark[] {
  // Copied first, because sort works in place.
  return [...bookmarks].sort((a, b) => comparePlaces(a.cfi, b.cfi) ?? 0)
}

/** Consecutive bookmarks of one chapter form a group. */
export function groupBookmarksByChapter(bookmarks: readonly EpubBookmark[]): BookmarkGroup[] {
  const groups: BookmarkGroup[] = []
  for (const bookmark of bookmarks) {
    // Only the last group is looked at, so chapters in the order a, b, a give three groups; sort
    // beforehand to keep a chapter together.
    const last = groups.at(-1)
    if (last?.href === bookmark.chapterHref) last.items.push(bookmark)
    else
      groups.push({ href: bookmark.chapterHref, title: bookmark.chapterTitle, items: [bookmark] })
  }
  return groups
}

function comparePlaces(a: string, b: string): number | null {
  return hasCfiIndirection(a) && hasCfiIndirection(b) ? safeCompareCfi(a, b) : null
}
