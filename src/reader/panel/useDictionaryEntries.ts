import { useCallback, useEffect, useEffectEvent, useMemo } from 'react'
import { recordWordLookup } from '../../db/database'
import {
  type DictLookupResult,
  ensureDictReady,
  isDictReady,
  lookupWord,
} from '../../dictionary/dictionaryClient'
import {
  entriesAsWritten,
  firstSelectedWord,
  mainSensesFirst,
  type PosGroup,
} from '../../dictionary/glossLines'
import { useLoaded } from '../../ui/useLoaded'

export interface DictionaryEntries extends Omit<DictLookupResult, 'primary' | 'failed'> {
  loading: boolean
  notFound: boolean
  /** Given when the dictionary could not answer. */
  retry?: () => void
  /** The senses of each headword's first entry. */
  posGroupsByHeadword: ReadonlyMap<string, PosGroup[]>
}

const NO_ENTRIES: DictionaryEntries = {
  loading: false,
  notFound: false,
  allEntries: [],
  pronByHeadword: Object.create(null),
  posGroupsByHeadword: new Map(),
}
const LOADING = { ...NO_ENTRIES, loading: true }
const NOT_FOUND = { ...NO_ENTRIES, notFound: true }

/**
 * The built-in dictionary's entries for a selected word; a new `nonce` looks it up again. With
 * `force` but not `enabled`, the lookup runs without being counted for the book.
 */
export function useDictionaryEntries(
  word: string | null | undefined,
  bookId: number | null | undefined,
  nonce = 0,
  enabled = true,
  force = false,
): DictionaryEntries {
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
  const entries = useMemo(() => result && toEntries(result, key), [result, key])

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

  if (!key) return selection ? NOT_FOUND : NO_ENTRIES
  if (!entries) return LOADING
  if (!result?.failed) return entries
  return {
    ...entries,
    notFound: false,
    retry() {
      setValue(undefined)
      retry()
    },
  }
}

function toEntries(
  { primary, allEntries: found, pronByHeadword }: DictLookupResult,
  key: string,
): DictionaryEntries {
  const allEntries = entriesAsWritten(found, key)
  const posGroupsByHeadword = new Map<string, PosGroup[]>()
  for (const { headword, entry } of allEntries) {
    if (!posGroupsByHeadword.has(headword))
      posGroupsByHeadword.set(headword, mainSensesFirst(entry))
  }
  return {
    loading: false,
    notFound: !primary && allEntries.length === 0,
    allEntries,
    pronByHeadword,
    posGroupsByHeadword,
  }
}
