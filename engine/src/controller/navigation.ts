import { wait } from '../paginator/animation'
import { LatestRequest } from '../shared/latestRequest'
import type { ViewTarget } from '../view'
import { navReveal, setBodyOpacity, waitPositionSettled } from './fades'
import { closeFootNote } from './footnoteDialog'
import { restingOrigin } from './locationReports'
import { page, shownChapters } from './page'
import { finishStyleFade } from './styles/styleFade'

/** The text has nearly faded out by then. */
const JUMP_DELAY_MS = 150

/** Tells slow work that a later jump has made its place obsolete. */
export const jumps = new LatestRequest()

/** The target of a jump that has not arrived yet. */
let destination: ViewTarget | undefined

export function prevPage(): void {
  turn('prev')
}

export function nextPage(): void {
  turn('next')
}

function turn(direction: 'prev' | 'next'): void {
  const { view } = page
  if (!view || page.firstChapter) return
  // Not only when the new page has arrived, and also a note that is still loading.
  if (page.note) closeFootNote()
  page.origin = 'user'
  page.runningTurns += 1
  view[direction]()
    .catch((error) => console.error(error))
    .finally(() => {
      page.runningTurns -= 1
    })
}

export async function prevSection(): Promise<void> {
  if (!page.firstChapter) await page.view?.renderer.prevSection?.()
}

export async function nextSection(): Promise<void> {
  if (!page.firstChapter) await page.view?.renderer.nextSection?.()
}

/** `immediate` is for text that is hidden already. */
export async function goToCfi(cfi: string, { immediate = false } = {}): Promise<void> {
  await jump(cfi, immediate)
}

export async function goToHref(href: string): Promise<void> {
  await jump(href, false)
}

export async function goToPercent(fraction: number): Promise<void> {
  const { view } = page
  if (!view) return
  if (page.firstChapter) await page.firstChapter
  page.origin = 'navigation'
  await view.goToFraction(fraction)
}

/** Returns to where the reader was before the last jump. */
export function back(): void {
  if (!page.view?.history.canGoBack) return
  page.origin = 'navigation'
  page.view.history.back()
}

/** Takes back the last `back`. */
export function forward(): void {
  if (!page.view?.history.canGoForward) return
  page.origin = 'navigation'
  page.view.history.forward()
}

/** Goes back to the place being read after a new layout, or on to the target of a running jump. */
export async function returnToPlace({ isHidden }: { isHidden: boolean }): Promise<void> {
  const place = destination ?? page.view?.lastLocation?.cfi
  if (!place) return
  // The new layout can report the place before the jump does.
  page.origin = 'navigation'
  if (isHidden) {
    const isWanted = jumps.current()
    await waitPositionSettled()
    if (!isWanted()) return
  }
  await jump(place, isHidden)
}

async function jump(target: ViewTarget, immediate: boolean): Promise<void> {
  const { view } = page
  if (!view) return
  const isNewest = jumps.begin()
  destination = target
  let reveal: (() => void) | undefined
  try {
    if (page.firstChapter) await page.firstChapter
    if (shownChapters().length) {
      finishStyleFade()
      setBodyOpacity('0')
      reveal = navReveal()
      if (!immediate) await wait(JUMP_DELAY_MS)
    }
    page.origin = 'navigation'
    await view.goTo(target)
    // When the place has not changed, no report follows, and the user's next move would get this
    // origin.
    if (isNewest()) page.origin = restingOrigin()
  } finally {
    if (isNewest()) destination = undefined
    // Pages of a fixed size do not tell when they are there.
    reveal?.()
  }
}
