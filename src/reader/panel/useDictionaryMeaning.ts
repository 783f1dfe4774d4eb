import { useCallback, useEffect, useEffectEvent, useMemo } from 'react'
import { recordWordLookup } from '../../db/database'
import { ensureDictReady, isDictReady, lookupWord } from '../../dictionary/dictionaryClient'
import { firstSelectedWord } from '../../dictionary/glossLines'
import { type WordMeaning, wordMeaning } from '../../dictionary/wordMeaning'
import { useLoaded } from '../../ui/useLoaded'

interface DictionaryAnswer {
  loading: boolean
  /** Null when the dictionary doesn't know the word, or there is none. */
  meaning: WordMeaning | null
  /** Given when the dictionary could not answer. */
  retry?: () => void
}

/**
 * What the built-in dictionary says of a selected word; a new `nonce` looks it up again. With `force`
 * but not `enabled`, the lookup runs without being counted for the book.
 */
export function useDictionaryMeaning(
  word: string | null | undefined,
  bookId: number | null | undefined,
  nonce = 0,
  enabled = true,
  force = false,
): DictionaryAnswer {
  const selection = enabled || force ? (word ?? '') : ''
  const key = /\s/.test(selection.trim()) ? '' : firstSelectedWord(selection)
  // biome-ignore lint/correctness/useExhaustiveDependencies: either of them asks for a lookup of its own
  const lookUp = useCallback(
    async (signal: AbortSignal) => {
      if (key && !isDictReady()) await ensureDictReady()
      return key && !signal.aborted ? lookupWord(key) : undefined
    },
    [key, nonce, enabled],
  )
  const { value: result, setValue, retry } = useLoaded(lookUp, 'dictionaryLookup')
  const meaning = useMemo(() => (result ? wordMeaning(key, result) : null), [result, key])

  const countLookup = useEffectEvent(() => {
    if (!enabled || !bookId) return
    // An opening quotation mark can look like an apostrophe.
    recordWordLookup(key.replace(/^'/, ''), bookId).catch((error) =>
      console.warn('[dictionaryLookup]', error),
    )
  })
  useEffect(() => {
    if (result?.primary) countLookup()
  }, [result])

  if (!key || !result) return { loading: Boolean(key), meaning: null }
  if (!result.failed) return { loading: false, meaning }
  return {
    loading: false,
    meaning,
    retry() {
      setValue(undefined)
      retry()
    },
  }
}
