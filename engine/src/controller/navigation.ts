import { wait } from '../paginator/animation'
import { LatestRequest } from '../shared/latestRequest'
import type { ViewTarget } from '../view'
import { navReveal, setBodyOpacity } from './fades'
import { page, shownChapters } from './page'
import { finishStyleFade } from './styleFade'

/** The text has nearly faded out by then. */
const JUMP_DELAY_MS = 150

/** A jump begun later than some slow work tells that its place is no longer wanted. */
export const jumps = new LatestRequest()

export function prevPage(): void {
  turn('prev')
}

export function nextPage(): void {
  turn('next')
}

function turn(direction: 'prev' | 'next'): void {
  page.origin = 'user'
  page.view?.[direction]().catch((error) => console.error(error))
}

/** `immediate` is for text that is hidden already. */
export async function goToCfi(cfi: string, { immediate = false } = {}): Promise<void> {
  await jump(cfi, immediate)
}

export async function goToHref(href: string): Promise<void> {
  await jump(href, false)
}

export async function goToPercent(fraction: number): Promise<void> {
  page.origin = 'navigation'
  await page.view?.goToFraction(fraction)
}

async function jump(target: ViewTarget, immediate: boolean): Promise<void> {
  const { view } = page
  if (!view) return
  jumps.begin()
  let reveal: (() => void) | undefined
  if (shownChapters().length) {
    finishStyleFade()
    setBodyOpacity('0')
    reveal = navReveal()
    if (!immediate) await wait(JUMP_DELAY_MS)
  }
  page.origin = 'navigation'
  await view.goTo(target)
  // Pages of a fixed size do not tell when they are there.
  reveal?.()
}
