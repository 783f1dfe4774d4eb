import { useEffect, useEffectEvent, useState } from 'react'

interface DebouncedSearch<Result> {
  /** The last answer with the query it belongs to; it stays while the next one is sought. */
  found: { query: string; result: Result } | null
  searching: boolean
}

const IDLE = { found: null, searching: false }

/**
 * Searches once the query has rested for `delayMs`; only the newest query's answer counts.
 * An empty query starts nothing and forgets the answer, and so does a failed search.
 */
export function useDebouncedSearch<Result>(
  query: string,
  search: (query: string) => Promise<Result>,
  delayMs: number,
): DebouncedSearch<Result> {
  const [state, setState] = useState<DebouncedSearch<Result>>(IDLE)
  if (!query && state !== IDLE) setState(IDLE)

  useDebounced(query, delayMs, async (outdated) => {
    if (!query) return
    setState(({ found }) => ({ found, searching: true }))
    try {
      const result = await search(query)
      if (!outdated.aborted) setState({ found: { query, result }, searching: false })
    } catch (error) {
      console.warn('[useDebouncedSearch]', error)
      if (!outdated.aborted) setState(IDLE)
    }
  })

  return state
}

/** Calls `onRest` once the text has not changed for `delayMs`; its signal aborts at the next change. */
export function useDebounced(
  text: string,
  delayMs: number,
  onRest: (outdated: AbortSignal) => void,
): void {
  const rest = useEffectEvent(onRest)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new text starts the wait anew
  useEffect(() => {
    const outdated = new AbortController()
    const timer = setTimeout(() => rest(outdated.signal), delayMs)
    return () => {
      outdated.abort()
      clearTimeout(timer)
    }
  }, [text, delayMs])
}
