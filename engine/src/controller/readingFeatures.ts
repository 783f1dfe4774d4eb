/** Adapts the text of a chapter to how it is set; the text may be restored and adapted again. */
export function readingFeaturesDocHandler(_doc: Document): void {}
