import { getStagedWordSiblings, type StagedWord } from '../../db/database'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'

/** The staged words of the same word and book; none until they are read, or when that fails. */
export function useSiblings(word: StagedWord): StagedWord[] {
  const read = () => getStagedWordSiblings(word).catch(() => [])
  return useLiveStoreQuery(read, [word.word, word.bookId], [])
}
