import type { StagedWord } from '../../db/schema'
import { newestFirst } from '../../db/words/stagedWords'
import type { WordLinksByType } from '../../db/words/wordLinks'

/** From the last keystroke to the search. */
export const LINK_SEARCH_DEBOUNCE_MS = 250
/** A search that takes no longer shows no indicator. */
export const LINK_SEARCH_SPINNER_DELAY_MS = 200
/** Saved words offered before anything is typed. */
export const LINK_RECENT_WORDS_LIMIT = 30
/** Sentences shown of a word until its group is opened. */
export const WORD_GROUP_PREVIEW_COUNT = 3
/** The page of a word's links fades out before it goes back. */
export const WORD_LINK_PAGE_EXIT_MS = 260

/** The links of a word that has none. */
export const EMPTY_LINK_GROUPS: WordLinksByType = {
  synonym: [],
  antonym: [],
  related: [],
  family: [],
}

/** The first record of each word. */
export function uniqueByWord<T extends { word: string }>(records: T[]): T[] {
  const seen = new Set<string>()
  return records.filter(({ word }) => !seen.has(word) && seen.add(word))
}

/** Saved words by their text, newest first, without the word that is being linked. */
export function groupWordsByText(
  records: StagedWord[],
  leftOut: string,
): Map<string, StagedWord[]> {
  const groups = new Map<string, StagedWord[]>()
  for (const record of records.toSorted(newestFirst)) {
    if (record.word === leftOut) continue
    const group = groups.get(record.word)
    if (group) group.push(record)
    else groups.set(record.word, [record])
  }
  return groups
}
