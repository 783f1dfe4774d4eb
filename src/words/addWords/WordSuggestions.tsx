/*
 * Searches the dictionary for the typed term after a short pause and offers the first few matches
 * as buttons. The search hook wraps its answer in found, so "no answer yet", "dictionary
 * unavailable" (a null result) and "no match" (an empty list) stay distinct and each gets its own
 * display. Picking and retrying are left to the parent.
 */
import { ensureDictReady, suggestWords } from '../../dictionary/dictionaryClient'
import { Button } from '../../ui/controls/Button'
import { StateMessage } from '../../ui/controls/StateMessage'
import { useDelayedFlag } from '../../utils/useDelayedFlag'
import { useDebouncedSearch } from '../useDebouncedSearch'

interface WordSuggestionsProps {
  term: string
  /**
   * Holds lower-case words, since the lookup below lowers the case first. Without a set, the
   * suggestions appear without the badge.
   */
  knownWords: ReadonlySet<string> | null | undefined
  onPick: (word: string) => void
  /** Asked when the dictionary can't be used; another `key` searches again. */
  onRetry: () => void
}

const SUGGESTION_DELAY_MS = 160
const WAITING_DELAY_MS = 200
const SUGGESTION_COUNT = 6

/** The dictionary's words for what is being typed. */
export function WordSuggestions({ term, knownWords, onPick, onRetry }: WordSuggestionsProps) {
  const { found, searching } = useDebouncedSearch(term, findSuggestions, SUGGESTION_DELAY_MS)
  // The wait message is for a search with nothing to show yet, and its delay keeps quick answers
  // from flashing a spinner.
  const isSlow = useDelayedFlag(searching && !found, WAITING_DELAY_MS)

  if (!found) return isSlow && <DictionaryWait />
  // This test must come before the length check, because the result is null here and not an empty
  // list.
  if (!found.result) {
    return (
      <StateMessage kind="error" title="词典加载失败，请重试">
        <Button small onClick={onRetry}>
          重试
        </Button>
      </StateMessage>
    )
  }
  if (found.result.length === 0) {
    return (
      <p className="add-words-waiting t-sub muted" role="status">
        无匹配词
      </p>
    )
  }
  return (
    <div className="page-body column add-words-list">
      <div className="inset-grouped">
        {found.result.slice(0, SUGGESTION_COUNT).map(({ word, pos, gloss }) => (
          <button key={word} type="button" className="row" onClick={() => onPick(word)}>
            <b lang="en">{word}</b>
            <span className="row-main one-line t-sub muted">
              {pos} {gloss}
            </span>
            {knownWords?.has(word.toLowerCase()) && (
              <span className="badge badge-ok">已在词书</span>
            )}
          </button>
        ))}
      </div>
    </div>
  )
}

export function DictionaryWait() {
  return (
    <p className="add-words-waiting t-sub muted" role="status">
      <i className="spinner" />
      正在查词典…
    </p>
  )
}

/** Null when the dictionary can't be used. */
async function findSuggestions(term: string) {
  // Readiness is awaited first, so suggestWords isn't called when the dictionary failed to load.
  return (await ensureDictReady()) ? suggestWords(term) : null
}
