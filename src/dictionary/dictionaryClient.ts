/** An example of a sense; any part of it may be missing. */
export interface ExampleItem {
  pos?: string
  d?: string
  en?: string
  zh?: string
}

/** An entry of the built-in dictionary; fields without text are absent. */
export interface DictEntry {
  /** Phonetic transcription. */
  p?: string
  /** Chinese glosses, one a line. */
  t?: string
  /** Further definitions, for entries without a gloss. */
  d?: string
  pos?: string
  /** Examples as a list, or as text with " | " between them. */
  x?: ExampleItem[] | string
}

export interface DictLookupResult {
  primary: DictEntry | null
  allEntries: { headword: string; entry: DictEntry }[]
  pronByHeadword: Record<string, string>
}

// Stand-in until the dictionary's worker exists: it answers as the client of a dictionary that
// could not be opened, which every caller must cope with anyway.

export function isDictReady(): boolean {
  return false
}

/** Settles when the dictionary can be used or cannot be opened; never fails. */
export async function ensureDictReady(): Promise<void> {}

/** Answers an empty result while the dictionary is not ready. */
export async function lookupWord(_word: string): Promise<DictLookupResult> {
  return { primary: null, allEntries: [], pronByHeadword: {} }
}
