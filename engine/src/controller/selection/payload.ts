import type { SelectionPosition, SelectionSource } from '../../protocol'
import type { View } from '../../view'

/** Reports a word or a selection to the app; without a range the document's own selection. */
export function handleSelection(
  _view: View,
  _doc: Document,
  _index: number,
  _range?: Range | null,
  _source: SelectionSource = 'tap',
): void {}

/** The box of a piece of a chapter on the reader page. */
export function getPosition(_target: Range | Element): SelectionPosition {
  return { left: 0, top: 0, right: 0, bottom: 0 }
}

export function clearSelection(): void {}

export function clearNativeSelection(): void {}
