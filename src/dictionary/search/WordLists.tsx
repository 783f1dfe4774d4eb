/*
 * Two lists of words as rows of buttons, each handing the picked word to `onPick`. An empty list
 * renders nothing, so no bare frame or heading is left behind. The words are React keys and must
 * differ within a list.
 */
import { Icon } from '../../ui/icons/Icon'
import type { WordSuggestion } from '../dictionaryClient'

interface Pickable {
  onPick: (word: string) => void
}

/**
 * A missing `pos` or `gloss` is dropped before joining: "n." alone leaves no stray space.
 */
export function SuggestionList({
  suggestions,
  onPick,
}: Pickable & { suggestions: WordSuggestion[] }) {
  if (suggestions.length === 0) return null
  return (
    <div className="inset-grouped">
      {suggestions.map(({ word, pos, gloss }) => (
        <button key={word} type="button" className="row dict-row" onClick={() => onPick(word)}>
          <b className="one-line" lang="en">
            {word}
          </b>
          <span className="dict-row-gloss one-line t-sub muted">
            {[pos, gloss].filter(Boolean).join(' ')}
          </span>
        </button>
      ))}
    </div>
  )
}

/**
 * Keeps the order it is given, which `readRecentSearches` makes newest first.
 */
export function RecentSearches({ searches, onPick }: Pickable & { searches: string[] }) {
  if (searches.length === 0) return null
  return (
    <section>
      <h2 className="group-label">最近搜索</h2>
      <div className="inset-grouped">
        {searches.map((word) => (
          <button key={word} type="button" className="row dict-row" onClick={() => onPick(word)}>
            <Icon name="clock" size={16} className="muted" />
            <span className="one-line" lang="en">
              {word}
            </span>
          </button>
        ))}
      </div>
    </section>
  )
}
