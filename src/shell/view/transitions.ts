import { matchRoute, SCREEN_ROUTES } from '../../platform/navigation/routes'
import { prefersReducedMotion } from '../../utils/mediaPreferences'
import { animate, stopAnimation } from './pageAnimation'

type TransitionKind = 'zoom-in' | 'zoom-out' | 'fade' | 'fade-immersive' | 'none'

const EMPHASIZED = 'cubic-bezier(0.2, 0, 0, 1)'
const EASE_OUT = 'cubic-bezier(0.25, 0.1, 0.25, 1)'

/** How a page comes in; without a fill the content ends in its natural state. */
const TRANSITIONS: Record<
  Exclude<TransitionKind, 'none'>,
  { keyframes: Keyframe[]; duration: number; easing: string }
> = {
  'zoom-in': { keyframes: zoomFrom(0.965), duration: 220, easing: EMPHASIZED },
  'zoom-out': { keyframes: zoomFrom(1.035), duration: 200, easing: EMPHASIZED },
  fade: { keyframes: [{ opacity: 0.85 }, { opacity: 1 }], duration: 160, easing: EASE_OUT },
  'fade-immersive': {
    keyframes: [{ opacity: 0.85 }, { opacity: 1 }],
    duration: 140,
    easing: EASE_OUT,
  },
}

/** Whether a page asks for the user's whole attention, so that nothing may pop up there. */
export function isImmersive(path: string): boolean {
  return matchRoute(path)?.route.immersive === true
}

export function transitionKind(from: string, to: string): TransitionKind {
  const left = matchRoute(from)?.route
  const entered = matchRoute(to)?.route
  if (from === to || (left?.level === 0 && entered?.level === 0)) return 'none'
  // The word-link page moves by itself above the notebook.
  if (left === SCREEN_ROUTES.wordLink || entered === SCREEN_ROUTES.wordLink) return 'none'
  if (entered?.immersive) return 'fade-immersive'
  const deeper = (entered?.level ?? 1) - (left?.level ?? 1)
  if (deeper === 0) return 'fade'
  return deeper > 0 ? 'zoom-in' : 'zoom-out'
}

/** Plays a page's arrival on the content container, in place of whatever runs there. */
export function playTransition(container: HTMLElement, kind: TransitionKind): void {
  stopTransition(container)
  if (kind === 'none' || prefersReducedMotion()) return
  const { keyframes, duration, easing } = TRANSITIONS[kind]
  animate(container, keyframes, { duration, easing })
}

export const READER_EXIT_ARRIVAL = 'readerExitArrival'

/** The page under a closed book grows back into place. */
export function playReaderExit(container: HTMLElement): void {
  stopTransition(container)
  if (!prefersReducedMotion()) {
    container.style.animation = `${READER_EXIT_ARRIVAL} 0.24s var(--ease-out)`
  }
}

export function stopTransition(container: HTMLElement): void {
  stopAnimation(container)
  container.style.animation = ''
}

function zoomFrom(scale: number): Keyframe[] {
  return [
    { transform: `scale(${scale})`, opacity: 0.88 },
    { transform: 'scale(1)', opacity: 1 },
  ]
}
