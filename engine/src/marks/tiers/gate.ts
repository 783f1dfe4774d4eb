import type { MarkTheme } from '../../protocol'
import { addStyleOnce, setRootAttribute } from '../../shared/chapterRoot'
import { applyWordwiseGate, tiersOfMask } from '../../wordwise'
import { isGlossing } from '../glossState'
import { tiers } from './state'
import { TIER_CSS } from './tierStyles'

/**
 * Writes into the root of a chapter what is to show of its wrapped words. Nothing else decides that, so
 * tiers and themes change without a touch on the text.
 */
export function stampDocument(doc: Document): void {
  ensureTierCss(doc)
  if (tiers.theme) setRootAttribute(doc, 'data-theme', tiers.theme)
  const { mask, simple } = tiers.gate
  setRootAttribute(doc, 'data-tier-on', [...tiersOfMask(mask)].join(' '))
  setRootAttribute(doc, 'data-tier-simple', simple ? '1' : '0')
  applyWordwiseGate(doc, isGlossing())
}

export function ensureTierCss(doc: Document): void {
  addStyleOnce(doc, 'tcl-style', TIER_CSS)
}

export function rememberTheme(theme: MarkTheme): void {
  tiers.theme = theme
  setRootAttribute(document, 'data-theme', theme)
}
