import type { Commands } from '../protocol'

/** Marks the sentence that the app is looking up, and the word in it. */
export function showLookupHighlight(_place: Commands['showLookupHighlight']): void {}

export function hideLookupHighlight(): void {}
