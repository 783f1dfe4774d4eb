import { tierCounts } from '../debugCounts'
import { scheduleGlossPaint } from '../glosses'
import { runInSlices } from '../textPasses'
import { tiers } from './state'
import { settleTierGates } from './waiting'
import { colorWords } from './words'

/** A visible chapter is left alone for so long after the reader has moved. */
const TIER_PATCH_IDLE_MS = 150

/** Schedules the colouring of words whose tiers have arrived after their chapters were coloured. */
export function scheduleTierPatchPaint(documents: Document[]): void {
  for (const doc of documents) tiers.patch.waiting.add(doc)
  if (tiers.patch.waiting.size) schedulePatch()
  else settleTierGates()
}

export function resetTierPatchState(): void {
  const { patch } = tiers
  clearTimeout(patch.timer)
  cancelAnimationFrame(patch.frame)
  patch.frame = 0
  patch.waiting.clear()
}

function schedulePatch(): void {
  const { patch } = tiers
  const rest = restToWait()
  if (rest > 0) {
    tierCounts.patchWaits += 1
    clearTimeout(patch.timer)
    patch.timer = window.setTimeout(schedulePatch, rest)
  } else if (!patch.frame) {
    patch.frame = requestAnimationFrame(() => {
      patch.frame = 0
      if (restToWait() > 0) schedulePatch()
      else for (const doc of [...patch.waiting]) runInSlices(doc, paint(doc))
    })
  }
}

function restToWait(): number {
  if ([...tiers.patch.waiting].every(isTierDocHidden)) return 0
  return TIER_PATCH_IDLE_MS - (performance.now() - tiers.movedAt)
}

function* paint(doc: Document): Generator<unknown, void> {
  const { waiting, painting } = tiers.patch
  // More words can come while these are being wrapped.
  if (!waiting.delete(doc)) return
  tierCounts.patchPaints += 1
  painting.add(doc)
  try {
    yield* colorWords(doc)
  } finally {
    painting.delete(doc)
    settleTierGates()
  }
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
