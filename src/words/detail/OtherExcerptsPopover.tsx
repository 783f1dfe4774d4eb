/*
 * Shows a count button which opens a dialog with the other saved sentences of a word. The list
 * comes from the caller, is stripped of the current record, and decides whether there is a button
 * at all. Inside the dialog a tap unfolds a sentence, and a second tap folds it again.
 */
import { useState } from 'react'
import type { StagedWord } from '../../db/database'
import { IconButton } from '../../ui/controls/Button'
import { Icon } from '../../ui/icons/Icon'
import { DialogPanel } from '../../ui/overlays/ModalDialog'
import { underlineWordInText } from '../../utils/text/textMarks'
import { sentenceOf } from '../stagedWordText'
import { formatRecentDate } from './recentDate'
import './otherExcerpts.css'

interface OtherExcerptsPopoverProps {
  siblings: StagedWord[]
  currentId: number
  /** The text to underline in each sentence. */
  highlight?: string
}

/** A button that opens the other sentences in which the word was saved; nothing without any. */
export function OtherExcerptsPopover({
  siblings,
  currentId,
  highlight = '',
}: OtherExcerptsPopoverProps) {
  const [open, setOpen] = useState(false)
  // Holding a single id means that opening one sentence folds the one before.
  const [expandedId, setExpandedId] = useState<number>()
  // The list may hold the current record too: three siblings including it give a count of two.
  const others = siblings.filter(({ id }) => id !== currentId)
  const close = () => setOpen(false)
  // Comes after the hooks, which React needs in the same order on every render, as the list can
  // fill later.
  if (others.length === 0) return null

  return (
    <>
      <button
        type="button"
        className="other-excerpts-button t-sub"
        aria-label="查看该词其他摘录"
        onClick={() => {
          // Set at each opening, so nothing unfolded earlier is kept: a lone excerpt starts
          // unfolded, several start as single lines.
          setExpandedId(others.length === 1 ? others[0]!.id : undefined)
          setOpen(true)
        }}
      >
        该词还有 {others.length} 处摘录
        <Icon name="chevron" size={16} />
      </button>
      {open && (
        <DialogPanel label="其他摘录" className="other-excerpts" onClose={close}>
          <header>
            <h2 className="t-lead">其他摘录</h2>
            <IconButton icon="close" size={20} label="关闭其他摘录" onClick={close} />
          </header>
          <div className="dialog-body">
            {others.map((other) => (
              <button
                key={other.id}
                type="button"
                aria-expanded={other.id === expandedId}
                onClick={() => setExpandedId(other.id === expandedId ? undefined : other.id)}
              >
                {other.createdAt > 0 && (
                  <span className="t-small muted">{formatRecentDate(other.createdAt)}</span>
                )}
                <span lang="en" className={other.id === expandedId ? undefined : 'one-line sec'}>
                  {underlineWordInText(sentenceOf(other), highlight, 'var(--text-sec)')}
                </span>
              </button>
            ))}
          </div>
        </DialogPanel>
      )}
    </>
  )
}
