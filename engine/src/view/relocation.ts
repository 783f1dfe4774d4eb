import type { RendererLocation, ViewLocation } from '../shared/renderer'
import { emit } from './events'
import { getCFI } from './navigation'
import { bookPages, type ChapterPages } from './pageNumbers'
import type { Reading } from './reading'

const SCROLL_TOLERANCE = 0.5

/** Turns the renderer's report into a place in the book, and tells the page when it has changed. */
export function onRelocate(reading: Reading, report: RendererLocation): void {
  reading.index = report.index
  const location = locate(reading, report)
  reading.lastLocation = location
  if (isReadersMove(reading, report)) reading.history.replaceState(location.cfi)
  if (!hasMoved(reading, location)) return
  const { cfi, chapterLocation, scrollTop } = location
  reading.lastReport = {
    cfi,
    page: chapterLocation.current,
    scrollTop: Number.isFinite(scrollTop) ? scrollTop : undefined,
  }
  emit(reading.view, 'relocate', location)
}

/** Jumps have entries of their own. Only screens turned in scrolled flow are told without a reason. */
function isReadersMove({ renderer }: Reading, { reason }: RendererLocation): boolean {
  return reason ? reason !== 'anchor' : Boolean(renderer.scrolled)
}

function locate(reading: Reading, report: RendererLocation): ViewLocation {
  const { book, progress, pageNumbers, renderer } = reading
  const { index, range, fraction = Number.NaN, size, chapterFraction, scrollTop } = report
  const position = progress?.sections.getProgress(index, fraction, size)
  const chapter = chapterPages(reading)
  const pages = bookPages(pageNumbers, progress?.sections.sectionFractions ?? [], {
    index,
    sectionCount: book.sections.length,
    chapter,
    measured: Boolean(renderer.pages),
  })
  return {
    ...position,
    fraction: position && Number.isFinite(position.fraction) ? position.fraction : 0,
    tocItem: progress?.toc.getProgress(index, range),
    pageItem: progress?.pageList.getProgress(index, range),
    cfi: cfiOf(reading, index, range),
    range,
    chapterLocation: chapter,
    bookCurrentPage: pages.current,
    bookTotalPages: pages.total,
    chapterFraction,
    scrollTop,
  }
}

/** A page without text, such as a drawing, has no place to name but its section. */
function cfiOf(reading: Reading, index: number, range: Range | null): string {
  try {
    return getCFI(reading, index, range)
  } catch (error) {
    console.warn(error)
    return getCFI(reading, index)
  }
}

/** Paginated chapters have a blank page at each end; scrolled ones have none and count from 0. */
function chapterPages({ renderer }: Reading): ChapterPages {
  const { scrolled, page = 1, pages = 0 } = renderer
  if (scrolled) {
    const total = Math.max(1, pages)
    return { current: Math.min(page + 1, total), total }
  }
  return { current: Math.max(1, page), total: pages > 2 ? pages - 2 : 1 }
}

function hasMoved({ lastReport }: Reading, location: ViewLocation): boolean {
  const { cfi, chapterLocation, scrollTop } = location
  if (!cfi) return false
  if (!lastReport || cfi !== lastReport.cfi || chapterLocation.current !== lastReport.page) {
    return true
  }
  if (scrollTop === undefined || !Number.isFinite(scrollTop)) return false
  const { scrollTop: lastTop } = lastReport
  return lastTop === undefined || Math.abs(scrollTop - lastTop) > SCROLL_TOLERANCE
}
