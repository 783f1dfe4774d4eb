import { buildColumnCloneCard, type ColumnCard } from '../column-clone'
import { textRevision } from './columnList'
import type { CardGeometry } from './provider'

/** A card made in advance, with the page colour and the text revision it shows. */
export interface WarmCard extends ColumnCard {
  __nuvikBg: string
  __nuvikRev: string
}

/** Above everything that the reader page puts into a chapter. */
const CARD_Z_INDEX = 2000000002

/** Nothing for a chapter that is a drawing and has no body to copy. */
export function makeCard(doc: Document, range: Range, geometry: CardGeometry): ColumnCard | null {
  if (!doc.body) return null
  const { pageWidth, pageHeight, columnWidth, gap, margins, bg } = geometry
  return buildColumnCloneCard(doc, range, {
    pageWidth,
    pageHeight,
    columnWidth,
    contentHeight: Math.max(1, pageHeight - margins.top - margins.bottom),
    left: gap / 2,
    top: margins.top,
    zIndex: CARD_Z_INDEX,
    backgroundColor: bg,
  })
}

export function makeWarmCard(doc: Document, range: Range, geometry: CardGeometry): WarmCard | null {
  const card = makeCard(doc, range, geometry)
  if (!card) return null
  card.style.visibility = 'hidden'
  return Object.assign(card, { __nuvikBg: geometry.bg, __nuvikRev: textRevision(doc) })
}

export function isCurrent(card: WarmCard, doc: Document, { bg }: CardGeometry): boolean {
  return card.__nuvikBg === bg && card.__nuvikRev === textRevision(doc)
}
