import { page } from '../controller/page'
import { ensureSelectionCss } from '../controller/selection/handler'
import { nameLanguage } from '../view/documents'
import { ensureLinkCss } from '../view/links'
import { ensureWordwiseCss } from '../wordwise'
import { bindArticleEnd } from './articleEnd'
import { ensureTierCss } from './tiers/gate'
import { firstPaintTierDoc, scheduleTierEnsure } from './tiers/painting'
import { tiers } from './tiers/state'
import { colorsSettled } from './tiers/waiting'
import { endTouchRest, restAfterTouches } from './touchRest'
import { ensureWordMarkCss } from './wordMarks'

/** A chapter document has loaded and is about to be laid out: its text must not change yet. */
export function onDocumentReady(doc: Document): void {
  if (page.view) nameLanguage(doc, page.view.language)
  // After the first layout, new rules cost the chapter a second look at each of its words.
  ensureTierCss(doc)
  ensureWordwiseCss(doc)
  ensureWordMarkCss(doc)
  ensureLinkCss(doc)
  ensureSelectionCss(doc)
  bindArticleEnd(doc)
  restAfterTouches(doc)
  requestAnimationFrame(() => firstPaintTierDoc(doc))
}

/** Resolves when a chapter has its colours and may be shown. */
export async function waitForColors(doc: Document): Promise<void> {
  if (!tiers.expected) return
  firstPaintTierDoc(doc)
  await colorsSettled(doc)
}

/** Called with every location report: marks are painted once the reader rests. */
export function onRelocation(report: { chapterChanged: boolean; hasMoved: boolean }): void {
  tiers.movedAt = performance.now()
  if (report.hasMoved) endTouchRest()
  if (report.chapterChanged) scheduleTierEnsure()
}
