import type { StagedWord } from '../db/schema'

/** The sentence a word was saved from; empty when there is none. */
export function sentenceOf({ exampleSentence, contextSentence }: StagedWord): string {
  return exampleSentence || contextSentence || ''
}

/** The word as it stands in its sentence. */
export function formOf({ inflection, word }: StagedWord): string {
  return inflection || word
}
