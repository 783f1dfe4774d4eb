import { page } from '../controller/page'
import { nameLanguage } from '../view/documents'
import { bindArticleEnd } from './articleEnd'
import { firstPaintTierDoc, scheduleTierEnsure } from './tiers/painting'
import { tiers } from './tiers/state'
import { colorsSettled } from './tiers/waiting'

/** A chapter document has loaded and is about to be laid out: its text must not change yet. */
export function onDocumentReady(doc: Document): void {
  if (page.view) nameLanguage(doc, page.view.language)
  bindArticleEnd(doc)
  requestAnimationFrame(() => firstPaintTierDoc(doc))
}

/** Ends when a chapter has its colours and may be shown. */
export async function documentGate(doc: Document): Promise<void> {
  if (!tiers.expected) return
  firstPaintTierDoc(doc)
  await colorsSettled(doc)
}

/** Called with every location report: marks are painted once the reader rests. */
export function onRelocation({ chapterChanged }: { chapterChanged: boolean }): void {
  tiers.movedAt = performance.now()
  if (chapterChanged) scheduleTierEnsure()
}
