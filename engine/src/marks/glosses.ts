import { sendToHost } from '../controller/hostEvents'
import type { Commands } from '../protocol'
import { setRootAttribute } from '../shared/chapterRoot'
import {
  applyWordwiseGate,
  chunkGlossRequests,
  collectGlossCandidates,
  collectUnknownWords,
  ensureWordwiseCss,
  type GlossCandidate,
  type GlossScanContext,
  mergeGlossPatches,
  suppressGlosses,
  writeGlossAttrs,
} from '../wordwise'
import { collectTierTargets } from './chapterDocuments'
import { glossCounts } from './debugCounts'
import { glossing, isGlossing } from './glossState'
import { runInSlices } from './textPasses'
import { tiers } from './tiers/state'

/** No gloss is written before the reader has rested for so long. */
const GLOSS_CALM_MS = 60
/** Glosses written in one step. */
const STEP = 20

const waitingForFonts = new WeakSet<Document>()
let paintTimer = 0

export function setWordwise({ on, densityMask, theme }: Commands['setWordwise']): void {
  const wanted = Boolean(on)
  const mask = typeof densityMask === 'number' ? densityMask : 0
  const isChange = wanted !== glossing.wanted || mask !== glossing.densityMask
  glossing.wanted = wanted
  glossing.densityMask = mask
  if (theme) setRootAttribute(document, 'data-theme', theme)
  if (isChange) {
    glossing.requested.clear()
    glossing.revision += 1
  }
  cancelGlossPaint()
  if (isGlossing()) {
    paintWordwiseGlosses()
    return
  }
  for (const doc of collectTierTargets().documents) applyWordwiseGate(doc, false)
  console.debug(`[WW] not effective yet (intent=${wanted}, tierActive=${tiers.active})`)
}

export function applyWordGlosses({ gen, words }: Commands['wordGlosses']): void {
  if (gen !== tiers.generation || !Array.isArray(words)) return
  const { glosses, misses, requested } = glossing
  const added = mergeGlossPatches(glosses, misses, requested, words)
  glossCounts.glossWords += added
  if (!added || !isGlossing()) return
  glossing.revision += 1
  scheduleGlossPaint()
}

/** Asks for missing glosses at once, so that they are there when the reader has come to rest. */
export function scheduleGlossPaint(): void {
  if (!isGlossing()) return
  const context = scanContext()
  const documents = collectTierTargets().documents.filter(isBehind)
  requestGlosses(documents.flatMap((doc) => collectUnknownWords(doc, context)))
  cancelGlossPaint()
  const rest = GLOSS_CALM_MS - (performance.now() - tiers.movedAt)
  paintTimer = window.setTimeout(paintWordwiseGlosses, Math.max(0, rest))
}

export function cancelGlossPaint(): void {
  clearTimeout(paintTimer)
}

function paintWordwiseGlosses(): void {
  if (isGlossing()) runInSlices(paint())
}

function* paint(): Generator<unknown, void> {
  const unknown: string[] = []
  glossCounts.paintPasses += 1
  for (const doc of collectTierTargets().documents) {
    if (!isGlossing()) return
    ensureWordwiseCss(doc)
    applyWordwiseGate(doc, true)
    if (!isBehind(doc)) continue
    glossing.paintedRevision.set(doc, glossing.revision)
    repaintWithFonts(doc)
    const started = performance.now()
    const { candidates, unknownWords } = collectGlossCandidates(doc, scanContext())
    unknown.push(...unknownWords)
    const kept = suppressGlosses(candidates)
    glossCounts.suppressed += candidates.length - kept.length
    removeOtherGlosses(doc, kept)
    const duration = Math.round(performance.now() - started)
    glossCounts.paintMs += duration
    glossCounts.paintMsMax = Math.max(glossCounts.paintMsMax, duration)
    for (let start = 0; start < kept.length; start += STEP) {
      yield
      glossCounts.marked += writeGlossAttrs(kept.slice(start, start + STEP))
    }
  }
  requestGlosses(unknown)
}

function isBehind(doc: Document): boolean {
  return glossing.paintedRevision.get(doc) !== glossing.revision
}

/** The place of a gloss is measured with the font that its word has at that moment. */
function repaintWithFonts(doc: Document): void {
  if (doc.fonts?.status !== 'loading' || waitingForFonts.has(doc)) return
  waitingForFonts.add(doc)
  void doc.fonts.ready.then(() => {
    waitingForFonts.delete(doc)
    glossing.revision += 1
    scheduleGlossPaint()
  })
}

/** The reader may have chosen fewer glosses, or their lines may have become too narrow for them. */
function removeOtherGlosses(doc: Document, kept: GlossCandidate[]): void {
  const words = new Set<Element>(kept.map(({ el }) => el))
  for (const word of doc.querySelectorAll('[data-g]')) {
    if (!words.has(word)) word.removeAttribute('data-g')
  }
}

function requestGlosses(words: string[]): void {
  for (const chunk of chunkGlossRequests(words)) {
    glossCounts.requests += 1
    glossCounts.requested += chunk.length
    sendToHost('glossRequest', { gen: tiers.generation, words: chunk })
  }
}

function scanContext(): GlossScanContext {
  const { densityMask, glosses, misses, requested } = glossing
  const { table, gate } = tiers
  const sets = { glossMap: glosses, miss: misses, requested }
  return { tierMap: table, gateMask: gate.mask, densityMask, ...sets }
}
