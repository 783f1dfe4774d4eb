/*
 * Lists the words of a visit in their order and lets the user jump to one that is still undecided.
 * What became of a word is read from the visit's processed map by id, and that entry both labels
 * the row and disables it. Choosing a row reports its position in the list, not its id, and closes
 * the panel.
 */
import { useLayoutEffect, useMemo, useRef } from 'react'
import type { StagedWord } from '../../db/database'
import { IconButton } from '../../ui/controls/Button'
import { VirtualList } from '../../ui/controls/VirtualList'
import { DialogPanel } from '../../ui/overlays/ModalDialog'
import { formatCount } from '../../utils/text/formatCount'
import type { CardifyVisit } from './cardifyVisit'

interface CardSwitcherPanelProps {
  visit: CardifyVisit
  onSelect: (index: number) => void
  onClose: () => void
}

const CARDIFY_RESULT_LABELS = { card: '已制卡', skip: '已跳过', deleted: '已删除' } as const
const ROW_HEIGHT = 44
const ROWS_ABOVE_CURRENT = 3

/** All words of the visit, with what has become of each. */
export function CardSwitcherPanel({
  visit: { words, index, processed },
  onSelect,
  onClose,
}: CardSwitcherPanelProps) {
  const numbers = useMemo(() => numberRepeatedWords(words), [words])
  const listRef = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    // Leaves three rows visible above the current one: index 10 scrolls to (10 - 3) * 44 = 308.
    // For the first few words the value is zero or negative, which the browser treats as the top.
    // A layout effect does this before the panel is painted.
    listRef.current?.scrollTo({ top: (index - ROWS_ABOVE_CURRENT) * ROW_HEIGHT })
  }, [index])

  function renderEntry({ id, word }: StagedWord, at: number) {
    // Undefined means the word is still undecided, so the row stays enabled and reads 待处理.
    const result = processed.get(id)
    return (
      <button
        type="button"
        className="card-switcher-entry"
        aria-current={at === index}
        disabled={result !== undefined}
        onClick={() => {
          onSelect(at)
          onClose()
        }}
      >
        <span className="t-small muted num">{at + 1}</span>
        <span className="one-line" lang="en">
          {word}
        </span>
        {numbers.has(id) && <span className="badge num">{numbers.get(id)}</span>}
        <small className="t-small" data-result={result}>
          {result ? CARDIFY_RESULT_LABELS[result] : '待处理'}
        </small>
      </button>
    )
  }

  return (
    <DialogPanel label="切换卡片" className="card-switcher" onClose={onClose}>
      <header>
        <h2 className="t-body">切换卡片</h2>
        <span className="t-small muted num">
          剩余 {formatCount(words.length - processed.size)} 个
        </span>
        <IconButton icon="close" size={16} label="关闭卡片列表面板" onClick={onClose} />
      </header>
      <VirtualList
        containerRef={listRef}
        items={words}
        itemHeight={ROW_HEIGHT}
        keyExtractor={({ id }) => id}
        render={renderEntry}
      />
    </DialogPanel>
  )
}

/** Counts through the staged words that share their text with others, by id. */
function numberRepeatedWords(words: StagedWord[]): Map<number, number> {
  // Words are grouped by their exact text, so a difference in case makes a different group.
  const idsByText = new Map<string, number[]>()
  for (const { id, word } of words) idsByText.set(word, [...(idsByText.get(word) ?? []), id])
  const repeated = [...idsByText.values()].filter((ids) => ids.length > 1)
  // If ids 4 and 9 share a text, they get the numbers 1 and 2 in list order. A text that occurs
  // once gets no entry and so no badge.
  return new Map(repeated.flatMap((ids) => ids.map((id, at) => [id, at + 1])))
}
