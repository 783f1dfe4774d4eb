import { useState } from 'react'
import { getNewCardAllowance } from '../../db/database'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { useTodayKey } from '../../utils/time/useTodayKey'
import type { DeckListState } from '../list/useDecks'
import { activeTotals, type DeckTotals } from './homeDeck'

/**
 * The counts of what there is to study, with only those new cards that the day still allows. Like
 * the decks' counts, they are kept while the home is out of view.
 */
export function useTodaysTotals(
  decks: DeckListState,
  inView: boolean,
): { totals: DeckTotals; ready: boolean } {
  const totals = activeTotals(decks)
  const counted = useLiveStoreQuery(
    async () => (inView ? getNewCardAllowance(totals.reviewCount) : undefined),
    [inView, totals.reviewCount, useTodayKey()],
    undefined,
  )
  const [allowance, setAllowance] = useState<number>()
  if (counted !== undefined && counted !== allowance) setAllowance(counted)
  return {
    totals: { ...totals, newCount: Math.min(totals.newCount, allowance ?? totals.newCount) },
    ready: decks.statsReady && allowance !== undefined,
  }
}
