import { useEffect, useEffectEvent, useState } from 'react'

export interface DebouncedSearch<Result> {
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
  const runSearch = useEffectEvent(search)

  useEffect(() => {
    if (!query) return
    let isNewest = true
    const timer = setTimeout(async () => {
      setState(({ found }) => ({ found, searching: true }))
      try {
        const result = await runSearch(query)
        if (isNewest) setState({ found: { query, result }, searching: false })
      } catch (error) {
        console.warn('[useDebouncedSearch]', error)
        if (isNewest) setState(IDLE)
      }
    }, delayMs)
    return () => {
      isNewest = false
      clearTimeout(timer)
    }
  }, [query, delayMs])

  return state
}
