import { tierDocReady } from '../chapterDocuments'
import { tierCounts } from '../debugCounts'
import { scheduleGlossPaint } from '../glosses'
import { glossing } from '../glossState'
import { rewriteGradually, runInSlices } from '../textPasses'
import { isColoring, tiers } from './state'
import { settleTierGates } from './waiting'
import { colorWords } from './words'

/** A visible chapter is left alone for so long after the reader has moved. */
const TIER_PATCH_IDLE_MS = 150

/** Words of these chapters have been given their tiers later than the rest. */
export function scheduleTierPatchPaint(documents: Document[]): void {
  for (const doc of documents) tiers.patch.documents.add(doc)
  if (tiers.patch.documents.size) arm()
  else settleTierGates()
}

export function resetTierPatchState(): void {
  const { patch } = tiers
  clearTimeout(patch.timer)
  cancelAnimationFrame(patch.frame)
  patch.frame = 0
  patch.documents.clear()
}

function arm(): void {
  const { patch } = tiers
  const rest = restToWait()
  if (rest > 0) {
    tierCounts.patchWaits += 1
    clearTimeout(patch.timer)
    patch.timer = window.setTimeout(arm, rest)
  } else if (!patch.frame) {
    patch.frame = requestAnimationFrame(() => {
      patch.frame = 0
      if (restToWait() > 0) arm()
      else runInSlices(paint())
    })
  }
}

function restToWait(): number {
  if ([...tiers.patch.documents].every(isTierDocHidden)) return 0
  return TIER_PATCH_IDLE_MS - (performance.now() - tiers.movedAt)
}

function* paint(): Generator<unknown, void> {
  const { patch } = tiers
  const documents = [...patch.documents]
  patch.documents.clear()
  if (isColoring() && documents.length) {
    tierCounts.patchPaints += 1
    patch.isPainting = true
    try {
      for (const doc of documents) {
        if (tierDocReady(doc)) yield* rewriteGradually(doc, colorWords(doc))
      }
    } finally {
      patch.isPainting = false
    }
  }
  settleTierGates()
  glossing.revision += 1
  scheduleGlossPaint()
}

/** Chapters are made ready beyond the edges of the page; there nobody sees them change. */
function isTierDocHidden(doc: Document): boolean {
  const frame = doc.defaultView?.frameElement
  if (!frame) return false
  const { left, top, right, bottom, width, height } = frame.getBoundingClientRect()
  const isOutside = right <= 0 || bottom <= 0 || left >= innerWidth || top >= innerHeight
  return isOutside || (!width && !height)
}
