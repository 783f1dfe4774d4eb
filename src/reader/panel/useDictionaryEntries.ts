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
  /** Given when the dictionary could not answer. */
  retry?: () => void
  /** The senses of each headword's first entry. */
  posGroupsByHeadword: ReadonlyMap<string, PosGroup[]>
}

const NO_ENTRIES: DictionaryEntries = {
  loading: false,
  allEntries: [],
  pronByHeadword: Object.create(null),
  posGroupsByHeadword: new Map(),
}
const LOADING = { ...NO_ENTRIES, loading: true }

/**
 * The built-in dictionary's entries for a selected word, none for several words. A new `nonce`
 * looks the word up again. Each lookup counts for the book.
 */
export function useDictionaryEntries(
  selection: string,
  bookId: number,
  nonce = 0,
): DictionaryEntries {
  const key = /\s/.test(selection.trim()) ? '' : firstSelectedWord(selection)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same word can be looked up again
  const lookUp = useCallback(
    async (signal: AbortSignal) => {
      if (key && !isDictReady()) await ensureDictReady()
      return key && !signal.aborted ? lookupWord(key) : undefined
    },
    [key, nonce],
  )
  const { value: result, setValue, retry } = useLoaded(lookUp, 'dictionaryLookup')
  const entries = useMemo(() => result && toEntries(result, key), [result, key])

  const countLookup = useEffectEvent(() => {
    // An opening quotation mark can look like an apostrophe.
    recordWordLookup(key.replace(/^'/, ''), bookId).catch((error) =>
      console.warn('[dictionaryLookup]', error),
    )
  })
  useEffect(() => {
    if (result?.primary) countLookup()
  }, [result])

  if (!key) return NO_ENTRIES
  if (!entries) return LOADING
  if (!result?.failed) return entries
  return {
    ...entries,
    retry() {
      setValue(undefined)
      retry()
    },
  }
}

function toEntries(
  { allEntries: found, pronByHeadword }: DictLookupResult,
  key: string,
): DictionaryEntries {
  const allEntries = entriesAsWritten(found, key)
  const posGroupsByHeadword = new Map<string, PosGroup[]>()
  for (const { headword, entry } of allEntries) {
    if (!posGroupsByHeadword.has(headword))
      posGroupsByHeadword.set(headword, mainSensesFirst(entry))
  }
  return { loading: false, allEntries, pronByHeadword, posGroupsByHeadword }
}
