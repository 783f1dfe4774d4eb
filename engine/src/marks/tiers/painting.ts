import { collectTierTargets, tierDocReady } from '../chapterDocuments'
import { tierCounts } from '../debugCounts'
import { scheduleGlossPaint } from '../glosses'
import { rewriteGradually, runInSlices } from '../textPasses'
import { stampDocument } from './gate'
import { isColoring, tiers } from './state'
import { requestTierVariants } from './variants'
import { settleTierGates } from './waiting'
import { collectUnknownWords, colorWords } from './words'

/** Chapters that follow one another while the reader scrolls are looked at together. */
const RESCAN_DELAY_MS = 300

const hookedFrames = new WeakSet<HTMLIFrameElement>()
let rescanTimer = 0

/** Colours one chapter, as a rule before anybody sees it. */
export function firstPaintTierDoc(doc: Document): void {
  if (!isStale(doc)) return
  tierCounts.docReadyHits += 1
  runInSlices(paint([doc]))
}

/** Brings every chapter up to date: what shows of its colours and, unless `gateOnly`, the colours. */
export function ensureTierMarks({ gateOnly = false } = {}): void {
  if (!gateOnly && !isColoring()) return
  const { documents, loadingFrames } = collectTierTargets()
  for (const doc of documents) stampDocument(doc)
  tierCounts[gateOnly ? 'gateOff' : 'ensureCalls'] += 1
  if (gateOnly) return
  runInSlices(paint(documents))
  for (const frame of loadingFrames) {
    if (hookedFrames.has(frame)) continue
    hookedFrames.add(frame)
    tierCounts.loadHooks += 1
    frame.addEventListener('load', scheduleTierEnsure, { once: true })
    // It may have loaded since it was looked at.
    if (frame.contentDocument) scheduleTierEnsure()
  }
}

export function scheduleTierEnsure(): void {
  if (!isColoring()) return
  clearTimeout(rescanTimer)
  rescanTimer = window.setTimeout(ensureTierMarks, RESCAN_DELAY_MS)
}

function isStale(doc: Document): boolean {
  const isCurrent = tiers.paintedVersion.get(doc) === tiers.version
  return isColoring() && !isCurrent && doc.defaultView !== null && tierDocReady(doc)
}

function* paint(documents: Document[]): Generator<unknown, void> {
  const stale = documents.filter(isStale)
  for (const doc of stale) {
    stampDocument(doc)
    yield* collectUnknownWords(doc)
  }
  // Asked before the slow part, the app has often answered in time for it.
  requestTierVariants(documents)
  for (const doc of stale) {
    const { version } = tiers
    const replaced = yield* rewriteGradually(doc, colorWords(doc))
    if (isColoring()) tiers.paintedVersion.set(doc, version)
    tierCounts.docReadyMarks += replaced
    tierCounts.coloredDocs += 1
    settleTierGates()
  }
  if (!stale.length) tierCounts.skippedDocs += documents.length
  settleTierGates()
  scheduleGlossPaint()
}

Object.assign(globalThis, { __ensureTierMarks: ensureTierMarks })
