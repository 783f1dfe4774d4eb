/*
 * Shows one card in a sheet, either as three tabs or as an editor. The host decides which card is
 * open, and the sheet keeps a copy in its state so that its content stays while it closes. The
 * edit button moves the stage from the tabs to the editor; leaving the editor leads back to the
 * tabs, or closes the sheet if it was opened for editing. The card's back is drawn from the card
 * handed in, while statistics and history come from a live query.
 */
import { useRef, useState } from 'react'
import { CardBackDetail } from '../../cards/back/CardBackDetail'
import { cardToBackDetail } from '../../cards/back/cardBackData'
import { useCardBackSections } from '../../cards/back/useCardBackSections'
import { CardRenderer } from '../../cards/face/CardRenderer'
import { isSummary } from '../../cards/face/StudyFace'
import { shownSide } from '../../cards/face/shownSide'
import { type Card, cardWordOf, fetchCardDetail } from '../../db/database'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { buildReviewHistoryView } from '../../reviews/reviewHistory'
import { IconButton } from '../../ui/controls/Button'
import { SegmentedControl } from '../../ui/controls/SegmentedControl'
import { StateMessage } from '../../ui/controls/StateMessage'
import { Sheet } from '../../ui/overlays/Sheet'
import { classNames } from '../../utils/classNames'
import { soundNamesIn } from '../../utils/markup/mediaNames'
import { CardEditor, type CardEditorHandle } from './CardEditor'
import { CardStats } from './CardStats'
import { ReviewHistoryTimeline } from './ReviewHistoryTimeline'
import './cardDetailSheet.css'

type Stage = 'view' | 'edit'
type CardSheetTab = (typeof TABS)[number]['value']

interface CardDetailSheetProps {
  /** Null closes the sheet. */
  card: Card | null
  /** Opened for editing, the sheet closes when the editor is left. */
  initialStage?: Stage
  /**
   * Takes away only the way from the tabs to the editor; an `initialStage` of `edit` still opens
   * it.
   */
  hideEdit?: boolean
  onClose: () => void
  /** Offers deletion; the host asks and deletes. */
  onDelete?: (cardId: number) => void
  onSaved?: (card: Card) => void
}

const TABS = [
  { value: 'card', label: '卡片' },
  { value: 'stats', label: '学习统计' },
  { value: 'history', label: '记忆历史' },
] as const

/** One card with its statistics and history; for editing the sheet grows to the full screen. */
export function CardDetailSheet({
  card,
  initialStage = 'view',
  hideEdit = false,
  onClose,
  onDelete,
  onSaved,
}: CardDetailSheetProps) {
  // `shown` outlives `given` while the sheet leaves; each opening is a new `visit`.
  const [state, setState] = useState({ given: card, shown: card, stage: initialStage, visit: 0 })
  // Setting state during render makes React render again before anything is painted, so the old
  // card never flashes. The comparison is by object: a fresh object for the same card also puts
  // the stage back to `initialStage`.
  if (card !== state.given) {
    // Counts up only when the sheet was closed before. Card 7 opened from closed gets key `1:7`;
    // closed and opened again it gets `2:7`, so tabs and editor start afresh although the id is
    // the same.
    const visit = state.visit + (state.given ? 0 : 1)
    setState(
      card ? { given: card, shown: card, stage: initialStage, visit } : { ...state, given: null },
    )
  }
  const { shown, stage, visit } = state
  const isEditing = stage === 'edit'
  // Closing the sheet while editing goes through this handle, so unsaved changes are asked about
  // first.
  const editor = useRef<CardEditorHandle>(null)

  // Called without a card when the user leaves without saving. The host hears of a saved card
  // before the sheet closes or changes its stage.
  function leaveEditor(saved?: Card) {
    if (saved) onSaved?.(saved)
    // The saved card replaces `shown` at once, so the tabs don't fall back to the card as it was
    // before the edit.
    if (initialStage === 'edit') onClose()
    else setState((current) => ({ ...current, shown: saved ?? current.shown, stage: 'view' }))
  }

  if (!shown) return null
  const key = `${visit}:${shown.id}`
  return (
    <Sheet
      open={card !== null}
      onClose={() => (isEditing ? editor.current?.requestLeave() : onClose())}
      title={isEditing ? '编辑卡片' : '卡片'}
      header={false}
      dragToClose={!isEditing}
      className={classNames('card-sheet', isEditing && 'is-editing')}
    >
      {isEditing ? (
        <CardEditor
          key={key}
          ref={editor}
          card={shown}
          onExit={() => leaveEditor()}
          onSaved={leaveEditor}
        />
      ) : (
        <CardTabs
          key={key}
          card={shown}
          onEdit={hideEdit ? undefined : () => setState({ ...state, stage: 'edit' })}
          onDelete={onDelete}
        />
      )}
    </Sheet>
  )
}

interface CardTabsProps {
  card: Card
  onEdit?: () => void
  onDelete?: (cardId: number) => void
}

function CardTabs({ card, onEdit, onDelete }: CardTabsProps) {
  const [tab, setTab] = useState<CardSheetTab>('card')
  // Held here and not in the timeline, because the content is keyed by tab and mounted anew at
  // each switch.
  const [historyExpanded, setHistoryExpanded] = useState(false)
  // Until the first result `detail` is null and `detail?.card` undefined; a `card` of null means
  // the card is no longer stored. The history tab relies on this difference to show its deleted
  // message.
  const detail = useLiveStoreQuery(() => fetchCardDetail(card.id), [card.id], null)
  return (
    <>
      <div key={tab} className="card-sheet-content scroll-view">
        {tab === 'card' && <CardBack card={card} onEdit={onEdit} onDelete={onDelete} />}
        {tab === 'stats' && detail?.card && detail.stats && (
          <CardStats card={detail.card} stats={detail.stats} />
        )}
        {tab === 'history' && detail?.card && (
          <ReviewHistoryTimeline
            view={buildReviewHistoryView(detail.history, detail.card.nextReviewAt, Date.now())}
            expanded={historyExpanded}
            onToggleExpanded={() => setHistoryExpanded(!historyExpanded)}
          />
        )}
        {tab === 'history' && detail?.card === null && (
          <StateMessage icon="trash" title="卡片已删除" text="这张卡可能已在其他入口被移除" />
        )}
      </div>
      <SegmentedControl label="卡片信息" choices={TABS} value={tab} onChange={setTab} />
    </>
  )
}

function CardBack({ card, onEdit, onDelete }: CardTabsProps) {
  const sections = useCardBackSections()
  // Only summary cards can be edited, whatever the host passes as `onEdit`; deletion depends on
  // `onDelete` alone.
  const isSummaryCard = isSummary(card)
  return (
    <>
      <div className="card-sheet-actions">
        {isSummaryCard && onEdit && (
          <IconButton soft icon="pencil" size={16} label="编辑" onClick={onEdit} />
        )}
        {onDelete && (
          <IconButton soft icon="trash" size={16} label="删除" onClick={() => onDelete(card.id)} />
        )}
      </div>
      <CardRenderer
        html={shownSide(card, 'back')}
        css={card.templateCss}
        word={cardWordOf(card)}
        phonetic={card.phonetic}
        isNuvik={card.guid === undefined}
        soundFilename={soundNamesIn(card.front)[0]}
        isSummaryCard={isSummaryCard}
        detailContent={<CardBackDetail data={cardToBackDetail(card)} {...sections} />}
      />
    </>
  )
}
