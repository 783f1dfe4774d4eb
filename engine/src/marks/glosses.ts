import { framePlacement, toChapterPoint } from '../controller/frameGeometry'
import { sendToHost } from '../controller/hostEvents'
import type { Commands } from '../protocol'
import { setRootAttribute } from '../shared/chapterRoot'
import {
  applyWordwiseGate,
  chunkGlossRequests,
  collectUnknownWords,
  ensureWordwiseCss,
  findGlossCandidates,
  type GlossCandidate,
  type GlossFindings,
  type GlossScanContext,
  mergeGlossPatches,
  suppressGlosses,
  writeGlossAttrs,
} from '../wordwise'
import { collectTierTargets } from './chapterDocuments'
import { glossCounts } from './debugCounts'
import { glossing, isGlossing } from './glossState'
import { tiers } from './tiers/state'
import { touchRest } from './touchRest'

/** No gloss is written before the reader has rested for so long. */
const GLOSS_CALM_MS = 60
/** Longest time for which words are measured in one frame. */
const SLICE_MS = 6
/** After this time the chapters have their lines for a new size of the page. */
const RESIZE_DELAY_MS = 300
/** Glosses written in one frame; each frame with new ones lays out all that the chapter has. */
const GLOSSES_PER_FRAME = 100

const withFollowedFonts = new WeakSet<Document>()
let timer = 0
let frame = 0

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
    scheduleGlossPaint()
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
  // The next paint, whatever causes it, asks again for words that could not be looked up.
  if (words.some((entry) => entry?.retry)) glossing.revision += 1
  if (!added || !isGlossing()) return
  glossing.revision += 1
  paintWhenCalm(paint())
}

/** Asks for missing glosses at once, so that they are there when the reader has come to rest. */
export function scheduleGlossPaint(): void {
  if (!isGlossing()) return
  const context = scanContext()
  const documents = collectTierTargets().documents.filter(isBehind)
  requestGlosses(documents.flatMap((doc) => collectUnknownWords(doc, context)))
  paintWhenCalm(paint())
}

/** Glosses are as large as their words were when they were written, and stand apart on the lines of that time. */
export function renewGlosses(): void {
  glossing.revision += 1
  scheduleGlossPaint()
}

/** On a page of another width, glosses that stood on two lines can come to cover each other. */
export function renewGlossesOnResize(): void {
  let resizeTimer = 0
  window.addEventListener('resize', () => {
    clearTimeout(resizeTimer)
    resizeTimer = window.setTimeout(renewGlosses, RESIZE_DELAY_MS)
  })
}

export function cancelGlossPaint(): void {
  clearTimeout(timer)
  cancelAnimationFrame(frame)
}

/** Paints step by step, one step a frame, and only while the user does not move. */
function paintWhenCalm(steps: Generator<void>): void {
  cancelGlossPaint()
  const rest = Math.max(GLOSS_CALM_MS - (performance.now() - tiers.movedAt), touchRest())
  if (rest > 0) timer = window.setTimeout(() => paintWhenCalm(steps), rest)
  else if (!steps.next().done) frame = requestAnimationFrame(() => paintWhenCalm(steps))
}

function* paint(): Generator<void> {
  if (!isGlossing()) return
  glossCounts.paintPasses += 1
  for (const doc of collectTierTargets().documents) {
    ensureWordwiseCss(doc)
    applyWordwiseGate(doc, true)
    if (isBehind(doc)) yield* paintDocument(doc)
  }
}

function* paintDocument(doc: Document): Generator<void> {
  const { revision } = glossing
  followFonts(doc)
  const findings: GlossFindings = { candidates: [], unknownWords: [] }
  const search = findGlossCandidates(doc, scanContext(), findings)
  for (let isDone = false; !isDone; ) {
    const start = performance.now()
    while (!isDone && performance.now() - start < SLICE_MS) isDone = search.next().done === true
    countTime(performance.now() - start)
    // Another paint may replace this one, and words count as asked for once they have been visited.
    requestGlosses(findings.unknownWords.splice(0))
    if (!isDone) yield
  }
  const kept = suppressGlosses(findings.candidates)
  glossCounts.suppressed += findings.candidates.length - kept.length
  removeOtherGlosses(doc, kept)
  const nearest = nearestFirst(doc, kept)
  for (let start = 0; start < nearest.length; start += GLOSSES_PER_FRAME) {
    if (start) yield
    glossCounts.marked += writeGlossAttrs(nearest.slice(start, start + GLOSSES_PER_FRAME))
  }
  glossing.paintedRevision.set(doc, revision)
}

/** What the reader sees is glossed before the rest of the chapter. */
function nearestFirst(doc: Document, glosses: GlossCandidate[]): GlossCandidate[] {
  const { x, y } = toChapterPoint(framePlacement(doc), { x: innerWidth / 2, y: innerHeight / 2 })
  const distance = ({ box }: GlossCandidate) =>
    Math.max(Math.abs((box.left + box.right) / 2 - x), Math.abs(box.top - y))
  return glosses.toSorted((a, b) => distance(a) - distance(b))
}

function countTime(duration: number): void {
  glossCounts.paintMs += Math.round(duration)
  glossCounts.paintMsMax = Math.max(glossCounts.paintMsMax, Math.round(duration))
}

function isBehind(doc: Document): boolean {
  return glossing.paintedRevision.get(doc) !== glossing.revision
}

/** The place of a gloss is measured with the font that its word has at that moment. */
function followFonts(doc: Document): void {
  if (withFollowedFonts.has(doc)) return
  withFollowedFonts.add(doc)
  doc.fonts?.addEventListener('loadingdone', () => {
    glossing.paintedRevision.delete(doc)
    scheduleGlossPaint()
  })
}

/** The reader may have chosen fewer glosses, or their lines may have become too narrow for them. */
function removeOtherGlosses(doc: Document, kept: GlossCandidate[]): void {
  const words = new Set<Element>(kept.map(({ el }) => el))
  for (const word of doc.body.querySelectorAll('[data-g]')) {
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
