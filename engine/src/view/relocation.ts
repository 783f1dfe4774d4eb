import type { RendererLocation, ViewLocation } from '../shared/renderer'
import { emit } from './events'
import { getCFI } from './navigation'
import { numberPages } from './pageCounts'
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
    scrollTop: finite(scrollTop),
    bookTotal: location.bookTotalPages,
  }
  emit(reading.view, 'relocate', location)
}

/** Jumps have entries of their own. Only screens turned in scrolled flow are told without a reason. */
function isReadersMove({ renderer }: Reading, { reason }: RendererLocation): boolean {
  return reason ? reason !== 'anchor' : Boolean(renderer.scrolled)
}

function locate(reading: Reading, report: RendererLocation): ViewLocation {
  const { progress, renderer } = reading
  const { index, range, place = range, chapterFraction, scrollTop, end } = report
  const { fraction = Number.NaN, size } = report
  const position = progress?.sections.getProgress(index, fraction, size)
  const read = end ? progress?.sections.getProgress(end.index, end.fraction) : position
  const cfi = cfiOf(reading, index, range)
  return {
    ...position,
    fraction: renderer.atEnd ? 1 : (finite(read?.fraction) ?? 0),
    tocItem: progress?.toc.getProgress(index, range),
    pageItem: progress?.pageList.getProgress(index, range),
    cfi,
    returnCfi: place === range ? cfi : cfiOf(reading, index, place),
    range,
    ...numberPages(reading),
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

function hasMoved({ lastReport }: Reading, location: ViewLocation): boolean {
  const { cfi, chapterLocation, scrollTop, bookTotalPages } = location
  if (!cfi) return false
  if (!lastReport || cfi !== lastReport.cfi || chapterLocation.current !== lastReport.page) {
    return true
  }
  // Larger type can leave the place where it is and only add pages.
  if (bookTotalPages !== lastReport.bookTotal) return true
  if (scrollTop === undefined || !Number.isFinite(scrollTop)) return false
  const { scrollTop: lastTop } = lastReport
  return lastTop === undefined || Math.abs(scrollTop - lastTop) > SCROLL_TOLERANCE
}

function finite(value: number | undefined): number | undefined {
  return Number.isFinite(value) ? value : undefined
}
