import { page } from '../../controller/page'
import { collectTierTargets, tierDocReady } from '../chapterDocuments'
import { tierCounts } from '../debugCounts'
import { scheduleGlossPaint } from '../glosses'
import { NEXT_FRAME, runInSlices } from '../textPasses'
import { stampDocument } from './gate'
import { isColoring, tiers } from './state'
import { requestTierVariants } from './variants'
import { settleTierGates } from './waiting'
import { collectUnknownWords, colorWords } from './words'

/** Chapters that load one after another while the user scrolls are scanned together. */
const RESCAN_DELAY_MS = 300
/**
 * The app mostly answers within one frame; each chapter that it is late for is gone through twice.
 */
const FRAMES_FOR_ANSWER = 3

const hookedFrames = new WeakSet<HTMLIFrameElement>()
let rescanTimer = 0

/** Colours one chapter, as a rule before anybody sees it. */
export function firstPaintTierDoc(doc: Document): void {
  if (!isStale(doc)) return
  tierCounts.docReadyHits += 1
  runInSlices(doc, paint(doc))
}

/** Brings every chapter up to date: what shows of its colours and, unless `gateOnly`, the colours. */
export function ensureTierMarks({ gateOnly = false } = {}): void {
  if (!gateOnly && !isColoring()) return
  const { documents, loadingFrames } = collectTierTargets()
  for (const doc of documents) stampDocument(doc)
  tierCounts[gateOnly ? 'gateOff' : 'ensureCalls'] += 1
  if (gateOnly) return
  const stale = documents.filter(isStale)
  for (const doc of currentFirst(stale)) runInSlices(doc, paint(doc))
  if (!stale.length) {
    tierCounts.skippedDocs += documents.length
    // Words can be left over from a question that was full.
    requestTierVariants(documents)
  }
  settleTierGates()
  scheduleGlossPaint()
  for (const frame of loadingFrames) {
    if (hookedFrames.has(frame)) continue
    hookedFrames.add(frame)
    tierCounts.loadHooks += 1
    frame.addEventListener('load', scheduleTierEnsure, { once: true })
    // It may have loaded since the scan.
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

function currentFirst(documents: Document[]): Document[] {
  const isOther = (doc: Document) => Number(doc !== page.chapter?.doc)
  return documents.toSorted((a, b) => isOther(a) - isOther(b))
}

function* paint(doc: Document): Generator<unknown, void> {
  if (!isStale(doc)) return
  const { version } = tiers
  stampDocument(doc)
  yield* collectUnknownWords(doc)
  requestTierVariants([doc])
  for (let i = 0; i < FRAMES_FOR_ANSWER && tiers.openQuestions; i++) yield NEXT_FRAME
  try {
    tierCounts.docReadyMarks += yield* colorWords(doc)
    tierCounts.coloredDocs += 1
  } finally {
    if (isColoring()) tiers.paintedVersion.set(doc, version)
    settleTierGates()
  }
  scheduleGlossPaint()
}

Object.assign(globalThis, { __ensureTierMarks: ensureTierMarks })
