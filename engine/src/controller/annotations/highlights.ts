import type { HighlightItem } from '../../protocol'
import { AnnotationRegistry } from './annotationRegistry'

/** The fills of the user's highlights by the name that the app stores. */
export const HIGHLIGHT_COLORS = {
  blue: 'rgba(59, 130, 246, 0.35)',
  amber: 'rgba(212, 160, 23, 0.40)',
  green: 'rgba(91, 154, 94, 0.38)',
  rose: 'rgba(244, 63, 94, 0.35)',
} as const

const highlights = new AnnotationRegistry('[Highlight] register failed for cfi:')

/** Replaces all highlights. */
export function loadHighlights(items: HighlightItem[]): void {
  if (!Array.isArray(items)) return
  highlights.clear()
  for (const item of items) addHighlight(item)
}

export function addHighlight({ cfi, color = 'blue' }: HighlightItem): void {
  const fills = new Map<string, string>(Object.entries(HIGHLIGHT_COLORS))
  const fill = fills.get(color) ?? HIGHLIGHT_COLORS.blue
  highlights.register(cfi, { value: cfi, type: 'highlight', color: fill })
}

/** Shows the highlight also when it was not there before. */
export function updateHighlightColor(item: HighlightItem): void {
  addHighlight(item)
}

export function removeHighlight({ cfi }: { cfi: string }): void {
  highlights.unregister(cfi)
}
