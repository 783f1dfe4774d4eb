/*
 * Lists the highlight colours a setting may hold, and gives each its hex value.
 */
import type { HighlightColor } from '../../../engine/src/protocol'

export const HIGHLIGHT_COLOR_KEYS: readonly HighlightColor[] = ['blue', 'amber', 'green', 'rose']

export const HIGHLIGHT_COLOR_HEX: Record<HighlightColor, string> = {
  blue: '#3B82F6',
  amber: '#D4A017',
  green: '#5B9A5E',
  rose: '#F43F5E',
}
