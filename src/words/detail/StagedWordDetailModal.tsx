/*
 * Shows a staged word in a dialog with its sentence, definitions, note, links and actions. The
 * outer component decides what is drawn and keeps the last word while the dialog leaves; the inner
 * one reads siblings and annotations for that word. Those siblings feed both the highlight switch
 * and the list of other excerpts. Actions are handed to the caller, except deletion and
 * highlighting, which write to the database here.
 */
import { useState } from 'react'
import {
  deleteStagedWord,
  isMarkedInReader,
  type StagedWord,
  setHighlightInReaderForWord,
} from '../../db/database'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { Button } from '../../ui/controls/Button'
import { Chip } from '../../ui/controls/Chip'
import { Icon } from '../../ui/icons/Icon'
import { ConfirmDialog } from '../../ui/overlays/ConfirmDialog'
import { DialogPanel } from '../../ui/overlays/ModalDialog'
import { useLeaving } from '../../ui/overlays/useLeaving'
import { showToast } from '../../ui/overlays/useToast'
import { underlineWordInText } from '../../utils/text/textMarks'
import { LinkList } from '../links/LinkList'
import { openLinkedWord } from '../links/openLinkedWord'
import { NO_ANNOTATIONS, readAnnotations } from '../links/wordAnnotations'
import { formOf, sentenceOf } from '../stagedWordText'
import { DefinitionList } from './DefinitionList'
import { OtherExcerptsPopover } from './OtherExcerptsPopover'
import { useSiblings } from './useSiblings'
import { WordHeading } from './WordHeading'
import './stagedWordDetail.css'

type WordAction = (word: StagedWord) => void

interface StagedWordDetailModalProps {
  /** Null closes the modal. */
  word: StagedWord | null
  /**
   * Called when the user closes the dialog, and also after a successful deletion.
   */
  onClose: () => void
  /** The user opened a linked word. */
  onOpenWord: WordAction
  /**
   * These three are optional, and a missing one leaves out its button. A word with a `cardId`
   * offers the deck, one without it offers making a card, so those two never stand together.
   */
  onEdit?: WordAction
  onCardify?: WordAction
  onGoDeck?: WordAction
  /** Read-only: no highlight switch and no actions. */
  peek?: boolean
}

const LEAVE_MS = 220

/** Everything that is known of one staged word. */
export function StagedWordDetailModal({ word, ...props }: StagedWordDetailModalProps) {
  // The word stays in the modal while that fades.
  const [shown, setShown] = useState(word)
  // Setting state while rendering makes React render again at once, before the old word is
  // painted. The comparison stops the loop, and a null `word` leaves the last one in place.
  if (word && word !== shown) setShown(word)
  const { drawn } = useLeaving(word !== null, LEAVE_MS)
  // `shown` is null until a first word arrives, and there is nothing to draw before that.
  if (!drawn || !shown) return null
  return (
    <DialogPanel
      open={word !== null}
      label={shown.word}
      className="word-detail"
      onClose={props.onClose}
    >
      <WordDetail key={shown.id} word={shown} {...props} />
    </DialogPanel>
  )
}

/**
 * The caller keys this by word id, so following a link mounts a new one: an open confirmation or a
 * highlight choice does not pass to the next word.
 */
function WordDetail({
  word,
  onClose,
  onOpenWord,
  onEdit,
  onCardify,
  onGoDeck,
  peek = false,
}: StagedWordDetailModalProps & { word: StagedWord }) {
  const siblings = useSiblings(word)
  // A failed read gives the same empty value as the time before reading, so the note and links are
  // just absent.
  const { note, links, pairNotes } = useLiveStoreQuery(
    () => readAnnotations(word).catch(() => NO_ANNOTATIONS),
    [word.id],
    NO_ANNOTATIONS,
  )
  const [confirming, setConfirming] = useState(false)
  const sentence = sentenceOf(word)

  function remove() {
    // The question closes at once, without waiting for the deletion.
    setConfirming(false)
    // The dialog closes only on success; after a failure the word stays on view beneath the
    // message.
    deleteStagedWord(word.id).then(onClose, () => showToast('删除失败', { tone: 'error' }))
  }

  // Gives undefined without a handler, which React draws as nothing.
  const action = (label: string, run?: WordAction) =>
    run && (
      <Button small onClick={() => run(word)}>
        {label}
      </Button>
    )

  return (
    <>
      <div className="dialog-body">
        <header>
          <WordHeading word={word.word} phonetic={word.phonetic} />
          {!peek && <HighlightSwitch word={word} siblings={siblings} />}
        </header>
        <p className="word-detail-book t-small muted">
          <Icon name="book" size={16} />
          <span className="one-line">《{word.bookTitle}》</span>
        </p>
        <p className="word-detail-sentence" lang={sentence ? 'en' : undefined}>
          {sentence ? (
            underlineWordInText(sentence, formOf(word), 'var(--text-sec)')
          ) : (
            <span className="t-sub muted">无上下文记录</span>
          )}
        </p>
        <OtherExcerptsPopover siblings={siblings} currentId={word.id} highlight={formOf(word)} />
        <DefinitionList word={word} />
        {note && (
          <section>
            <h3>笔记</h3>
            <p className="word-detail-note t-body">{note}</p>
          </section>
        )}
        <LinkList
          heading={<h3>关联</h3>}
          selfWord={word.word}
          groups={links}
          pairNotesMap={pairNotes}
          onPick={(link) => openLinkedWord(link, onOpenWord, showToast)}
        />
      </div>
      {!peek && (
        <div className="dialog-footer" data-separator="">
          {word.cardId ? action('去牌组', onGoDeck) : action('制卡', onCardify)}
          {action('编辑', onEdit)}
          <Button small variant="danger" onClick={() => setConfirming(true)}>
            删除
          </Button>
        </div>
      )}
      <ConfirmDialog
        open={confirming}
        title="删除单词"
        message={`确定要删除「${word.word}」吗？此操作不可恢复。`}
        confirmLabel="删除"
        onConfirm={remove}
        onCancel={() => setConfirming(false)}
      />
    </>
  )
}

interface HighlightSwitchProps {
  word: StagedWord
  /** Empty until they are read. */
  siblings: StagedWord[]
}

/** Whether the reader marks the word in its book. */
function HighlightSwitch({ word, siblings }: HighlightSwitchProps) {
  // Undefined means that the stored records decide; a tap sets a value that outranks them.
  const [chosen, setChosen] = useState<boolean>()
  // Until the siblings are read, the word alone stands for the group.
  const records = siblings.length > 0 ? siblings : [word]
  // One marked record turns the switch on. With one of three marked, a tap therefore asks for
  // false for the word in that book.
  const on = chosen ?? records.some(isMarkedInReader)

  function toggle() {
    // Shown before the write has finished, so the chip answers at once.
    setChosen(!on)
    setHighlightInReaderForWord(word.bookId, word.word, !on).catch(() => {
      // Drops the choice, so the chip follows the records again.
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
