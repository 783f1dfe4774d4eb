import type { DictEntry } from '../../dictionary/dictionaryClient'
import { cleanPhonetic, isInflectionOnly, type PosGroup } from '../../dictionary/glossLines'
import type { DictionaryEntries } from '../panel/useDictionaryEntries'

/** The one entry that the lookup panel shows of all that the dictionary has found. */
export interface ShownEntry {
  /** The headword, or the selected text when the dictionary has none. */
  word: string
  entry: DictEntry | null
  posGroups: PosGroup[]
  phonetic: string
  /** Senses for the AI to choose from. */
  candidates: { pos: string; posLabel: string; meaning: string }[]
}

const MAX_CANDIDATES = 10
const CANDIDATES_PER_GROUP = 3

/** An entry that only points to another form gives way to the first real one. */
export function shownEntryOf(text: string, found: DictionaryEntries): ShownEntry {
  const { allEntries, posGroupsByHeadword, pronByHeadword } = found
  const primary = allEntries.find(({ entry }) => !isInflectionOnly(entry)) ?? allEntries[0]
  const word = primary?.headword ?? text
  const groupsOf = (headword: string) => posGroupsByHeadword.get(headword) ?? []
  const headwords = [word, ...allEntries.map(({ headword }) => headword)]
  const senseGroups = headwords.map(groupsOf).find((groups) => groups.length) ?? []
  const ownPhonetic = cleanPhonetic(primary?.entry.p)
  return {
    word,
    entry: primary?.entry ?? null,
    posGroups: groupsOf(word),
    phonetic: ownPhonetic || pronByHeadword[word.trim().toLowerCase()] || '',
    candidates: senseGroups
      .flatMap(({ pos, posLabel, definitions }) =>
        definitions.slice(0, CANDIDATES_PER_GROUP).map((meaning) => ({ pos, posLabel, meaning })),
      )
      .slice(0, MAX_CANDIDATES),
  }
}
