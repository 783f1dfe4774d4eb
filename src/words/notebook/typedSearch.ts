import {
  EXACT_SCORE,
  getStagedWordsFilteredPage,
  PREFIX_SCORE,
  type StagedWordFilter,
  type StagedWordPage,
  stagedWordScorer,
} from '../../db/database'
import { isDated } from './stagingFilter'

/**
 * Looks for typed text under all dates too, unless those of the filter have the word itself. Otherwise
 * today's "warm" would be all that a search for yesterday's "swarm" finds, and today's "article" all
 * that one for "art" does. The snapshot of the page tells which filter it is.
 */
export async function findTypedText(
  dated: StagedWordFilter,
  undated: StagedWordFilter,
  limit: number,
  signal: AbortSignal,
): Promise<StagedWordPage> {
  const found = await getStagedWordsFilteredPage(dated, 0, limit, signal)
  const match = bestMatch(found)
  if (!isDated(dated) || match === 'exact') return found
  const all = await getStagedWordsFilteredPage(undated, 0, limit, signal)
  if (match === 'partial') return bestMatch(all) === 'exact' ? all : found
  return match && all.total === found.total ? found : all
}

/** Undefined when nothing is found; the best comes first. */
function bestMatch({ rows: [best], snapshot }: StagedWordPage) {
  if (!best) return undefined
  const { score } = stagedWordScorer(snapshot.query)(best)
  if (score === EXACT_SCORE) return 'exact'
  // What several words are found by, or a text beside the word, has no score.
  return score > 0 && score < PREFIX_SCORE ? 'similar' : 'partial'
}
