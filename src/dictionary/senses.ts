import { collapseSpaces } from '../utils/text/collapseSpaces'
import type { DictEntry, ExampleItem } from './dictionaryClient'
import type { PosGroup } from './glossLines'

export interface Sense {
  index: number
  pos: string
  posLabel: string
  text: string
  example: ExampleItem | null
}

/** Every definition in order, each with the next of the entry's examples while they last. */
export function flattenSensesWithExamples(
  groups: readonly PosGroup[] | null | undefined,
  examples?: DictEntry['x'] | null,
): Sense[] {
  const list = Array.isArray(examples) ? examples : []
  return (groups ?? [])
    .flatMap(({ pos, posLabel, definitions }) =>
      definitions.map((text) => ({ pos, posLabel, text })),
    )
    .map((sense, index) => ({ ...sense, index, example: list[index] ?? null }))
}

/** A sense's example, unless it is the very sentence that the user is reading. */
export function exampleUnlessSentence({ example }: Sense, sentence = '') {
  if (!example?.en || collapseSpaces(example.en) === collapseSpaces(sentence)) return null
  return { en: example.en, zh: example.zh }
}
