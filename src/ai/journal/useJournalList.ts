/*
 * Keeps the state of the article list for a component and loads it through fetchJournalList once
 * enabled becomes true. The first load also starts the purge of old journal books. The returned
 * reload() can be called at any time and shares its path with the first load.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { JournalArticle } from './journalArticle'
import { purgeOldJournalBooks } from './journalBooks'
import { fetchJournalList } from './journalClient'

interface JournalListState {
  status: 'idle' | 'loading' | 'ready' | 'empty' | 'error'
  articles: JournalArticle[]
  offline: boolean
  /** True from the first outcome on, also while the list is asked for again. */
  settled: boolean
}

const IDLE: JournalListState = { status: 'idle', articles: [], offline: false, settled: false }

/** Loads the list once, the first time it is enabled. */
export function useJournalList(enabled: boolean, limit?: number) {
  const [state, setState] = useState(IDLE)
  const hasLoaded = useRef(false)

  async function reload(): Promise<void> {
    // Runs beside the list request, which neither waits for it nor fails with it.
    if (!hasLoaded.current) purgeOldJournalBooks().catch(() => {})
    hasLoaded.current = true
    // A list already on screen stays there during a reload; other states go back to 'loading' but
    // keep settled.
    setState((old) =>
      old.status === 'ready' ? old : { ...IDLE, status: 'loading', settled: old.settled },
    )
    try {
      const { articles, offline } = await fetchJournalList(limit)
      const status = articles.length > 0 ? 'ready' : 'empty'
      setState({ status, articles, offline, settled: true })
    } catch {
      // Reached when the request failed and fetchJournalList had no stored list to offer.
      setState({ ...IDLE, status: 'error', settled: true })
    }
  }

  // Lets the effect call the latest reload without depending on it, so the effect runs again only
  // when enabled changes.
  const load = useEffectEvent(reload)
  useEffect(() => {
    if (enabled && !hasLoaded.current) load()
  }, [enabled])

  return { ...state, reload }
}
