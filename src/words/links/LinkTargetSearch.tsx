/*
 * Turns typed text into a link target, taken from the user's staged excerpts or from the
 * dictionary. The trimmed, lower-cased text goes through a debounced search that asks both sources
 * at once; until there are results to show, the recent excerpts stand in their place. A tap picks
 * a row directly, while Enter is remembered until the results for that very query are there and
 * then picks the first target not yet linked. Excerpts are reported with their id, dictionary
 * words with null.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import {
  getStagedWordsByPrefix,
  getStagedWordsPaged,
  type LinkedWordRef,
  normalizeWord,
  type StagedWord,
} from '../../db/database'
import { ensureDictReady, isDictReady, suggestWords } from '../../dictionary/dictionaryClient'
import type { WordSuggestion } from '../../dictionary/worker/protocol'
import { BareButton } from '../../ui/controls/Button'
import { SearchField } from '../../ui/controls/TextField'
import { useLoaded } from '../../ui/useLoaded'
import { boldWordInText } from '../../utils/text/textMarks'
import { useDelayedFlag } from '../../utils/useDelayedFlag'
import { formOf, sentenceOf } from '../stagedWordText'
import { useDebouncedSearch } from '../useDebouncedSearch'
import { groupByWord } from './linkPicker'

interface LinkTargetProps {
  selfWord: string
  /** The links that the chosen type has already. */
  linked: LinkedWordRef[]
  /** A dictionary word comes without an id. */
  onPick: (word: string, toId: number | null) => void
}

const LINK_SEARCH_DEBOUNCE_MS = 250
const LINK_SEARCH_INDICATOR_DELAY_MS = 200
const RECENT_EXCERPTS_LIMIT = 30
const FOUND_EXCERPTS_LIMIT = 40
const EXCERPT_GROUP_PREVIEW_ROWS = 3

/** Finds the word to link among the staged words and in the dictionary. */
export function LinkTargetSearch(props: LinkTargetProps) {
  const [text, setText] = useState('')
  const { value: recent } = useLoaded(readRecentExcerpts, 'linkTargetSearch')
  const query = text.trim().toLowerCase()
  const { found, searching } = useDebouncedSearch(
    query,
    (term) => searchTargets(term, props.selfWord),
    LINK_SEARCH_DEBOUNCE_MS,
  )
  // The searching hint waits for this delay, so a quick answer does not make it flash.
  const isSlow = useDelayedFlag(searching, LINK_SEARCH_INDICATOR_DELAY_MS)
  const isEmpty = !found?.result.saved.length && !found?.result.suggestions?.length
  // Hits for an earlier query stay on screen while the next one runs, which keeps the list from
  // blinking: those for "run" remain while "runs" is searched. An earlier empty result is dropped
  // instead, or "no match" would be shown for a query that has no answer yet.
  const results = found && (found.query === query || !isEmpty) ? found.result : null
  const linkedWords = new Set(props.linked.map(({ word }) => normalizeWord(word)))

  // An effect event sees the current props and linkedWords without making them dependencies, so a
  // new links array does not run the effect again.
  const pickFirst = useEffectEvent(({ saved, suggestions }: LinkTargets) => {
    const linkedIds = new Set(props.linked.map(({ toId }) => toId))
    for (const records of groupByWord(saved, props.selfWord)) {
      // Links are compared by excerpt id here, so a word that is linked through one excerpt can
      // still be picked through another. With id 4 linked and records 4 and 7, Enter takes 7.
      const record = records.find(({ id }) => !linkedIds.has(id))
      if (record) return props.onPick(record.word, record.id)
    }
    const hit = suggestions?.find(({ word }) => !linkedWords.has(normalizeWord(word)))
    if (hit) props.onPick(hit.word, null)
  })
  /** Enter can come before its results. */
  const [enteredQuery, setEnteredQuery] = useState<string>()
  // Both orders work: Enter after the results changes enteredQuery, and results after Enter change
  // found. The remembered query is cleared along with the pick, so one Enter cannot pick twice.
  useEffect(() => {
    if (!found || found.query !== enteredQuery) return
    setEnteredQuery(undefined)
    pickFirst(found.result)
  }, [found, enteredQuery])

  return (
    <>
      <form
        className="add-link-field"
        onSubmit={(event) => {
          event.preventDefault()
          setEnteredQuery(query)
        }}
      >
        <SearchField
          autoFocus
          placeholder="搜索我的摘录或词典…"
          value={text}
          onChange={(next) => {
            setText(next)
            // Typing on after Enter takes the pending pick back.
            setEnteredQuery(undefined)
          }}
        />
        {isSlow && <output className="t-small muted">搜索中…</output>}
      </form>
      <div className="add-link-results">
        {!results && recent && <StagedWordGroups words={recent} {...props} />}
        {results && (
          <>
            <h3>我的摘录</h3>
            {results.saved.length > 0 ? (
              <StagedWordGroups words={results.saved} {...props} />
            ) : (
              <p>我的摘录无匹配</p>
            )}
            <h3>词典</h3>
            {results.suggestions?.map(({ word, pos, gloss }) => (
              <BareButton
                key={word}
                className="add-link-suggestion"
                disabled={linkedWords.has(normalizeWord(word))}
                onClick={() => props.onPick(word, null)}
              >
                <b lang="en">{word}</b>
                <span className="one-line t-small muted">
                  {pos} {gloss}
                </span>
              </BareButton>
            ))}
            {!results.suggestions && <p>词典加载失败</p>}
            {results.suggestions?.length === 0 && <p>词典无匹配</p>}
            {isEmpty && <p className="add-link-none">无匹配词条</p>}
          </>
        )}
      </div>
    </>
  )
}

function readRecentExcerpts(): Promise<StagedWord[]> {
  // A failed read counts as an empty list, so the search stays usable without the recent excerpts.
  return getStagedWordsPaged(0, RECENT_EXCERPTS_LIMIT).catch(() => [])
}

interface LinkTargets {
  saved: StagedWord[]
  /** Null when the dictionary cannot be used. */
  suggestions: WordSuggestion[] | null
}

async function searchTargets(query: string, selfWord: string): Promise<LinkTargets> {
  // A failed load is swallowed here because readiness is tested again below. Still not ready gives
  // null, which is shown as a load failure; an empty array is shown as no match.
  if (!isDictReady()) await ensureDictReady().catch(() => {})
  // Each lookup catches its own error, since one rejection would make Promise.all lose the other
  // source's hits too.
  const [saved, suggestions] = await Promise.all([
    getStagedWordsByPrefix(query, FOUND_EXCERPTS_LIMIT).catch(() => []),
    isDictReady() ? suggestWords(query).catch(() => []) : null,
  ])
  // Keeps the word from being offered as a link to itself. The saved excerpts pass unfiltered, and
  // groupByWord receives selfWord when they are drawn or picked.
  const self = normalizeWord(selfWord)
  return {
    saved,
    suggestions: suggestions?.filter(({ word }) => normalizeWord(word) !== self) ?? null,
  }
}

function StagedWordGroups({
  words,
  selfWord,
  ...props
}: LinkTargetProps & { words: StagedWord[] }) {
  const groups = groupByWord(words, selfWord)
  if (groups.length === 0) return <p>我的摘录暂无词条</p>
  return groups.map((records) => (
    <StagedWordGroup key={records[0]!.id} records={records} {...props} />
  ))
}

function StagedWordGroup({
  records,
  linked,
  onPick,
}: Omit<LinkTargetProps, 'selfWord'> & { records: StagedWord[] }) {
  const [expanded, setExpanded] = useState(false)
  // Five records show three rows and "+2". With three or fewer the number is zero or below, and
  // the label is left out.
  const hiddenCount = records.length - EXCERPT_GROUP_PREVIEW_ROWS
  return (
    <div className="add-link-group">
      <button type="button" aria-expanded={expanded} onClick={() => setExpanded(!expanded)}>
        <b lang="en">{records[0]!.word}</b>
        <span className="t-small muted">{records.length} 条</span>
        {hiddenCount > 0 && <small>{expanded ? '收起' : `+${hiddenCount}`}</small>}
      </button>
      {records.slice(0, expanded ? undefined : EXCERPT_GROUP_PREVIEW_ROWS).map((record) => {
        // Only the excerpt with this very id is disabled; its siblings in the group stay open to a
        // link. A link without an id marks no row here.
        const isLinked = linked.some(({ toId }) => toId === record.id)
        return (
          <BareButton
            key={record.id}
            disabled={isLinked}
            onClick={() => onPick(record.word, record.id)}
          >
            <span className="add-link-sentence" lang="en">
              {boldWordInText(sentenceOf(record) || `《${record.bookTitle}》`, formOf(record))}
            </span>
            {isLinked && <small>已关联</small>}
          </BareButton>
        )
      })}
    </div>
  )
}
