/*
 * Shows one staged word for editing, found by the id in the route. The outer component loads the
 * record and owns the way out, the form holds the unsaved links and note through
 * useStagedAnnotations, and the frame supplies the header, the save button and the back handling.
 * Edits reach storage through save, and leaving with changes first asks whether to discard them.
 * Leaving only flips a flag; the step back in history is handed to useLeaving with the exit time.
 */
import { type ReactNode, useState } from 'react'
import { useLocation, useParams } from 'react-router-dom'
import { DICTIONARY_BOOK_ID, db, type StagedWord } from '../../db/database'
import { stepBack } from '../../platform/navigation/browserHistory'
import { useHardwareBack } from '../../platform/navigation/hardwareBack'
import { ROUTES } from '../../platform/navigation/routes'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { IconButton } from '../../ui/controls/Button'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { StateMessage } from '../../ui/controls/StateMessage'
import { Icon } from '../../ui/icons/Icon'
import { DiscardDialog } from '../../ui/overlays/DiscardDialog'
import { useLeaving } from '../../ui/overlays/useLeaving'
import { useToast } from '../../ui/overlays/useToast'
import { underlineWordInText } from '../../utils/text/textMarks'
import { formatTimestamp } from '../../utils/time/dateText'
import { DefinitionList } from '../detail/DefinitionList'
import { OtherExcerptsPopover } from '../detail/OtherExcerptsPopover'
import { usePeekedWord } from '../detail/usePeekedWord'
import { useSiblings } from '../detail/useSiblings'
import { WordHeading } from '../detail/WordHeading'
import { formOf, sentenceOf } from '../stagedWordText'
import { LinksAndNotesSection } from './LinksAndNotesSection'
import { useStagedAnnotations } from './useStagedAnnotations'
import './wordLinkPage.css'

const WORD_LINK_PAGE_EXIT_MS = 260
const MARKED_FORM = { color: 'var(--primary)', fontWeight: 700 }

/** Edits one staged word's links and notes. */
export function WordLinkPage() {
  // A missing or non-numeric id becomes 0, so the lookup and its dependency list do not get NaN,
  // which no key can match.
  const wordId = Number(useParams().wordId) || 0
  const { state } = useLocation()
  // The page that navigated here can pass the record along, and the form then has something to
  // draw before the query answers. Null and undefined differ below: null leaves the frame empty,
  // undefined shows the not-found message.
  const handedOver: StagedWord | null = state?.word ?? null
  const word = useLiveStoreQuery(() => db.stagedWords.get(wordId), [wordId], handedOver)

  const [open, setOpen] = useState(true)
  // While open is false the page carries data-leaving for its styles.
  useLeaving(open, WORD_LINK_PAGE_EXIT_MS, () => stepBack(ROUTES.staging))
  const leave = () => setOpen(false)

  // The form is keyed by the word's id, so another id mounts a fresh form and no unsaved edit or
  // open question passes over to the next word.
  return (
    <div className="page word-link-page" data-leaving={open ? undefined : ''}>
      {word ? (
        <WordLinkForm key={word.id} word={word} onLeave={leave} />
      ) : (
        <PageFrame onLeave={leave}>
          {word === undefined && <StateMessage title="未找到该词句条目" />}
        </PageFrame>
      )}
    </div>
  )
}

function WordLinkForm({ word, onLeave }: { word: StagedWord; onLeave: () => void }) {
  const { shown, isChanged, failed, saving, handlers, setNote, save } = useStagedAnnotations(word)
  // Raised in place of leaving when there are changes. The dialog's discard button calls onLeave
  // directly, so the question is not asked again.
  const [isAsking, setAsking] = useState(false)
  const siblings = useSiblings(word)
  // A linked word opens in a modal over this page, so the form stays mounted and keeps its unsaved
  // edits.
  const peek = usePeekedWord()
  const toast = useToast()
  const notify = (text: string) => toast.show(text, { anchor: 'below-header' })
  const sentence = sentenceOf(word)
  const isFromDictionary = word.bookId === DICTIONARY_BOOK_ID

  async function saveAndTell() {
    try {
      const skipped = await save()
      // An empty list means that everything was stored. Otherwise the toast names the words that
      // got no link, joined with "、", and still reports the rest as saved.
      notify(skipped.length ? `已保存（${skipped.join('、')} 词典未收录，未建关联）` : '已保存')
    } catch (error) {
      console.error('[WordLinkPage]', error)
      // The form stays as it is after a failed save, so the user can try again.
      toast.show('保存失败', { anchor: 'below-header', tone: 'error' })
    }
  }

  return (
    <PageFrame
      createdAt={word.createdAt}
      isChanged={isChanged}
      onLeave={isChanged ? () => setAsking(true) : onLeave}
      onSave={shown && !saving ? saveAndTell : undefined}
    >
      {failed && <StateMessage kind="error" title="加载失败" text="请返回后重试" />}
      {!failed && !shown && <p className="state muted">加载中…</p>}
      {shown && (
        <>
          <article className="card word-link-word">
            <WordHeading word={word.word} phonetic={word.phonetic} />
            {sentence && (
              <figure>
                <figcaption className="t-small muted">
                  <Icon name={isFromDictionary ? 'search' : 'book'} size={16} />
                  {isFromDictionary ? '词典' : `《${word.bookTitle}》`}
                </figcaption>
                <p lang="en">
                  {underlineWordInText(sentence, formOf(word), 'var(--primary)', MARKED_FORM)}
                </p>
              </figure>
            )}
            <OtherExcerptsPopover
              siblings={siblings}
              currentId={word.id}
              highlight={formOf(word)}
            />
            <DefinitionList word={word} />
          </article>
          <LinksAndNotesSection
            word={word.word}
            content={shown.note}
            groups={shown.links}
            pairNotesMap={shown.pairNotes}
            onContentChange={setNote}
            onOpenWord={peek.show}
            onToast={notify}
            {...handlers}
          />
        </>
      )}
      {peek.modal}
      <DiscardDialog open={isAsking} onStay={() => setAsking(false)} onDiscard={onLeave} />
    </PageFrame>
  )
}

interface PageFrameProps {
  createdAt?: number
  isChanged?: boolean
  onLeave: () => void
  /** Absent while there is nothing that could be saved. */
  onSave?: () => void
  children: ReactNode
}

function PageFrame({ createdAt, isChanged, onLeave, onSave, children }: PageFrameProps) {
  // The header's arrow and the hardware back key end in the same onLeave, so both meet the discard
  // question when the form has changes.
  const onBack = () => {
    onLeave()
    return true
  }
  useHardwareBack(ROUTES.staging, onBack, true, isChanged)
  // The test is for undefined, not falsiness, because the frame is also used without a word and
  // then has no time to show.
  const title = (
    <>
      编辑
      {createdAt !== undefined && <small className="num">{formatTimestamp(createdAt)}</small>}
    </>
  )
  return (
    <>
      <SubPageHeader title={title} onBack={onLeave}>
        <IconButton icon="check" label="保存" disabled={!onSave} onClick={onSave} />
      </SubPageHeader>
      <main className="page-body">
        <div className="column">{children}</div>
      </main>
    </>
  )
}
