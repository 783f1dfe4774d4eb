import type { DictEntry } from '../../dictionary/dictionaryClient'
import type { SenseCandidateGroup } from '../../dictionary/glossLines'
import type { WordMeaning } from '../../dictionary/wordMeaning'

/** What the lookup panel shows of the dictionary. */
export interface ShownEntry {
  /** The headword, or the selected text when the dictionary has none. */
  word: string
  entry: DictEntry | null
  posGroups: SenseCandidateGroup[]
  phonetic: string
  /** Senses for the AI to choose from. */
  candidates: { pos: string; posLabel: string; meaning: string }[]
}

const MAX_CANDIDATES = 10
const CANDIDATES_PER_GROUP = 3

export function shownEntryOf(text: string, found: WordMeaning | null): ShownEntry {
  const { headword = text, entry = null, groups = [], phonetic = '' } = found ?? {}
  return {
    word: headword,
    entry,
    posGroups: groups,
    phonetic,
    candidates: groups
      .flatMap(({ pos, posLabel, definitions }) =>
        definitions.slice(0, CANDIDATES_PER_GROUP).map((meaning) => ({ pos, posLabel, meaning })),
      )
      .slice(0, MAX_CANDIDATES),
  }
}
