import {
  getStagedWordsFilteredPage,
  PREFIX_SCORE,
  type StagedWordFilter,
  type StagedWordPage,
  stagedWordScorer,
} from '../../db/database'
import { foldCollapse } from '../../utils/text/foldText'
import { isDated } from './stagingFilter'

/** How well a found word fits the typed text; a better one has the higher number. */
const FIT = { none: 0, similar: 1, inItsText: 2, partOfWord: 3, word: 4 }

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
  const fit = bestFit(found)
  if (!isDated(dated) || fit === FIT.word) return found
  const all = await getStagedWordsFilteredPage(undated, 0, limit, signal)
  const hasMoreSimilar = fit === FIT.similar && all.total > found.total
  return fit === FIT.none || bestFit(all) > fit || hasMoreSimilar ? all : found
}

/** The best word comes first, but a typed phrase can rank by one of its words, or not at all. */
function bestFit({ rows, snapshot }: StagedWordPage): number {
  const [best] = rows
  if (!best) return FIT.none
  const { hit, score } = stagedWordScorer(snapshot.query)(best)
  if (!hit) return FIT.inItsText
  const typed = foldCollapse(snapshot.query)
  const isTyped = (form = '') => foldCollapse(form) === typed
  if (rows.some((row) => isTyped(row.word) || isTyped(row.inflection))) return FIT.word
  return score >= PREFIX_SCORE || score === 0 ? FIT.partOfWord : FIT.similar
}
