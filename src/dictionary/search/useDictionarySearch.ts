import { useEffect, useState } from 'react'
import { containsHan } from '../../utils/text/containsHan'
import {
  type DictLookupResult,
  ensureDictReady,
  isDictReady,
  lookupWord,
  suggestWords,
  type WordSuggestion,
} from '../dictionaryClient'
import { addRecentSearch, readRecentSearches } from './recentSearches'

/** One action of the user; its identity ties the answers to it. */
interface Search {
  query: string
  /** Looked up as a word, not only typed. */
  isSubmitted: boolean
}

interface Answer {
  search: Search
  result?: DictLookupResult
  suggestions: WordSuggestion[]
}

export type SearchView =
  | { kind: 'loading' | 'failed' | 'lookingUp' }
  | { kind: 'idle'; recent: string[] }
  | { kind: 'typing'; isMatching: boolean; suggestions: WordSuggestion[] }
  | { kind: 'result'; result: DictLookupResult; suggestions: WordSuggestion[] }

/** From the last keystroke to the suggestions. */
const SUGGEST_DEBOUNCE_MS = 250

/** What the search screen shows. A search made before the dictionary is ready waits for it. */
export function useDictionarySearch() {
  const [status, retry] = useDictionaryStatus()
  const [search, setSearch] = useState<Search>({ query: '', isSubmitted: false })
  const [answer, setAnswer] = useState<Answer>()
  const [recent, setRecent] = useState(readRecentSearches)

  useEffect(() => {
    if (status !== 'ready' || !search.query.trim()) return
    let isCurrent = true
    const suggest = async (result?: DictLookupResult) => {
      const suggestions = await suggestWords(search.query)
      if (isCurrent) setAnswer({ search, result, suggestions })
    }
    const lookUp = async () => {
      const result = await lookupWord(search.query)
      if (result.allEntries.length === 0) return suggest(result)
      if (!isCurrent) return
      setAnswer({ search, result, suggestions: [] })
      addRecentSearch(search.query)
      setRecent(readRecentSearches())
    }
    if (search.isSubmitted) void lookUp()
    const timer = search.isSubmitted ? undefined : setTimeout(suggest, SUGGEST_DEBOUNCE_MS)
    return () => {
      isCurrent = false
      clearTimeout(timer)
    }
  }, [status, search])

  return {
    query: search.query,
    view: status === 'ready' ? viewOf(search, answer, recent) : { kind: status },
    retry() {
      retry()
      // A new search, so that the answer that failed no longer counts.
      setSearch({ ...search })
    },
    setQuery(query: string) {
      setSearch({ query, isSubmitted: false })
      if (!query.trim()) setAnswer(undefined)
    },
    lookUp(word: string) {
      if (!word.trim()) return
      setSearch({ query: word.trim(), isSubmitted: true })
      if (status === 'failed') retry()
    },
  }
}

function viewOf(search: Search, answer: Answer | undefined, recent: string[]): SearchView {
  if (!search.query.trim()) return { kind: 'idle', recent }
  const isAnswered = answer?.search === search
  // The last suggestions stay while the next are on their way, so the list doesn't flicker.
  const suggestions = answer?.suggestions ?? []
  // A Chinese term leads to the words of the list, and has no entry of its own.
  const isListShown = !search.isSubmitted || (containsHan(search.query) && suggestions.length > 0)
  if (isListShown) return { kind: 'typing', isMatching: !isAnswered, suggestions }
  if (!isAnswered || !answer.result) return { kind: 'lookingUp' }
  if (answer.result.failed) return { kind: 'failed' }
  return { kind: 'result', result: answer.result, suggestions }
}

function useDictionaryStatus() {
  const [status, setStatus] = useState<'loading' | 'ready' | 'failed'>(
    isDictReady() ? 'ready' : 'loading',
  )
  useEffect(() => {
    if (status !== 'loading') return
    void ensureDictReady().then((isReady) => setStatus(isReady ? 'ready' : 'failed'))
  }, [status])
  return [status, () => setStatus('loading')] as const
}
