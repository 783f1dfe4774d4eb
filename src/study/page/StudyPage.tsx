import { useEffect, useLayoutEffect, useState } from 'react'
import {
  type Card,
  cardWordOf,
  getActiveWordbookId,
  getDecks,
  resolveStudyScope,
} from '../../db/database'
import { CardDetailSheet } from '../../decks/CardDetailSheet'
import { Button, IconButton } from '../../shell/controls/Button'
import { Toast, type ToastProps } from '../../shell/controls/Toast'
import { useHardwareBack } from '../../shell/navigation/hardwareBack'
import { navigateTo, useRouteState } from '../../shell/navigation/routeStore'
import { ROUTES } from '../../shell/navigation/routes'
import { StudySkeleton } from '../../shell/skeletons/cards'
import { SkeletonGate } from '../../shell/skeletons/SkeletonGate'
import { useDelayedFlag } from '../../utils/useDelayedFlag'
import { CardBackDetail } from '../card/CardBackDetail'
import { cardToBackDetail } from '../card/cardBackData'
import { useCardBackSections } from '../card/useCardBackSections'
import { useStudySession } from '../useStudySession'
import { FillerCardView } from './FillerCardView'
import { RatingTray } from './RatingTray'
import { SourceContextSheet } from './SourceContextSheet'
import { isSummary, StudyFace } from './StudyFace'
import { StudyHeader } from './StudyHeader'
import { StudyMessage } from './StudyMessage'
import { StudyMoreMenu } from './StudyMoreMenu'
import { cardCountBucket, studyPageState } from './studyPageState'
import { TodayReviewSheet } from './TodayReviewSheet'
import { UndoRatingButton } from './UndoRatingButton'
import { useCardTransition } from './useCardTransition'
import { useContextRecords } from './useContextRecords'
import { canRepairPronunciation, usePronunciationRepair } from './usePronunciationRepair'
import { useSourceContext } from './useSourceContext'
import { useTodayReview } from './useTodayReview'
import './studyPage.css'

/** An empty session may still find a card; its message waits this long. */
const WAITING_DELAY_MS = 150

/** The card that was turned over when the user left for the reader. */
let flippedBeforeReading: number | null = null

/** Studies the chosen wordbook, or all books. */
export function StudyPageRoute() {
  const [scope, setScope] = useState<number[] | null>(null)
  useEffect(() => {
    Promise.all([getDecks(), getActiveWordbookId()]).then(
      ([decks, activeId]) => setScope(resolveStudyScope(decks, activeId)),
      (error) => console.error('学习范围读取失败', error),
    )
  }, [])
  return scope ? (
    <StudyPage scope={scope} />
  ) : (
    <SkeletonGate route ready={false} className="page" skeleton={<StudySkeleton />} />
  )
}

function StudyPage({ scope }: { scope: number[] }) {
  const session = useStudySession(scope)
  const { currentCard, isFlipped, queue, canUndo } = session
  const backPath = useRouteState()?.from ?? ROUTES.flashcardHome
  const goBack = () => navigateTo(backPath, { replace: true })

  const [menuOpen, setMenuOpen] = useState(false)
  const [reviewOpen, setReviewOpen] = useState(false)
  const [editedCard, setEditedCard] = useState<Card | null>(null)
  const [pressed, setPressed] = useState<number | null>(null)
  const [noticeOpen, setNoticeOpen] = useState(true)
  const [toast, setToast] = useState<Pick<ToastProps, 'message' | 'tone'>>({ message: null })

  const { cardKey } = useCardTransition(currentCard?.id, isFlipped)
  const contextRecords = useContextRecords(currentCard?.id)
  const { context, openContext, closeContext } = useSourceContext()
  const sections = useCardBackSections()
  const review = useTodayReview(scope, session.sessionProgress, reviewOpen)
  const repair = usePronunciationRepair(session.updateCardContent, ({ tone, text }) =>
    setToast({ tone, message: text }),
  )
  useFlipRestore(session)
  useHardwareBack(backPath, () => {
    setMenuOpen(false)
    return menuOpen
  })

  const state = studyPageState({
    loaded: session.loaded,
    hasLoadError: session.loadError !== null,
    hasFillerCard: session.displayKind === 'filler',
    hasCurrentCard: currentCard !== null,
    queueLength: queue.length,
    isComplete: session.isComplete,
  })
  const waitedForCard = useDelayedFlag(state === 'waiting' && queue.length === 0, WAITING_DELAY_MS)

  async function rate(ease: number) {
    setPressed(ease)
    try {
      await session.evaluate(ease)
    } catch (error) {
      console.error('评分保存失败', error)
      setToast({ tone: 'error', message: '评分保存失败，请重试' })
    }
    setPressed(null)
  }

  async function undo() {
    const isUndone = await session.undoLastRating()
    if (!isUndone) setToast({ tone: 'error', message: '撤回失败，请重试' })
  }

  function openReview() {
    session.pauseTimeTracking()
    setReviewOpen(true)
  }

  function closeReview() {
    setReviewOpen(false)
    session.resumeTimeTracking()
  }

  function openInReader() {
    if (!context) return
    const { bookId, cfi } = context.record
    flippedBeforeReading = isFlipped && currentCard ? currentCard.id : null
    session.captureSnapshot()
    navigateTo(ROUTES.epubReader(bookId), { state: { from: ROUTES.studyAll, focusCfi: cfi } })
  }

  const isFiller = state === 'filler'
  const bucket = currentCard && cardCountBucket(currentCard)
  const countOf = (wanted: typeof bucket) =>
    queue.filter((card) => cardCountBucket(card) === wanted).length
  const header = (
    <StudyHeader
      counts={{
        new: Math.max(0, session.effectiveNewTarget - session.N_new_today),
        learn: countOf('learn'),
        review: countOf('review'),
        filler: session.fillerShownCount,
      }}
      current={isFiller ? 'filler' : bucket}
      cardKey={isFiller ? session.fillerShownCount : cardKey}
      onBack={goBack}
      menuOpen={menuOpen}
      onMenuToggle={() => setMenuOpen(!menuOpen)}
      menu={
        <StudyMoreMenu
          open={menuOpen}
          canUndo={canUndo}
          canEdit={!isFiller && currentCard !== null && isSummary(currentCard)}
          canRepairAudio={currentCard !== null && canRepairPronunciation(currentCard)}
          reviewCount={review.count}
          onClose={() => setMenuOpen(false)}
          onUndo={undo}
          onEdit={() => setEditedCard(currentCard)}
          onRepairAudio={() => currentCard && repair(currentCard)}
          onReview={openReview}
        />
      }
    />
  )
  const undoButton = canUndo && <UndoRatingButton variant="soft" onClick={undo} />
  const backButton = (
    <Button look="plain" onClick={goBack}>
      返回牌组
    </Button>
  )

  function screen() {
    if (state === 'error') {
      return (
        <StudyMessage
          isError
          icon="warning"
          title="学习数据加载失败"
          text="本地数据可能异常，请重试；仍失败可尝试从备份恢复"
        >
          <Button look="primary" onClick={session.retry}>
            重试
          </Button>
        </StudyMessage>
      )
    }
    if (state === 'filler' && session.fillerCard) {
      return (
        <FillerCardView card={session.fillerCard} header={header} onNext={session.consumeFiller} />
      )
    }
    if (state === 'done') {
      return (
        <StudyMessage icon="check" title="当前牌组已无待复习卡片" text="好好休息，下次再来吧">
          {undoButton}
          <Button onClick={openReview}>今日回顾 · {review.count} 张</Button>
          {backButton}
        </StudyMessage>
      )
    }
    if (state === 'waiting') {
      return (
        (queue.length > 0 || waitedForCard) && (
          <StudyMessage icon="clock" title="正在准备下一张卡" text="请稍候">
            {undoButton}
            {backButton}
          </StudyMessage>
        )
      )
    }
    return (
      <>
        {header}
        <SkeletonGate
          route
          ready={state === 'card'}
          className="study-card"
          skeleton={<StudySkeleton />}
        >
          {currentCard && (
            <StudyFace
              key={cardKey}
              card={currentCard}
              isFlipped={isFlipped}
              onFlip={session.flipCard}
              replayAudioKey={`${isFlipped ? 'back' : 'front'}:${session.undoAudioNonce}`}
              notice={
                noticeOpen &&
                session.redistributedCount > 0 && (
                  <p className="study-notice">
                    📌 今天有 {session.redistributedCount} 张逾期卡片被自动分摊到未来几天
                    <IconButton
                      icon="close"
                      size={16}
                      label="关闭"
                      onClick={() => setNoticeOpen(false)}
                    />
                  </p>
                )
              }
              detail={
                <CardBackDetail
                  data={cardToBackDetail(currentCard, contextRecords)}
                  order={sections.order}
                  hidden={sections.hidden}
                  onViewInBook={openContext}
                />
              }
              tray={<RatingTray card={currentCard} pressed={pressed} onRate={rate} />}
            />
          )}
        </SkeletonGate>
      </>
    )
  }

  return (
    <div className="page study">
      {screen()}
      <SourceContextSheet
        open={context !== null}
        snapshot={context?.snapshot ?? null}
        word={currentCard ? cardWordOf(currentCard) : ''}
        inflection={context?.record.inflection}
        bookTitle={context?.record.bookTitle || currentCard?.source}
        loading={context?.loading ?? false}
        unavailable={context?.snapshot === null}
        onClose={closeContext}
        onOpenInReader={openInReader}
      />
      <CardDetailSheet
        card={editedCard}
        initialStage="edit"
        onSaved={session.updateCardContent}
        onClose={() => setEditedCard(null)}
      />
      {reviewOpen && (
        <TodayReviewSheet
          rows={review.rows}
          loading={review.loading}
          midnightNotice={review.midnightNotice}
          onDismissMidnightNotice={review.dismissMidnightNotice}
          onClose={closeReview}
        />
      )}
      <Toast {...toast} onDismiss={() => setToast({ message: null })} />
    </div>
  )
}

/** A card that was being read before a visit to the reader lies open again. */
function useFlipRestore({ currentCard, flipCard }: ReturnType<typeof useStudySession>): void {
  const cardId = currentCard?.id
  useLayoutEffect(() => {
    if (cardId === undefined || cardId !== flippedBeforeReading) return
    flippedBeforeReading = null
    flipCard()
  }, [cardId, flipCard])
}
