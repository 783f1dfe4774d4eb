/*
 * Takes a pasted list through two steps that share one button: look the words up, then add the
 * ticked ones to the wordbook. The text is split into words as it changes, useBatchLookup turns
 * those words into result rows with ready-made senses, and useAddWords writes the chosen rows as
 * cards. The state of the lookup decides what the button does, so there is no separate step
 * variable. Changing the text throws the rows away, since they belong to the old list.
 */
import { memo, useMemo, useState } from 'react'
import { Banner } from '../../ui/controls/Banner'
import { Button } from '../../ui/controls/Button'
import { Checkbox } from '../../ui/controls/Checkbox'
import { ProgressBar } from '../../ui/controls/Progress'
import { VirtualList } from '../../ui/controls/VirtualList'
import { Icon } from '../../ui/icons/Icon'
import { formatCount } from '../../utils/text/formatCount'
import type { WordbookChoice } from '../wordbook/NewWordbookForm'
import { useAddWords } from './useAddWords'
import { type BatchResult, useBatchLookup } from './useBatchLookup'
import { joinGlosses, splitWordList } from './wordList'

const PLACEHOLDER = '每行一个单词，也支持逗号 / 分号分隔\n例：abandon, aberrant, abstract'

const ROW_HEIGHT = 52

/** A pasted list of words, each added with its first sense of every part of speech. */
export function BatchWords({ wordbook }: { wordbook: WordbookChoice }) {
  const [text, setText] = useState('')
  const { results, progress, lookUp, toggle, clear } = useBatchLookup()
  const { adding, add } = useAddWords(wordbook.id)
  const words = useMemo(() => splitWordList(text), [text])
  // A row can be ticked and still have no selections, when its candidates hold no definition. Such
  // a row is left out here, so the count on the button may be lower than the number of ticks.
  const entries = results.filter(({ checked, selections }) => checked && selections.length > 0)
  const missingCount = results.filter(({ candidates }) => candidates.length === 0).length

  // Dropping the rows sends mainAction back to the lookup step. The text area is disabled while a
  // lookup runs, so typing can't clear rows that are still arriving.
  function type(typed: string) {
    setText(typed)
    clear()
  }

  async function addEntries() {
    // The entries are those of the render in which the button was pressed, so ticks changed while
    // cards are being made don't affect them. After a failure, add resolves to false and both text
    // and rows stay for another try.
    if (await add(entries, `已添加 ${formatCount(entries.length)} 个词到「${wordbook.name}」`))
      type('')
  }

  function mainAction() {
    // Progress has to be tested before the rows: they arrive in steps, and after the first step
    // the button would otherwise offer to add an unfinished list.
    if (progress) return { children: '查询中…', disabled: true }
    if (results.length === 0) {
      // Refusing an empty list also keeps progress.total above zero, which the progress bar
      // divides by.
      return { children: '查询词典', disabled: words.length === 0, onClick: () => lookUp(words) }
    }
    const disabled = adding || entries.length === 0
    return { children: `添加 ${formatCount(entries.length)} 个词`, disabled, onClick: addEntries }
  }

  return (
    <>
      <div className="add-words-field column">
        <textarea
          className="input input-lines"
          aria-label="单词列表"
          placeholder={PLACEHOLDER}
          rows={4}
          spellCheck={false}
          disabled={progress !== null || adding}
          value={text}
          onChange={({ target }) => type(target.value)}
        />
        {!progress && results.length === 0 && words.length > 0 && (
          <p className="t-sub muted">共 {formatCount(words.length)} 个词待查询（自动去重）</p>
        )}
        {progress && (
          <div className="add-words-progress t-small muted num">
            <ProgressBar label="查询进度" value={progress.done / progress.total} />
            已查 {progress.done}/{progress.total}
          </div>
        )}
      </div>
      <div className="add-words-results">
        {missingCount > 0 && (
          <Banner tone="warning">
            <Icon name="warning" size={16} />
            {formatCount(missingCount)} 个词词典无收录，将跳过
          </Banner>
        )}
        <VirtualList
          items={results}
          itemHeight={ROW_HEIGHT}
          keyExtractor={({ word }) => word}
          render={(result) => <ResultRow result={result} onToggle={toggle} />}
        />
      </div>
      <div className="dock">
        <Button block variant="primary" {...mainAction()} />
      </div>
    </>
  )
}

interface ResultRowProps {
  result: BatchResult
  onToggle: (result: BatchResult) => void
}

/**
 * Toggling replaces one result object and keeps the others, and onToggle is stable, so memo lets
 * the untouched rows skip rendering.
 */
const ResultRow = memo(function ResultRow({ result, onToggle }: ResultRowProps) {
  const isMissing = result.candidates.length === 0
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the check box is inside
    <label className="row add-words-result" data-missing={isMissing ? '' : undefined}>
      <Checkbox checked={result.checked} disabled={isMissing} onChange={() => onToggle(result)} />
      <b className="one-line" lang="en">
        {result.word}
      </b>
      <span className="row-main one-line t-sub">
        {isMissing ? '词典无收录' : joinGlosses(result.candidates)}
      </span>
    </label>
  )
})
