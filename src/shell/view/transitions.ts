import { ROUTES } from '../../platform/navigation/routes'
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

const TAB_ROOTS = patterns('/', ROUTES.bookshelf, ROUTES.bookstore, ROUTES.settings)

const LISTS_AND_HUBS = patterns(
  ROUTES.bookstoreList,
  ROUTES.bookstoreShared,
  ROUTES.staging,
  ROUTES.decks,
  ROUTES.deck(':deckId'),
  ROUTES.studyAll,
  ROUTES.stats,
  ROUTES.reviewStats,
  ROUTES.customReview,
  ROUTES.dictionary,
  ROUTES.vocabularyProfile,
  ROUTES.vocabTest,
  ROUTES.cardify,
  ROUTES.vocabSpotCheck,
  ROUTES.vocabChangeLog,
  ROUTES.readingStats,
  ROUTES.bookDetail(':bookId'),
  ROUTES.shorts,
  ROUTES.shortsArchive,
  ROUTES.settingsStudy,
  ROUTES.settingsReading,
  ROUTES.settingsData,
  ROUTES.settingsAbout,
  ROUTES.settingsAccount,
  ROUTES.bookScan,
)

const DETAILS = patterns(
  ROUTES.bookstoreDetail(':bookId'),
  ROUTES.addWords(':deckId'),
  ROUTES.shortsJudge,
  ROUTES.vocabChangeLogDetail(':batchId'),
  ROUTES.epubReader(':bookId'),
  ROUTES.wordLink(':wordId'),
  ROUTES.backupList,
  ROUTES.bookTrash,
  ROUTES.changelog,
  ROUTES.newCardOrder,
  ROUTES.cardBackSections,
  ROUTES.settingsLookupPanel,
  ROUTES.settingsTtsModels,
  ROUTES.settingsAccountReset,
  ROUTES.settingsAccountSecurity,
)

const LEVELS = [TAB_ROOTS, LISTS_AND_HUBS, DETAILS]

/** Pages that fill the mind: they fade in faster and never zoom. */
const IMMERSIVE = patterns(
  ROUTES.studyAll,
  ROUTES.customReview,
  ROUTES.cardify,
  ROUTES.vocabTest,
  ROUTES.vocabSpotCheck,
  ROUTES.bookScan,
  ROUTES.epubReader(':bookId'),
)

/** The word-link page moves by itself above the notebook. */
const STILL = patterns(ROUTES.wordLink(':wordId'))

/** "/deck/:id" as an expression for the whole path; a parameter is one non-empty segment. */
export function routePattern(pattern: string): RegExp {
  const parts = pattern.split(/:\w+/).map((part) => part.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'))
  return new RegExp(`^${parts.join('[^/]+')}$`)
}

/** How deep a page lies: 0 for the tab roots, 1 for lists and hubs, 2 for details. */
export function routeLevel(path: string): number {
  const level = LEVELS.findIndex((list) => matches(list, path))
  return level < 0 ? 1 : level
}

/** Whether a page asks for the user's whole attention, so that nothing may pop up there. */
export function isImmersive(path: string): boolean {
  return matches(IMMERSIVE, path)
}

export function transitionKind(from: string, to: string): TransitionKind {
  if (from === to || (matches(TAB_ROOTS, from) && matches(TAB_ROOTS, to))) return 'none'
  if (matches(STILL, from) || matches(STILL, to)) return 'none'
  if (isImmersive(to)) return 'fade-immersive'
  const deeper = routeLevel(to) - routeLevel(from)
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

function patterns(...paths: string[]): RegExp[] {
  return paths.map(routePattern)
}

function matches(list: readonly RegExp[], path: string): boolean {
  return list.some((pattern) => pattern.test(path))
}
