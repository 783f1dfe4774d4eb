import type { StagedWord } from '../../db/schema'
import { newestFirst } from '../../db/words/stagedWords'

/** The first record of each word. */
export function uniqueByWord<T extends { word: string }>(records: T[]): T[] {
  const seen = new Set<string>()
  return records.filter(({ word }) => !seen.has(word) && seen.add(word))
}

/** Staged words by their text, newest first, without the word that is being linked. */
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
