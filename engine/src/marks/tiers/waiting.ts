import { tierDocReady } from '../chapterDocuments'
import { tierCounts } from '../debugCounts'
import { hurry } from '../textPasses'
import { tiers } from './state'

/** Longest time that a chapter waits for its colours before it is shown. */
const TIER_GATE_TIMEOUT_MS = 600

const waiting = new Map<() => void, Document>()

/** Ends when a chapter has all its colours, or when the reader has waited long enough. */
export async function colorsSettled(doc: Document): Promise<void> {
  if (tierDocGateSettled(doc)) return
  tierCounts.gateWaits += 1
  const rest = pauseLayout(doc)
  await new Promise<void>((resolve) => {
    const timer = setTimeout(() => {
      tierCounts.gateTimeouts += 1
      console.debug(`[TC] gate timeout (${TIER_GATE_TIMEOUT_MS}ms) — release without full settle`)
      // An answer that got lost must not hold up every later chapter too.
      tiers.openQuestions = 0
      open()
    }, TIER_GATE_TIMEOUT_MS)
    const open = () => {
      clearTimeout(timer)
      waiting.delete(open)
      resolve()
    }
    waiting.set(open, doc)
    hurry(true)
  })
  hurry(waiting.size > 0)
  rest()
}

/** Nobody sees the chapter yet, so the browser need not lay it out after each step. */
function pauseLayout(doc: Document): () => void {
  const frame = doc.defaultView?.frameElement as HTMLElement | null | undefined
  frame?.style.setProperty('content-visibility', 'hidden')
  return () => frame?.style.removeProperty('content-visibility')
}

/** Shows the chapters that have waited for nothing but what has just happened. */
export function settleTierGates(): void {
  for (const [open, doc] of [...waiting]) if (tierDocGateSettled(doc)) open()
}

function tierDocGateSettled(doc: Document): boolean {
  if (!tiers.expected || !tierDocReady(doc)) return true
  const { paintedVersion, version, openQuestions, patch } = tiers
  const isPatched = !patch.documents.size && !patch.isPainting
  return paintedVersion.get(doc) === version && openQuestions === 0 && isPatched
}
