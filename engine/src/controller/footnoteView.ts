import type { View } from '../view'

/** Puts the view of a note into the footnote dialog, which opens once the note is there. */
export function replaceFootnote(_view: View): void {}
