/*
 * Shows the headword with its sound, and a row of buttons when the query led to several headwords.
 * It keeps no state: a click goes to the parent, and the `word` that comes back decides which
 * button is pressed.
 */
import { PronounceButton } from '../PronounceButton'
import './dictionaryEntry.css'

interface DictionaryEntryHeaderProps {
  word: string
  /**
   * Comes without slashes, which are added here; an empty string hides them too.
   */
  phonetic: string
  /** All headwords that the query led to, `word` among them. */
  candidateHeadwords: string[]
  /**
   * Gets a headword exactly as it stands in `candidateHeadwords`, so the parent can find it by
   * comparison.
   */
  onChipClick: (headword: string) => void
}

export function DictionaryEntryHeader({
  word,
  phonetic,
  candidateHeadwords,
  onChipClick,
}: DictionaryEntryHeaderProps) {
  return (
    <header>
      <div className="dict-headword">
        <h2 className="t-word" lang="en">
          {word}
        </h2>
        <span className="dict-sound">
          {phonetic && <span className="phonetic">/{phonetic}/</span>}
          <PronounceButton word={word} variant="chip" />
        </span>
      </div>
      {candidateHeadwords.length > 1 && (
        <div className="dict-forms">
          {candidateHeadwords.map((headword) => (
            <button
              key={headword}
              type="button"
              lang="en"
              aria-pressed={headword === word}
              onClick={() => onChipClick(headword)}
            >
              {headword}
            </button>
          ))}
        </div>
      )}
    </header>
  )
}
