import {
  getAllUncardedStagedWords,
  prefetchCardifiedSenses,
  prefetchCardLinkInfo,
} from '../../db/database'
import { prefetchCandidates } from '../../dictionary/senseCandidates'
import { pruneCardifyDrafts } from '../editor/cardifyDrafts'
import { clearCardifySnapshot, takeStartPlace } from './cardifySnapshot'
import { type CardifyVisit, startVisit } from './cardifyVisit'

/** Reads the words without a card and all that their editors need. Null when the page has closed. */
export async function loadVisit(
  focusWordId: unknown,
  closed: AbortSignal,
): Promise<CardifyVisit | null> {
  pruneCardifyDrafts()
  const { compare } = new Intl.Collator()
  const words = await getAllUncardedStagedWords()
  words.sort((a, b) => compare(a.word, b.word) || a.createdAt - b.createdAt)
  const [candidates, cardifiedSenses, linkInfo] = await Promise.all([
    orEmpty(prefetchCandidates(words)),
    orEmpty(prefetchCardifiedSenses(words)),
    orEmpty(prefetchCardLinkInfo(words)),
  ])
  // The saved place is left for the next visit.
  if (closed.aborted) return null
  if (words.length === 0) clearCardifySnapshot()
  const place = takeStartPlace(words, focusWordId)
  return startVisit(words, place, { candidates, cardifiedSenses, linkInfo })
}

/** Cards can be made without any of these. */
function orEmpty<Key, Value>(reading: Promise<Map<Key, Value>>): Promise<Map<Key, Value>> {
  return reading.catch((error) => {
    console.warn('[loadVisit]', error)
    return new Map()
  })
}
