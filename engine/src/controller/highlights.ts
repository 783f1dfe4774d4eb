import type { HighlightItem } from '../protocol'

/** The fills of the user's highlights by the name that the app stores. */
export const HIGHLIGHT_COLORS = {
  blue: 'rgba(59, 130, 246, 0.35)',
  amber: 'rgba(212, 160, 23, 0.40)',
  green: 'rgba(91, 154, 94, 0.38)',
  rose: 'rgba(244, 63, 94, 0.35)',
} as const

export function loadHighlights(_items: HighlightItem[]): void {}

export function addHighlight(_item: HighlightItem): void {}

export function updateHighlightColor(_item: HighlightItem): void {}

export function removeHighlight(_item: { cfi: string }): void {}
