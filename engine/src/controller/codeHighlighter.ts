/** Colours the program listings of a chapter. */
export function applyCodeHighlighting(_theme: string, _doc: Document): void {}

export function changeCodeHighlightTheme(_theme: string): void {}
