/*
 * Looks words up in groups and publishes the rows as each group is answered, so a long list fills
 * in gradually. Each row carries the senses it would be added with and a tick that the user can
 * change. An abort signal, raised on unmount, stops the loop between groups.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import type { SenseSelection } from '../../db/database'
import { ensureDictReady } from '../../dictionary/dictionaryClient'
import type { LookedUpWord } from '../../dictionary/senseCandidates'
import { showToast } from '../../ui/overlays/useToast'
import { CLEAR_OF_FIELD } from './useAddWords'
import { lookUpWord, sensesFromCandidates } from './wordList'

export interface BatchResult extends LookedUpWord {
  selections: SenseSelection[]
  checked: boolean
}

/** Asked for together, since waiting for each answer in turn takes many times as long. */
const WORDS_PER_STEP = 200

/** Looks a list of words up, step by step. `progress` is null while nothing runs. */
export function useBatchLookup() {
  const [results, setResults] = useState<BatchResult[]>([])
  const [progress, setProgress] = useState<{ done: number; total: number } | null>(null)
  const running = useRef<AbortController>(null)
  useEffect(() => () => running.current?.abort(), [])

  // Rows are appended and not reset, so the caller must clear old results before a second run or
  // they will appear twice.
  async function lookUp(words: string[]) {
    running.current = new AbortController()
    const { signal } = running.current
    const total = words.length
    setProgress({ done: 0, total })
    if (!(await ensureDictReady())) {
      if (!signal.aborted) showToast('词典加载失败，请重试', { ...CLEAR_OF_FIELD, tone: 'error' })
      return setProgress(null)
    }
    // With 450 words, the steps start at 0, 200 and 400, and the reported progress is 200, 400 and
    // 450.
    for (let done = 0; done < total; done += WORDS_PER_STEP) {
      // Promise.all keeps the order of the list. Since lookUpWord turns a failure into a word
      // without candidates, one bad word doesn't reject its whole group.
      const found = await Promise.all(words.slice(done, done + WORDS_PER_STEP).map(lookUpWord))
      if (signal.aborted) return
      const added = found.map((word) => ({
        ...word,
        selections: sensesFromCandidates(word.candidates),
        checked: word.candidates.length > 0,
      }))
      // Appended, since the user may be unticking earlier words meanwhile.
      setResults((shown) => [...shown, ...added])
      setProgress({ done: done + found.length, total })
    }
    setProgress(null)
  }

  // Rows are matched by identity, so an object that has already been replaced changes nothing.
  const toggle = useCallback((toggled: BatchResult) => {
    setResults((all) =>
      all.map((result) => (result === toggled ? { ...result, checked: !result.checked } : result)),
    )
  }, [])

  return { results, progress, lookUp, toggle, clear: () => setResults([]) }
}
