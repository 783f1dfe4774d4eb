import { foldAlnum } from '../utils/text/foldText'
import { cleanPhonetic } from './glossLines'
import type { FoundEntries } from './worker/protocol'

export interface SoundedEntries extends Pick<FoundEntries, 'allEntries'> {
  pronByHeadword?: Record<string, string>
}

/** How a looked-up word itself sounds, not the one that it is a form of; empty when nobody knows. */
export function phoneticOf(word: string, { allEntries, pronByHeadword }: SoundedEntries): string {
  // "US" and "us" stand beside each other.
  const own =
    allEntries.find(({ headword }) => headword === word) ??
    allEntries.find(({ headword }) => sameLetters(headword, word))
  return cleanPhonetic(own?.entry.p) || cleanPhonetic(pronByHeadword?.[word.trim().toLowerCase()])
}

/** Whether two spellings differ only in what print adds, as "good-night" and "goodnight" do. */
function sameLetters(a: string, b: string): boolean {
  const [lettersOfA, lettersOfB] = [a, b].map((word) => foldAlnum(word).replaceAll(' ', ''))
  return lettersOfA === lettersOfB
}
