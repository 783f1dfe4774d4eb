import { useCallback, useEffect, useRef, useState } from 'react'
import type { SenseSelection } from '../../db/database'
import { type LookedUpWord, lookUpWord, sensesFromCandidates } from './wordList'

export interface BatchResult extends LookedUpWord {
  selections: SenseSelection[]
  checked: boolean
}

const WORDS_PER_REFRESH = 8

/** Looks a list of words up, one after another. `progress` is null while nothing runs. */
export function useBatchLookup() {
  const [results, setResults] = useState<BatchResult[]>([])
  const [progress, setProgress] = useState<{ done: number; total: number } | null>(null)
  const running = useRef<AbortController>(null)
  useEffect(() => () => running.current?.abort(), [])

  async function lookUp(words: string[]) {
    running.current = new AbortController()
    const { signal } = running.current
    const total = words.length
    setProgress({ done: 0, total })
    const unshown: BatchResult[] = []
    for (const [at, word] of words.entries()) {
      const found = await lookUpWord(word)
      if (signal.aborted) return
      const { candidates } = found
      unshown.push({
        ...found,
        selections: sensesFromCandidates(candidates),
        checked: candidates.length > 0,
      })
      setProgress({ done: at + 1, total })
      if (unshown.length === WORDS_PER_REFRESH || at + 1 === total) {
        // Appended, since the user may be unticking earlier words meanwhile.
        const added = unshown.splice(0)
        setResults((shown) => [...shown, ...added])
      }
    }
    setProgress(null)
  }

  const toggle = useCallback((toggled: BatchResult) => {
    setResults((all) =>
      all.map((result) => (result === toggled ? { ...result, checked: !result.checked } : result)),
    )
  }, [])

  return { results, progress, lookUp, toggle, clear: () => setResults([]) }
}
