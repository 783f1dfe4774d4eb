import { tierDocReady } from '../chapterDocuments'
import { tierCounts } from '../debugCounts'
import { setPriority } from '../textPasses'
import { isColoring, tiers } from './state'

/** Longest time for which a chapter waits for the app before it is shown. */
const TIER_GATE_TIMEOUT_MS = 600

interface Gate {
  doc: Document
  /**
   * The time-out has passed: the chapter now waits only for the page's own work, which always ends.
   */
  isLate: boolean
  open: () => void
}

const gates = new Set<Gate>()

/** Chapters that are on screen, with their colours or without. */
const shown = new WeakSet<Document>()

/** Resolves when a chapter has all its colours, or when the app has not answered for too long. */
export function colorsSettled(doc: Document): Promise<void> {
  if (isSettled({ doc, isLate: false })) return Promise.resolve()
  tierCounts.gateWaits += 1
  const layOut = pauseLayout(doc)
  setPriority(doc, true)
  return new Promise((resolve) => {
    const open = () => {
      clearTimeout(timer)
      setPriority(doc, false)
      layOut()
      resolve()
    }
    const gate: Gate = { doc, isLate: false, open }
    gates.add(gate)
    const timer = window.setTimeout(() => {
      tierCounts.gateTimeouts += 1
      console.debug(`[TC] gate timeout (${TIER_GATE_TIMEOUT_MS}ms) — release without full settle`)
      gate.isLate = true
      // An answer that got lost must not hold up every later chapter too.
      tiers.openQuestions = 0
      settleTierGates()
    }, TIER_GATE_TIMEOUT_MS)
  })
}

/** On a slow device the renderer does not wait for all colours of a very long chapter. */
export function showWithoutColors(doc: Document): void {
  shown.add(doc)
  settleTierGates()
}

/** Nobody sees the chapter yet, so the browser need not lay it out after each step. */
function pauseLayout(doc: Document): () => void {
  const frame = doc.defaultView?.frameElement as HTMLElement | null | undefined
  frame?.style.setProperty('content-visibility', 'hidden')
  return () => frame?.style.removeProperty('content-visibility')
}

/** Shows every waiting chapter that has nothing left to wait for. */
export function settleTierGates(): void {
  for (const gate of [...gates]) {
    if (!isSettled(gate)) continue
    gates.delete(gate)
    gate.open()
  }
}

function isSettled({ doc, isLate }: Omit<Gate, 'open'>): boolean {
  // The reader may have jumped on before the chapter was ready, and nobody colours it any more.
  if (!doc.defaultView) return true
  if (!tiers.expected || shown.has(doc) || !tierDocReady(doc)) return true
  const { paintedVersion, version, openQuestions, patch } = tiers
  const isPatched = !patch.waiting.has(doc) && !patch.painting.has(doc)
  const isPainted = isPatched && paintedVersion.get(doc) === version
  // A page that is not on screen gets no frames in which to paint.
  if (isLate) return isPainted || !isColoring() || document.hidden
  return isPainted && openQuestions === 0
}
