/*
 * Shows what a lookup found as a card, or says that nothing was found and lists near words.
 * Changing between headwords happens here, within the one result, whereas picking a near word
 * starts a new lookup through `onLookUp`. The query is passed on as the inflection, so that
 * examples mark the typed form beside the headword.
 */
import { useState } from 'react'
import { containsHan } from '../../utils/text/containsHan'
import type { DictLookupResult, WordSuggestion } from '../dictionaryClient'
import { definitionsByPos } from '../glossLines'
import { phoneticOf } from '../phoneticOf'
import { DictionaryEntryBody } from './DictionaryEntryBody'
import { DictionaryEntryHeader } from './DictionaryEntryHeader'
import { SuggestionList } from './WordLists'

interface LookupResultProps {
  query: string
  result: DictLookupResult
  /** Near words, for a query that was not found. */
  suggestions: WordSuggestion[]
  onLookUp: (word: string) => void
}

/** Opens with the first headword found, which is the typed form itself whenever that has an entry. */
export function LookupResult({ query, result, suggestions, onLookUp }: LookupResultProps) {
  const { allEntries } = result
  // Unset until a headword is clicked. A new lookup passes through 'lookingUp', which unmounts
  // this component, so no choice outlives its result.
  const [activeHeadword, setActiveHeadword] = useState<string>()
  // Undefined only when there are no entries at all.
  const shown = allEntries.find(({ headword }) => headword === activeHeadword) ?? allEntries[0]
  const word = shown?.headword ?? query
  // The typed form's sound stands in when the headword has none. Without an entry, `word` is the
  // query itself; if that has a sound, the card shows just its header, and the notice that nothing
  // was found still follows.
  const phonetic = phoneticOf(word, result) || phoneticOf(query, result)

  return (
    <>
      {(shown || phonetic) && (
        <article className="card">
          <DictionaryEntryHeader
            word={word}
            phonetic={phonetic}
            candidateHeadwords={allEntries.map(({ headword }) => headword)}
            onChipClick={setActiveHeadword}
          />
          {shown && (
            <DictionaryEntryBody
              word={word}
              entry={shown.entry}
              posGroups={definitionsByPos(shown.entry)}
              inflection={query}
            />
          )}
        </article>
      )}
      {!shown && (
        <>
          <div className="state dict-missing" role="status">
            <h2>未找到「{query}」</h2>
            {containsHan(query) ? (
              <p>
                <span className="phrase">中文释义覆盖有限，</span>
                <span className="phrase">也可试试直接输入英文单词</span>
              </p>
            ) : (
              suggestions.length > 0 && <p>以下相近词供参考</p>
            )}
          </div>
          <SuggestionList suggestions={suggestions} onPick={onLookUp} />
        </>
      )}
    </>
  )
}
