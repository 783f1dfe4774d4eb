/*
 * A chip that shows and changes whether a word is highlighted in its book, taking all its records
 * there together. A tap shows at once and is taken back if the write fails.
 */
import { useState } from 'react'
import { type StagedWord, setHighlightInReaderForWord } from '../../db/database'
import { Chip } from '../../ui/controls/Chip'
import { Icon } from '../../ui/icons/Icon'
import { showToast } from '../../ui/overlays/useToast'

interface HighlightSwitchProps {
  word: StagedWord
  /** Empty until they are read. */
  siblings: StagedWord[]
}

/** Whether the reader marks the word in its book. */
export function HighlightSwitch({ word, siblings }: HighlightSwitchProps) {
  const [chosen, setChosen] = useState<boolean>()
  const records = siblings.length > 0 ? siblings : [word]
  // One marked record is enough, and a record without the flag counts as marked. The user's own
  // choice outranks both.
  const on = chosen ?? records.some(({ highlightInReader }) => highlightInReader !== false)

  function toggle() {
    setChosen(!on)
    setHighlightInReaderForWord(word.bookId, word.word, !on).catch(() => {
      setChosen(undefined)
      showToast('操作失败', { tone: 'error' })
    })
  }

  return (
    <Chip selected={on} onClick={toggle}>
      <Icon name={on ? 'eye' : 'eye-off'} size={16} />
      {on ? '高亮中' : '已关闭'}
    </Chip>
  )
}
