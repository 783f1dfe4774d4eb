import { buildColumnCloneCard, type ColumnCard } from '../column-clone'
import type { CardGeometry } from './provider'

/** A card made in advance, with a stamp of what it shows. */
export interface WarmCard extends ColumnCard {
  __nuvikStamp: string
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
  const stamp = stampOf(doc, range, geometry)
  const card = makeCard(doc, range, geometry)
  if (!card) return null
  setHidden(card, true)
  return Object.assign(card, { __nuvikStamp: stamp })
}

/** Clipped too, because books that reset what their text inherits would make it visible again. */
export function setHidden({ style }: ColumnCard, isHidden: boolean): void {
  style.visibility = isHidden ? 'hidden' : ''
  style.clipPath = isHidden ? 'inset(50%)' : ''
}

/**
 * Changes with everything that a card shows, so that one made in advance can be told to be out of
 * date: the page and its colour, the marked words (their revision rises whenever text nodes are
 * rewritten), their glosses and other attributes, and the place of every piece of text.
 */
export function stampOf(doc: Document, range: Range, geometry: CardGeometry): string {
  const revision = doc.documentElement.getAttribute('data-nuvik-dom-rev')
  const places = Array.from(range.getClientRects(), ({ left, top, width, height }) =>
    [left, top, width, height].map(Math.round),
  )
  const markup = new XMLSerializer().serializeToString(range.cloneContents())
  return JSON.stringify([geometry, revision, places, markup])
}
