import type { StagedWord } from '../../db/schema'
import { newestFirst, normalizeWord } from '../../db/words/stagedWords'

/** The first record of each word. */
export function uniqueByWord<T extends { word: string }>(records: T[]): T[] {
  const seen = new Set<string>()
  return records.filter(({ word }) => {
    const text = normalizeWord(word)
    return !seen.has(text) && seen.add(text)
  })
}

/** The records of each staged word, newest first, without the word that is being linked. */
export function groupByWord(records: StagedWord[], leftOut: string): StagedWord[][] {
  const groups = new Map<string, StagedWord[]>()
  for (const record of records.toSorted(newestFirst)) {
    const text = normalizeWord(record.word)
    if (text === normalizeWord(leftOut)) continue
    const group = groups.get(text)
    if (group) group.push(record)
    else groups.set(text, [record])
  }
  return [...groups.values()]
}
