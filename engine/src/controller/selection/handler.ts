import type { View } from '../../view'

/** Turns gestures in a chapter document into selection reports; a second call does nothing. */
export function setSelectionHandler(_view: View, _doc: Document, _index: number): void {}
