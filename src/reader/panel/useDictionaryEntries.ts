import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import { recordWordLookup } from '../../db/database'
import {
  type DictLookupResult,
  ensureDictReady,
  isDictReady,
  lookupWord,
} from '../../dictionary/dictionaryClient'
import { definitionsByPos, firstSelectedWord, type PosGroup } from '../../dictionary/glossLines'

export interface DictionaryEntries extends Omit<DictLookupResult, 'primary'> {
  loading: boolean
  notFound: boolean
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
  // An answer is shown only with the very lookup that it belongs to.
  const lookup = useMemo(() => ({ key, nonce, enabled }), [key, nonce, enabled])
  const [answer, setAnswer] = useState<{ lookup: typeof lookup; entries: DictionaryEntries }>()

  const countLookup = useEffectEvent(() => {
    if (!enabled || !bookId) return
    recordWordLookup(key, bookId).catch((error) => console.warn('[dictionaryLookup]', error))
  })

  useEffect(() => {
    if (!lookup.key) return
    let isCurrent = true
    const run = async () => {
      if (!isDictReady()) await ensureDictReady()
      if (!isCurrent) return
      const reply = await lookupWord(lookup.key)
      if (!isCurrent) return
      setAnswer({ lookup, entries: toEntries(reply) })
      if (reply.primary) countLookup()
    }
    run()
    return () => {
      isCurrent = false
    }
  }, [lookup])

  if (!key) return selection ? NOT_FOUND : NO_ENTRIES
  return answer?.lookup === lookup ? answer.entries : LOADING
}

function toEntries({ primary, allEntries, pronByHeadword }: DictLookupResult): DictionaryEntries {
  const posGroupsByHeadword = new Map<string, PosGroup[]>()
  for (const { headword, entry } of allEntries) {
    if (!posGroupsByHeadword.has(headword))
      posGroupsByHeadword.set(headword, definitionsByPos(entry))
  }
  return {
    loading: false,
    notFound: !primary && allEntries.length === 0,
    allEntries,
    pronByHeadword,
    posGroupsByHeadword,
  }
}
