import { useCallback, useEffect, useEffectEvent, useMemo } from 'react'
import { recordWordLookup } from '../../db/database'
import {
  type DictLookupResult,
  ensureDictReady,
  isDictReady,
  lookupWord,
} from '../../dictionary/dictionaryClient'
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

/** The answer for the word that was tapped last. */
let ahead: { key: string; answer?: DictLookupResult } | undefined

/** Asks for a word that will soon be selected, so that its meaning can be shown at once. */
export async function lookUpAhead(text: string): Promise<void> {
  const key = keyOf(text)
  if (!key || !isDictReady()) return
  const asked: typeof ahead = { key }
  ahead = asked
  const answer = await lookupWord(key)
  if (!answer.failed) asked.answer = answer
}

/**
 * What the built-in dictionary says of a selected word in its sentence; a new `nonce` looks it up again.
 * With `force` but not `enabled`, the lookup runs without being counted for the book.
 */
export function useDictionaryMeaning(
  word: string | null | undefined,
  sentence: string,
  bookId: number | null | undefined,
  nonce = 0,
  enabled = true,
  force = false,
): DictionaryAnswer {
  const key = enabled || force ? keyOf(word ?? '') : ''
  const known = ahead?.key === key ? ahead.answer : undefined
  // biome-ignore lint/correctness/useExhaustiveDependencies: either of them asks for a lookup of its own
  const lookUp = useCallback(
    async (signal: AbortSignal) => {
      if (known) return known
      if (key && !isDictReady()) await ensureDictReady()
      return key && !signal.aborted ? lookupWord(key) : undefined
    },
    [key, nonce, enabled],
  )
  const { value: result, setValue, retry } = useLoaded(lookUp, 'dictionaryLookup', { known })
  const meaning = useMemo(
    () => (result ? wordMeaning(key, result, sentence) : null),
    [result, key, sentence],
  )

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

/** Phrases have no entry. */
function keyOf(selection: string): string {
  return /\s/.test(selection.trim()) ? '' : firstSelectedWord(selection)
}
