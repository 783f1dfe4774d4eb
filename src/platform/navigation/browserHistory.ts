import type { Location } from 'react-router-dom'
import { closeTopOverlay } from './overlayEvent'
import { barePath, navigateTo, stopAwaiting } from './routeStore'

/** What may keep a page when the browser's own buttons lead away from it. */
export interface LeaveGuard {
  /** True when the page, or something open on it, wants to answer first. */
  isNeeded: (isForward: boolean) => boolean
  /** Resolves to true when it has answered, so that the page stays. */
  answer: (isForward: boolean) => Promise<boolean>
}

interface HistoryEntry {
  /** The router counts the entries of the tab. */
  idx: number
  path: string
  /** The path of the entry before; kept in the entry's state too, where it outlasts a reload. */
  before?: string
}

/** Longer than a step through the history takes; one that never arrives is forgotten. */
const STEP_TIMEOUT_MS = 1000

/** The entry whose page is in view; the browser may already be at another. */
let shown: HistoryEntry = { idx: -1, path: '' }
/** Takes the arrival of a step that the app itself asked for, before the router hears of it. */
let onArrival: ((event: PopStateEvent) => void) | null = null

/** Notes the entry of the page that now comes into view. */
export function noteHistoryEntry({ key, pathname, search }: Location): void {
  const state = history.state
  // By now the browser may be at a later entry, which is noted with its own page.
  if ((state?.key ?? 'default') !== key) return
  // A typed URL makes an entry without a number, after which the router would count from one again.
  const idx: number = state?.idx ?? shown.idx + 1
  let before: string | undefined = state?.before
  if (idx === shown.idx) before = shown.before
  else if (idx === shown.idx + 1) before = shown.path
  shown = { idx, path: pathname + search, before }
  history.replaceState({ ...state, idx, before }, '')
}

/**
 * Leaves a page for the one that its way back leads to. When that is the entry before, this goes
 * back in the history, or the browser's Back would walk through every page that was left.
 */
export function goBackTo(path: string, state?: unknown): void {
  if (isGoingBack()) return
  const { idx, before } = shown
  if (!before || (before !== path && barePath(before) !== path)) {
    navigateTo(path, { replace: true, state })
    return
  }
  goTo(idx - 1, (event) => {
    if (state === undefined) return
    event.stopImmediatePropagation()
    navigateTo(path, { replace: true, state })
  })
}

/** Goes back to whatever page was there before; to `fallback` when the app was opened on this one. */
export function stepBack(fallback: string): void {
  if (isGoingBack()) return
  if (shown.idx > 0) goTo(shown.idx - 1)
  else navigateTo(fallback, { replace: true })
}

/**
 * Lets `guard` answer the browser's Back and Forward before the router follows them, until the
 * returned function is called. A step can't be refused, only taken back.
 */
export function guardBrowserSteps(guard: LeaveGuard): () => void {
  function onPopState(event: PopStateEvent) {
    const arrive = onArrival
    onArrival = null
    if (arrive) return arrive(event)
    const entry: number | undefined = event.state?.idx
    // A typed URL leads away at once. Tab pages live on, and so would a sheet that one has open.
    if (entry === undefined) closeTopOverlay()
    if (entry === undefined || entry === shown.idx) return stopAwaiting()
    const isForward = entry > shown.idx
    if (!guard.isNeeded(isForward)) return
    event.stopImmediatePropagation()
    returnToShown(async () => {
      if (!(await guard.answer(isForward))) goTo(entry)
    })
  }
  window.addEventListener('popstate', onPopState, { capture: true })
  return () => window.removeEventListener('popstate', onPopState, { capture: true })
}

function returnToShown(onReturn: () => void): void {
  goTo(shown.idx, (event) => {
    event.stopImmediatePropagation()
    // A second press can come in between.
    if (event.state?.idx === shown.idx) onReturn()
    else returnToShown(onReturn)
  })
}

function goTo(entry: number, arrive: (event: PopStateEvent) => void = () => {}): void {
  const steps = entry - history.state?.idx
  // Zero steps would load the whole site anew.
  if (!steps) return
  onArrival = arrive
  setTimeout(() => {
    if (onArrival === arrive) onArrival = null
  }, STEP_TIMEOUT_MS)
  history.go(steps)
}

/** True from the tap on an arrow until the page has gone; a second tap must not go further back. */
function isGoingBack(): boolean {
  return onArrival !== null || history.state?.idx < shown.idx
}
