import type { TurnDirection } from '../card-turn'
import type { AnnotationLayer } from '../shared/renderer'

/** What the card gesture layer may ask of the renderer whose pages it turns; columns count from 0. */
export interface CardGestureProvider {
  getDoc(): Document | null | undefined
  getGeometry(): CardGeometry
  /** The text column on screen. */
  getCurrentColumn(): number
  /** Text columns of the chapter. Left out, blank columns at its end count as pages too. */
  getColumnCount?(): number
  /** Left edge of the screen in the viewport of the chapter document. */
  getScreenX?(): number
  /** Shows a column at once, without animation or report; a card covers the screen meanwhile. */
  instantJump(column: number): void
  /** Reports the position after a turn. */
  reportRelocate(): void
  /** Whether the book goes on in a direction beyond this chapter. */
  hasAdjacent?(direction: TurnDirection): boolean
  /** Shows the pull at the edge of a chapter: the page moved by px, the progress from 0 to 1. */
  setBoundaryPull?(direction: TurnDirection, displacement: number, progress: number): void
  clearBoundaryPull?(animate: boolean): void
  /** False when the renderer refuses or the jump fails. */
  jumpChapter?(direction: TurnDirection): Promise<boolean>
  getOverlayer?(): AnnotationLayer | null | undefined
  /** Hides the chapter's marks left of an x in its viewport; null shows all of them again. */
  clipOverlayer?(x: number | null): void
}

/** Sizes in CSS px. */
export interface CardGeometry {
  pageWidth: number
  pageHeight: number
  columnWidth: number
  gap: number
  margins: { top: number; bottom: number; side: number }
  /** The solid colour of the page. */
  bg: string
}
