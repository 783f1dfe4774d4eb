import { collapseSpaces } from '../utils/text/collapseSpaces'
import type { ExampleItem } from './dictionaryClient'
import type { SenseCandidateGroup } from './glossLines'

export interface Sense {
  index: number
  pos: string
  posLabel: string
  text: string
  example: ExampleItem
}

/** Every definition in order, with its example. */
export function sensesInOrder(groups: readonly SenseCandidateGroup[]): Sense[] {
  return groups
    .flatMap(({ pos, posLabel, definitions, examples }) =>
      definitions.map((text, at) => ({ pos, posLabel, text, example: examples[at] ?? {} })),
    )
    .map((sense, index) => ({ ...sense, index }))
}

/** A sense's example, unless it is the very sentence that the user is reading. */
export function exampleUnlessSentence({ example }: Sense, sentence = '') {
  if (!example.en || collapseSpaces(example.en) === collapseSpaces(sentence)) return null
  return { en: example.en, zh: example.zh }
}
