/*
 * Shows the editor for the current word and passes the user's decision (make a card, skip, delete,
 * undo or jump) to the steps of the visit, which move on to the next word. Panels and dialogs
 * share a single overlay state that lives here and not in the editor, so it outlasts a change of
 * word. Both ways out of the page, back to staging and into the reader, save a snapshot of the
 * visit first, so that it can be taken up again.
 */
import { useState } from 'react'
import { SourceContextSheet } from '../../cards/sourceContext/SourceContextSheet'
import { toContextRecord } from '../../cards/sourceContext/useContextRecords'
import { useSourceContext } from '../../cards/sourceContext/useSourceContext'
import { cardifiedKey, type StagedWord } from '../../db/database'
import { useHardwareBack } from '../../platform/navigation/hardwareBack'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { IconButton } from '../../ui/controls/Button'
import { Chip } from '../../ui/controls/Chip'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { Icon } from '../../ui/icons/Icon'
import { ConfirmDialog } from '../../ui/overlays/ConfirmDialog'
import { dateKey } from '../../utils/time/days'
import { CardifyEditor, CardifySection } from '../editor/CardifyEditor'
import { CardPreviewSheet } from '../editor/CardPreviewSheet'
import type { ChosenSense } from '../editor/cardifyDrafts'
import { PosPickerSheet } from '../editor/PosPickerSheet'
import type { PosSheetPayload } from '../editor/posChoices'
import { NewWordbookForm } from '../wordbook/NewWordbookForm'
import { WordbookPicker } from '../wordbook/WordbookPicker'
import { CardBackNotice } from './CardBackNotice'
import { CardSwitcherPanel } from './CardSwitcherPanel'
import { saveCardifySnapshot } from './cardifySnapshot'
import type { CardifySteps } from './useCardifyVisit'
import { WordSlide } from './WordSlide'

interface CardifyReviewProps {
  steps: CardifySteps
  word: StagedWord
  onLeave: () => void
}

/**
 * One value for all overlays means that opening one replaces another, as when the wordbook picker
 * gives way to the form for a new one. The data a sheet needs travels with its kind, so it can't
 * be open without it.
 */
type Overlay =
  | { kind: 'preview'; senses: ChosenSense[] }
  | { kind: 'pos'; payload: PosSheetPayload }
  | { kind: 'wordbooks' | 'newWordbook' | 'switcher' | 'delete' }

/**
 * Shared with the loading and done pages, so that the header reads the same throughout.
 */
export const CARDIFY_TITLE = '生词制卡'

/** The page while there is a word to decide on. */
export function CardifyReview({ steps, word, onLeave }: CardifyReviewProps) {
  const { visit, generating } = steps
  const [overlay, setOverlay] = useState<Overlay | null>(null)
  const { context, openContext, closeContext } = useSourceContext()
  const close = () => setOverlay(null)
  // May be undefined, in which case the slide stays empty until the visit has candidates for this
  // word. The maps of the visit have different keys: candidates and link info go by word id,
  // carried items by the word's text, and cardified senses by book title and word together.
  const candidates = visit.candidates.get(word.id)
  // Missing link info is allowed, as its prefetch may have failed. The editor then opens without
  // the notice about hidden sections.
  const linkInfo = visit.linkInfo.get(word.id)
  // Names the word's own book and day. It is shown on the chip while no wordbook is chosen, and
  // the picker offers it as the default. The first five characters of the date key are cut off to
  // keep the label short.
  const bookDeckLabel = `《${word.bookTitle}》· ${dateKey(word.createdAt).slice(5)}`

  // The snapshot is taken before onLeave navigates away, while this visit is still at hand.
  function leave() {
    saveCardifySnapshot(visit)
    onLeave()
  }

  // The order matters: save the visit, replace the current entry, then push the reader on top of
  // it. The sheet that calls this is opened through onViewInBook, which is left undefined for a
  // word without a bookId.
  function openInReader() {
    saveCardifySnapshot(visit)
    // Drop the start word from this history entry, or the browser's back button would return to it.
    navigateTo(ROUTES.cardify, { replace: true })
    navigateTo(ROUTES.epubReader(word.bookId), {
      state: { from: ROUTES.cardify, focusCfi: word.cfi },
    })
  }

  // Goes through leave, so the hardware button saves the visit just as the header's back button
  // does.
  useHardwareBack(ROUTES.staging, () => {
    leave()
    return true
  })

  return (
    <div className="page">
      <SubPageHeader title={CARDIFY_TITLE} onBack={leave}>
        {visit.undo && (
          <IconButton
            icon="undo"
            size={20}
            label="撤销上一步"
            disabled={generating}
            onClick={steps.undoStep}
          />
        )}
        <IconButton
          icon="list"
          size={20}
          label="切换卡片"
          onClick={() => setOverlay({ kind: 'switcher' })}
        />
      </SubPageHeader>
      <WordSlide wordId={word.id} direction={visit.direction}>
        {candidates && (
          <CardifyEditor
            word={word}
            generating={generating}
            candidates={candidates}
            carriedItems={visit.carried.get(word.word)}
            cardifiedSenses={visit.cardifiedSenses.get(cardifiedKey(word.bookTitle, word.word))}
            linkInfo={linkInfo}
            notice={linkInfo && <CardBackNotice linkInfo={linkInfo} />}
            slotBeforeDefs={
              <CardifySection label="放进">
                <Chip
                  className="cardify-destination"
                  data-wordbook={visit.destination ? '' : undefined}
                  onClick={() => setOverlay({ kind: 'wordbooks' })}
                >
                  <span className="one-line">{visit.destination?.name ?? bookDeckLabel}</span>
                  <Icon name="chevron-down" size={16} />
                </Chip>
              </CardifySection>
            }
            onConfirmCard={steps.makeCard}
            onSkip={steps.skip}
            onDelete={() => setOverlay({ kind: 'delete' })}
            onViewInBook={word.bookId ? () => openContext(toContextRecord(word)) : undefined}
            onPreview={(senses) => setOverlay({ kind: 'preview', senses })}
            onOpenPosSheet={(payload) => setOverlay({ kind: 'pos', payload })}
          />
        )}
      </WordSlide>

      {overlay?.kind === 'switcher' && (
        <CardSwitcherPanel visit={visit} onSelect={steps.selectWord} onClose={close} />
      )}
      {overlay?.kind === 'preview' && (
        <CardPreviewSheet word={word} senses={overlay.senses} linkInfo={linkInfo} onClose={close} />
      )}
      <PosPickerSheet payload={overlay?.kind === 'pos' ? overlay.payload : null} onClose={close} />
      <WordbookPicker
        open={overlay?.kind === 'wordbooks'}
        currentDeckId={visit.destination?.id ?? null}
        defaultLabel={bookDeckLabel}
        onPick={steps.setDestination}
        onNewWordbook={() => setOverlay({ kind: 'newWordbook' })}
        onClose={close}
      />
      <NewWordbookForm
        open={overlay?.kind === 'newWordbook'}
        onCreated={steps.setDestination}
        onClose={close}
      />
      <ConfirmDialog
        open={overlay?.kind === 'delete'}
        title="删除生词"
        message={`确定删除「${word.word}」吗？此操作不可撤销。`}
        confirmLabel="删除"
        onConfirm={() => {
          // The overlay isn't tied to a word. If it stayed open, the dialog would show the next
          // word's name and ask to delete that one.
          close()
          steps.deleteWord()
        }}
        onCancel={close}
      />
      <SourceContextSheet
        open={context !== null}
        snapshot={context?.snapshot ?? null}
        loading={context?.loading ?? false}
        word={word.word}
        inflection={word.inflection}
        bookTitle={word.bookTitle}
        onClose={closeContext}
        onOpenInReader={openInReader}
      />
    </div>
  )
}
