import { tierDocReady } from '../chapterDocuments'
import { tierCounts } from '../debugCounts'
import { tiers } from './state'

/** Longest time that a chapter waits for its colours before it is shown. */
const TIER_GATE_TIMEOUT_MS = 600

const waiting = new Map<() => void, Document>()

/** Ends when a chapter has all its colours, or when the reader has waited long enough. */
export function colorsSettled(doc: Document): Promise<void> {
  if (tierDocGateSettled(doc)) return Promise.resolve()
  tierCounts.gateWaits += 1
  return new Promise((resolve) => {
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
  })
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
