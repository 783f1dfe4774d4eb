import { type RefObject, useEffect, useEffectEvent } from 'react'
import { nativeBridge } from '../../platform/nativeBridge'
import { ROUTES } from '../../platform/navigation/routes'
import { animate } from './pageAnimation'

/** Pages that a phone's web view paints too slowly when they are first shown. */
const WARMUP_TAB_PATHS = [ROUTES.bookshelf]
const WARMUP_DELAYS_MS = [900, 1600, 4000, 9000]
const WARMUP_SKELETON_WAIT_MS = 5000
const SKELETON_POLL_MS = 200
/** Invisible, yet enough for the page to be painted. */
const WARMUP_OPACITY = 0.0015
const REPAINT_MS = 33
const WARMUP_INPUT_QUIET_MS = 400
const REWARM_QUIET_MS = 150
const REWARM_LIMIT = 6
const WARMUP_HINT_CLEAR_MS = 2000
const HINT_CHECK_MS = 400
const WARMUP_HINT_WATCH_MS = 90_000

interface TabPages {
  /** The layer of a tab page, once it is mounted. */
  layer: (path: string) => HTMLElement | undefined
  currentPath: () => string
}

/**
 * Repaints the phone app's hidden bookshelf at quiet moments, so that the first switch to it does not
 * stutter. A browser would take what it paints there for a part of the page in view.
 */
export function useTabWarmUp(
  layers: RefObject<ReadonlyMap<string, HTMLElement>>,
  currentPath: string,
): void {
  const latestPath = useEffectEvent(() => currentPath)
  useEffect(() => {
    if (!nativeBridge.isNative()) return
    return startTabWarmUp({
      layer: (path) => layers.current.get(path),
      currentPath: () => latestPath(),
    })
  }, [layers])
}

/** Runs the warm-up until the returned function is called. */
export function startTabWarmUp(pages: TabPages): () => void {
  const stopped = new AbortController()
  const { signal } = stopped
  const repaint = createRepainter(pages, signal)
  const inputQuiet = watchInput(signal)

  let roundRuns = false
  async function warmRound() {
    if (roundRuns || signal.aborted) return
    roundRuns = true
    for (const path of WARMUP_TAB_PATHS) {
      const layer = pages.layer(path)
      if (path === pages.currentPath() || !layer) continue
      if (!inputQuiet()) break
      await repaint(layer)
    }
    roundRuns = false
  }

  function armRounds() {
    for (const delay of WARMUP_DELAYS_MS) later(warmRound, delay, signal)
  }

  const startedAt = performance.now()
  function armWhenLoaded() {
    const waited = performance.now() - startedAt
    if (!isLoading(pages) || waited >= WARMUP_SKELETON_WAIT_MS) armRounds()
    else later(armWhenLoaded, SKELETON_POLL_MS, signal)
  }
  armWhenLoaded()

  for (const path of WARMUP_TAB_PATHS) {
    const layer = pages.layer(path)
    if (!layer) continue
    rewarmOnChange(layer, signal, () => {
      if (path === pages.currentPath() || !inputQuiet()) return false
      repaint(layer)
      return true
    })
    dropStaleHints(layer, signal)
  }
  return () => stopped.abort()
}

function createRepainter(pages: TabPages, signal: AbortSignal) {
  const running = new Set<HTMLElement>()
  return async (layer: HTMLElement) => {
    const hidden = getComputedStyle(layer).opacity === '0'
    if (signal.aborted || running.has(layer) || !hidden) return
    if (isLoading(pages) || document.visibilityState !== 'visible') return
    running.add(layer)
    layer.style.willChange = 'opacity'
    const animation = animate(layer, [{ opacity: WARMUP_OPACITY }, { opacity: WARMUP_OPACITY }], {
      duration: REPAINT_MS,
      fill: 'both',
    })
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
    animation.cancel()
    running.delete(layer)
  }
}

/** Tells whether the user has left the page alone for a moment. */
function watchInput(signal: AbortSignal): () => boolean {
  let lastInputAt = Number.NEGATIVE_INFINITY
  const note = () => {
    lastInputAt = performance.now()
  }
  const options = { capture: true, passive: true, signal }
  window.addEventListener('pointerdown', note, options)
  window.addEventListener('keydown', note, options)
  return () => performance.now() - lastInputAt >= WARMUP_INPUT_QUIET_MS
}

/** The current tab page marks itself while its skeleton shows. */
function isLoading({ layer, currentPath }: TabPages): boolean {
  return layer(currentPath())?.querySelector('[data-page-skeleton]') != null
}

function rewarmOnChange(layer: HTMLElement, signal: AbortSignal, rewarm: () => boolean): void {
  let left = REWARM_LIMIT
  let pending: ReturnType<typeof setTimeout> | undefined
  const observer = new MutationObserver(() => {
    clearTimeout(pending)
    if (left === 0) return observer.disconnect()
    pending = setTimeout(() => {
      if (rewarm()) left--
    }, REWARM_QUIET_MS)
  })
  observer.observe(layer, {
    childList: true,
    subtree: true,
    attributeFilter: ['data-page-skeleton'],
  })
  signal.addEventListener('abort', () => {
    clearTimeout(pending)
    observer.disconnect()
  })
}

/** The hint keeps a hidden layer ready; once the layer is shown it would only hold memory. */
function dropStaleHints(layer: HTMLElement, signal: AbortSignal): void {
  let clearing = false
  const check = setInterval(() => {
    const { willChange, opacity } = layer.style
    if (clearing || willChange !== 'opacity' || opacity === '0' || opacity === '') return
    clearing = true
    later(
      () => {
        clearing = false
        layer.style.willChange = ''
      },
      WARMUP_HINT_CLEAR_MS,
      signal,
    )
  }, HINT_CHECK_MS)
  later(() => clearInterval(check), WARMUP_HINT_WATCH_MS, signal)
  signal.addEventListener('abort', () => clearInterval(check))
}

function later(action: () => void, delayMs: number, signal: AbortSignal): void {
  const timer = setTimeout(action, delayMs)
  signal.addEventListener('abort', () => clearTimeout(timer))
}
