import type { SentenceViewportRect } from '../../protocol'
import type { View } from '../../view'

/** The visible part of the sentence around a range; null when it cannot be measured. */
export function getSentenceViewportRect(_range: Range, _view: View): SentenceViewportRect | null {
  return null
}
