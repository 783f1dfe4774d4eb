import type { StagedWord } from '../../db/database'
import type { SenseCandidateGroup } from '../../dictionary/glossLines'
import { prefetchCandidates } from '../../dictionary/senseCandidates'

/** By staged word; one that the dictionary lacks has an empty list. */
export type WordCandidates = ReadonlyMap<number, SenseCandidateGroup[]>

/** Words whose senses are read ahead, since a long book leaves thousands to decide on. */
const WORDS_AHEAD = 20

/** Adds the senses of the word at `index` and of those after it; returns `known` when it has them. */
export async function readCandidatesAhead(
  words: StagedWord[],
  index: number,
  known: WordCandidates = new Map(),
): Promise<WordCandidates> {
  const unread = words.slice(index, index + WORDS_AHEAD).filter(({ id }) => !known.has(id))
  if (unread.length === 0) return known
  const found = await prefetchCandidates(unread).catch((error) => {
    // Cards can be made without the dictionary.
    console.warn('[readCandidatesAhead]', error)
    return new Map<number, SenseCandidateGroup[]>()
  })
  return new Map([...known, ...unread.map(({ id }) => [id, found.get(id) ?? []] as const)])
}
