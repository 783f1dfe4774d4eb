import type { Bench } from '../../../../scripts/bench/bench'
import { buildContextSentence } from '../contextSentence'

/** Paragraphs that keep the patterns for quotations and abbreviations as busy as can be. */
const PARAGRAPHS = ['a,” ', 'a ', '” said ', "a' , ", '. ', '"', 'Mr. '].map((piece) =>
  piece.repeat(5000),
)
const segmenter = new Intl.Segmenter('en', { granularity: 'sentence' })

export const benches: Bench[] = [
  {
    name: 'find the sentence of a word in text made to be slow (bare: split it into sentences)',
    ours: () =>
      PARAGRAPHS.map((text) => buildContextSentence(text, text.length - 10, text.length - 9)),
    bare: () => PARAGRAPHS.map((text) => [...segmenter.segment(text)]),
  },
]
