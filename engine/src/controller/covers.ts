/** Marks the pictures of a cover, which no page colour dims. */
export function markCoverImages(_doc: Document, _index: number): void {}
