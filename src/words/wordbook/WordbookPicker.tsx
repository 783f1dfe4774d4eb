/*
 * Lists the stored wordbooks as buttons in a sheet, followed by one for the default destination
 * and one that leads to a new wordbook. The sheet keeps no choice of its own: the mark follows
 * currentDeckId, so the host has to store what onPick reports and pass it back.
 */
import { getWordbookDecks } from '../../db/database'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { Icon } from '../../ui/icons/Icon'
import { Sheet } from '../../ui/overlays/Sheet'
import { classNames } from '../../utils/classNames'
import type { WordbookChoice } from './NewWordbookForm'
import './wordbook.css'

interface WordbookPickerProps {
  open: boolean
  /** Null for the default destination. */
  currentDeckId: number | null
  defaultLabel: string
  onPick: (wordbook: WordbookChoice | null) => void
  /** The host closes the sheet and opens the form. */
  onNewWordbook: () => void
  onClose: () => void
}

/** The sheet that chooses the deck of a new card. */
export function WordbookPicker({
  open,
  currentDeckId,
  defaultLabel,
  onPick,
  onNewWordbook,
  onClose,
}: WordbookPickerProps) {
  const wordbooks = useLiveStoreQuery(getWordbookDecks, [], [])
  const option = (wordbook: WordbookChoice | null) => {
    // The default row has no wordbook, and `?? null` turns its undefined id into the null that
    // stands for it in currentDeckId. With 3 the wordbook of id 3 is marked, with null the default
    // row.
    const isCurrent = (wordbook?.id ?? null) === currentDeckId
    return (
      <button
        key={wordbook?.id}
        type="button"
        className={classNames('option', !wordbook && 'muted')}
        aria-pressed={isCurrent}
        onClick={() => {
          // The sheet closes after every pick, also when the row was the current one already.
          onPick(wordbook)
          onClose()
        }}
      >
        <span className="one-line">{wordbook?.name ?? defaultLabel}</span>
        {isCurrent && <Icon name="check" size={20} />}
      </button>
    )
  }
  return (
    <Sheet open={open} title="放进哪个词书" className="wordbook-picker" onClose={onClose}>
      <h3>我的词书</h3>
      {wordbooks.length === 0 && <p className="option muted">还没有词书——可在下方新建</p>}
      {wordbooks.map(({ id, name }) => option({ id, name }))}
      <h3>默认落点</h3>
      {option(null)}
      <button type="button" className="option wordbook-new" onClick={onNewWordbook}>
        <Icon name="plus" size={20} />
        新建词书…
      </button>
    </Sheet>
  )
}
