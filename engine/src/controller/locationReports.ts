import type { NavigationOrigin, ReaderLocation } from '../protocol'
import type { ViewLocation } from '../shared/renderer'
import { withoutSoftHyphens } from '../shared/text/softHyphens'
import { closeFootNote, isFootNoteOpen } from './footnoteDialog'
import { sendToHost } from './hostEvents'
import { page } from './page'

let last: { location: ViewLocation; origin: NavigationOrigin } | undefined
let isRearranging = false

/** Reports the location with its origin; the next report counts as a move of the user again. */
export function onRelocated(location: ViewLocation): void {
  const { tocItem, chapterLocation, cfi } = location
  // The view reports the same place again once it has counted the book's pages.
  const repeated = last && isSamePlace(location, last.location) ? last : undefined
  if (!repeated && isFootNoteOpen()) closeFootNote()
  const origin = repeated?.origin ?? (isRearranging ? 'navigation' : page.origin)
  sendToHost('onRelocated', {
    chapterTitle: withoutSoftHyphens(tocItem?.label ?? ''),
    chapterHref: tocItem?.href ?? undefined,
    sectionIndex: location.section?.current,
    chapterTotalPages: chapterLocation.total,
    chapterCurrentPage: chapterLocation.current,
    bookTotalPages: location.bookTotalPages,
    bookCurrentPage: location.bookCurrentPage,
    cfi,
    ...positionOf(location),
    writingMode: page.view?.renderer.writingMode,
    origin,
  })
  last = { location, origin }
  if (!repeated) page.origin = restingOrigin()
}

function isSamePlace(a: ViewLocation, b: ViewLocation): boolean {
  return (
    a.cfi === b.cfi &&
    a.chapterLocation.current === b.chapterLocation.current &&
    a.scrollTop === b.scrollTop
  )
}

/**
 * Runs a change of the flow, which reports locations at once: none of them is a move of the user.
 */
export function whileRearranging(rearrange: () => void): void {
  isRearranging = !page.restoring
  try {
    rearrange()
  } finally {
    isRearranging = false
  }
}

/** The origin of a location report that no command has caused. */
export function restingOrigin(): 'restore' | 'user' {
  return page.restoring ? 'restore' : 'user'
}

/** Sends the location to an app that shows a kept page again; does nothing before there is one. */
export function sendCurrentLocation(): void {
  const location = page.view?.lastLocation
  if (location?.cfi) sendToHost('onCurrentLocation', currentLocation(location))
}

function currentLocation(location: ViewLocation): ReaderLocation {
  const { cfi, tocItem, chapterLocation } = location
  return {
    cfi,
    ...positionOf(location),
    chapterTitle: withoutSoftHyphens(tocItem?.label ?? ''),
    chapterHref: tocItem?.href ?? '',
    chapterCurrentPage: chapterLocation.current,
    chapterTotalPages: chapterLocation.total,
    bookCurrentPage: location.bookCurrentPage,
    bookTotalPages: location.bookTotalPages,
    origin: page.origin,
  }
}

function positionOf({ returnCfi, fraction, chapterFraction, scrollTop }: ViewLocation) {
  return {
    returnCfi,
    percentage: finite(fraction) ?? 0,
    chapterFraction: finite(chapterFraction),
    scrollTop: finite(scrollTop),
  }
}

function finite(value: number | undefined): number | null {
  return value !== undefined && Number.isFinite(value) ? value : null
}
