/** The sentence around a word: for lookups, for highlighting it and for reading aloud. */
export { buildContextSentence } from './sentence/contextSentence'
export { normalizeExampleText } from './sentence/exampleText'
export { shouldBreakAfterPeriod } from './sentence/fullStop'
export { getSentenceSegmenter } from './sentence/segmenter'
export { getSentenceRangeOffsets } from './sentence/sentences'
export { extractSingleSentence } from './sentence/singleSentence'
