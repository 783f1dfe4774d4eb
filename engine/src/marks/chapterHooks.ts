/** A chapter document has loaded and is about to be laid out: its text must not change yet. */
export function onDocumentReady(_doc: Document): void {}

/** Ends when a chapter has its colours and may be shown. */
export async function documentGate(_doc: Document): Promise<void> {}

/** Called with every location report: marks are painted once the reader rests. */
export function onRelocation(_move: { chapterChanged: boolean }): void {}
