import { useEffect, useMemo, useState } from 'react'
import {
  ARCHIVED_DECK_NAME,
  buildDeckTree,
  type Deck,
  type DeckStats,
  type DeckTreeNode,
  getActiveWordbookId,
  getAllDeckStats,
  getDecks,
  getSelectedDeckId,
  normalizeSelectedDeckId,
  resolveActiveWordbook,
  setSelectedDeckId,
} from '../../db/database'
import { createDatabaseCache } from '../../db/databaseCache'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { useTodayKey } from '../../utils/time/useTodayKey'
import { cacheDeckStats, cacheDecks, readDeckCache } from './deckCache'

export interface DeckListState extends DeckStats {
  /** Without the hidden archive deck. */
  decks: Deck[]
  tree: DeckTreeNode[]
  /** The decks are known, from the database or from the last visit. */
  ready: boolean
  /** The database has answered; cached decks and counts don't count. */
  statsReady: boolean
  /** Null while all books are studied as one queue. */
  activeWordbook: Deck | null
}

const NO_STATS: DeckStats = { dueCounts: new Map(), cardCounts: new Map() }

/** The last counts of any screen, so that the next one knows the decks that were added there. */
const latest = createDatabaseCache<{ stats?: DeckStats }>(() => ({}))

/**
 * The decks and their counts, painted from the last visit until the database answers. A hidden
 * screen passes `counting` false, so that ratings don't wait for a recount.
 */
export function useDecks(counting = true): DeckListState {
  const [cached] = useState(readDeckCache)
  const returns = useReturnCount()
  const live = useLiveStoreQuery(readDecks, [returns], undefined)
  const counted = useLiveStoreQuery(
    async () => (counting ? countDecks() : undefined),
    [counting, returns, useTodayKey()],
    undefined,
  )
  const liveStats = counted ?? latest.contents.stats

  useEffect(() => {
    if (!live) return
    cacheDecks(live)
    repairSelection(withoutArchive(live.decks), live.savedId, cached.savedId)
  }, [live, cached])
  useEffect(() => {
    if (liveStats) cacheDeckStats(liveStats)
  }, [liveStats])

  const records = live?.decks ?? cached.decks
  const stats = liveStats ?? cached.stats ?? NO_STATS
  const decks = useMemo(() => withoutArchive(records ?? []), [records])
  const tree = useMemo(() => buildDeckTree(decks, stats.dueCounts), [decks, stats])
  return {
    ...stats,
    decks,
    tree,
    ready: records !== undefined,
    statsReady: live !== undefined && liveStats !== undefined,
    activeWordbook: resolveActiveWordbook(decks, (live ?? cached).activeId),
  }
}

async function countDecks(): Promise<DeckStats> {
  const { contents } = latest
  contents.stats = await getAllDeckStats()
  return contents.stats
}

async function readDecks() {
  const [decks, savedId, activeId] = await Promise.all([
    getDecks(),
    getSelectedDeckId(),
    getActiveWordbookId(),
  ])
  return { decks, savedId, activeId }
}

function withoutArchive(decks: Deck[]): Deck[] {
  return decks.filter(({ name }) => name !== ARCHIVED_DECK_NAME)
}

/** Keeps the stored selection on an existing deck, and off the day decks of books. */
function repairSelection(decks: Deck[], savedId: number | null, cachedId: number | null): void {
  const candidate = decks.find(({ id }) => id === (savedId ?? cachedId)) ?? decks[0]
  if (!candidate) return
  const selectedId = normalizeSelectedDeckId(candidate.id, decks)
  if (selectedId === savedId) return
  setSelectedDeckId(selectedId).catch((error) => console.warn('[useDecks]', error))
}

/** Grows each time the user comes back to the app. */
function useReturnCount(): number {
  const [count, setCount] = useState(0)
  useEffect(() => {
    const onChange = () => {
      if (document.visibilityState === 'visible') setCount((previous) => previous + 1)
    }
    document.addEventListener('visibilitychange', onChange)
    return () => document.removeEventListener('visibilitychange', onChange)
  }, [])
  return count
}
