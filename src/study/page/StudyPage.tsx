/*
 * Runs the study screen: it reads the session, reduces it to one page state and draws the matching
 * screen, with the sheets for source context, editing and today's review beside it. Ratings, undo
 * and filler steps go to the session, whose new values then decide what is drawn next. Two cards
 * can matter at once, the session's current card and the filler card shown while it waits, so each
 * action must pick the right one. The time tracking is paused while today's review is open.
 */
import { useState } from 'react'
import { CardBackDetail } from '../../cards/back/CardBackDetail'
import { cardToBackDetail } from '../../cards/back/cardBackData'
import { useCardBackSections } from '../../cards/back/useCardBackSections'
import { isSummary, StudyFace } from '../../cards/face/StudyFace'
import { SourceContextSheet } from '../../cards/sourceContext/SourceContextSheet'
import { type ContextRecord, useContextRecords } from '../../cards/sourceContext/useContextRecords'
import { useSourceContext } from '../../cards/sourceContext/useSourceContext'
import { type Card, cardWordOf } from '../../db/database'
import { CardDetailSheet } from '../../decks/card/CardDetailSheet'
import { useBackTarget } from '../../platform/navigation/hardwareBack'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { Button, IconButton } from '../../ui/controls/Button'
import { Icon } from '../../ui/icons/Icon'
import { useToast } from '../../ui/overlays/useToast'
import { StudySkeleton } from '../../ui/skeletons/cards'
import { SkeletonGate } from '../../ui/skeletons/SkeletonGate'
import { formatCount } from '../../utils/text/formatCount'
import { useDelayedFlag } from '../../utils/useDelayedFlag'
import { TodayReviewSheet } from '../todayReview/TodayReviewSheet'
import { useTodayReview } from '../todayReview/useTodayReview'
import { useStudySession } from '../useStudySession'
import { FillerCardView } from './FillerCardView'
import { RatingTray } from './RatingTray'
import { StudyHeader } from './StudyHeader'
import { StudyLoadError, StudyMessage } from './StudyMessage'
import { StudyMoreMenu } from './StudyMoreMenu'
import { cardCountBucket, studyPageState } from './studyPageState'
import { UndoRatingButton } from './UndoRatingButton'
import { useCardTransition } from './useCardTransition'
import { canRepairPronunciation, usePronunciationRepair } from './usePronunciationRepair'
import './studyPage.css'

/** An empty queue may still get a card; its message waits this long. */
const WAITING_DELAY_MS = 150

/** A day's study of these root decks, from the first card to the last. */
export function StudyPage({ scope }: { scope: number[] }) {
  const session = useStudySession(scope)
  const { currentCard, isFlipped, queue, canUndo } = session
  const [reviewOpen, setReviewOpen] = useState(false)
  // Holds the card as it was when editing began, so the sheet keeps it even if another card comes
  // on screen meanwhile.
  const [editedCard, setEditedCard] = useState<Card | null>(null)
  // The ease being saved, or null; the tray disables the key that matches it.
  const [pressed, setPressed] = useState<number | null>(null)
  // Once closed, the notice stays away until the page is mounted anew.
  const [noticeOpen, setNoticeOpen] = useState(true)
  const toast = useToast()
  // Anywhere higher it would cover the word.
  const notify = ({ message, tone }: { message: string; tone: 'ok' | 'error' }) =>
    toast.show(message, { tone, anchor: 'center' })

  // Serves twice: as the React key of the card's face, so that a new key starts a fresh face, and
  // in the header, where it makes the card's count stir.
  const { cardKey } = useCardTransition(currentCard?.id, isFlipped)
  const contextRecords = useContextRecords(currentCard?.id)
  const { context, openContext, closeContext } = useSourceContext()
  const sections = useCardBackSections()
  // Every rating makes a new queue.
  const review = useTodayReview(scope, queue, reviewOpen, !session.isComplete)
  const { goBack } = useBackTarget()

  // Worked out anew at each render rather than stored, so the screen can't fall out of step with
  // the session.
  const state = studyPageState({
    loaded: session.loaded,
    hasLoadError: session.loadError !== null,
    hasFillerCard: session.displayKind === 'filler',
    hasCurrentCard: currentCard !== null,
    queueLength: queue.length,
    isComplete: session.isComplete,
  })
  const isFiller = state === 'filler'
  // The card the user is looking at. The menu and the audio repair go by this one, so that they
  // act on a filler card while it is on show.
  const shownCard = isFiller ? session.fillerCard : currentCard
  const repair = usePronunciationRepair(shownCard, session.updateCardContent, notify)
  // Only an empty queue has to wait for its message; with cards still in the queue the waiting
  // screen appears at once.
  const hasWaited = useDelayedFlag(state === 'waiting' && queue.length === 0, WAITING_DELAY_MS)

  async function rate(ease: number) {
    // Set before the save starts, so that the chosen key is disabled while the rating is being
    // written.
    setPressed(ease)
    try {
      await session.evaluate(ease)
    } catch (error) {
      console.error('评分保存失败', error)
      notify({ message: '评分保存失败，请重试', tone: 'error' })
    }
    // Reached after success and failure alike, because the catch doesn't rethrow; the key can then
    // be used again.
    setPressed(null)
  }

  async function undo() {
    // Here a failure is told by the returned value, whereas `evaluate` tells it by throwing.
    const isUndone = await session.undoLastRating()
    if (!isUndone) notify({ message: '撤回失败，请重试', tone: 'error' })
  }

  function openReview() {
    // Time spent reading the review is kept out of the study time; `closeReview` is the
    // counterpart and must run for the tracking to go on.
    session.pauseTimeTracking()
    setReviewOpen(true)
  }

  function closeReview() {
    setReviewOpen(false)
    session.resumeTimeTracking()
  }

  function openInReader({ bookId, cfi }: ContextRecord) {
    // Must come before the navigation, which takes the user away from this page and its session.
    session.captureSnapshot()
    // `focusCfi` hands the reader the record's position in the book, and `from` names the study
    // route as the place the user came from.
    navigateTo(ROUTES.epubReader(bookId), { state: { from: ROUTES.studyAll, focusCfi: cfi } })
  }

  // Shared by the card and filler screens. The error screen draws a plain header of its own,
  // without numbers or menu.
  function header() {
    // Null when there is no current card, and then none of the header's numbers is marked.
    const bucket = currentCard && cardCountBucket(currentCard)
    const countOf = (wanted: typeof bucket) =>
      queue.filter((card) => cardCountBucket(card) === wanted).length
    // New cards are counted from the day's target, not from the queue: a target of 20 with 5
    // learned leaves 15, and with 22 learned the number stops at 0. Learning and review cards are
    // counted in the queue itself.
    const counts = {
      new: Math.max(0, session.effectiveNewTarget - session.newLearned),
      learn: countOf('learn'),
      review: countOf('review'),
      filler: session.fillerShownCount,
    }
    // The numbers stay hidden until the session has counted. On a filler card the running filler
    // count serves as the key, since it rises with each card shown, and editing is not offered,
    // though audio repair can be.
    return (
      <StudyHeader
        counts={session.isCounted ? counts : null}
        current={isFiller ? 'filler' : bucket}
        cardKey={isFiller ? session.fillerShownCount : cardKey}
        onBack={goBack}
      >
        <StudyMoreMenu
          canUndo={canUndo}
          canEdit={!isFiller && shownCard !== null && isSummary(shownCard)}
          canRepairAudio={shownCard !== null && canRepairPronunciation(shownCard)}
          reviewCount={review.count}
          onUndo={undo}
          onEdit={() => setEditedCard(shownCard)}
          onRepairAudio={repair}
          onReview={openReview}
        />
      </StudyHeader>
    )
  }

  // The sentences are passed in because the loaded records belong to the current card and to no
  // other.
  function detailOf(card: Card, sentences: ContextRecord[]) {
    return (
      <CardBackDetail
        data={cardToBackDetail(card, sentences)}
        {...sections}
        onViewInBook={openContext}
      />
    )
  }

  // The header and the gate stay in place whether the card is ready or not; until then the
  // skeleton stands in for the face. The replay key joins the visible side with the undo counter,
  // as in "front:0" and "back:0", so a flip or an undo changes it.
  function cardView() {
    const card = session.displayCard
    return (
      <>
        {header()}
        <SkeletonGate
          route
          ready={state === 'card'}
          className="study-card"
          skeleton={<StudySkeleton />}
        >
          {card && (
            <StudyFace
              key={cardKey}
              card={card}
              isFlipped={isFlipped}
              onFlip={session.flipCard}
              replayAudioKey={`${isFlipped ? 'back' : 'front'}:${session.undoAudioNonce}`}
              notice={
                noticeOpen &&
                session.redistributedCount > 0 && (
                  <p className="study-notice">
                    <Icon name="pushpin" size={16} />
                    <span>
                      <span className="sr-only">📌 </span>
                      今天有 {formatCount(session.redistributedCount)}{' '}
                      张逾期卡片被自动分摊到未来几天
                    </span>
                    <IconButton
                      icon="close"
                      size={16}
                      label="关闭"
                      onClick={(event) => {
                        // The notice is drawn inside `StudyFace`, which also takes `onFlip`;
                        // without this the click would bubble up into the face.
                        event.stopPropagation()
                        setNoticeOpen(false)
                      }}
                    />
                  </p>
                )
              }
              detail={detailOf(card, contextRecords)}
              tray={<RatingTray card={card} pressed={pressed} onRate={rate} />}
            />
          )}
        </SkeletonGate>
      </>
    )
  }

  function screen() {
    // False when there is nothing to undo, which React draws as nothing, so both messages below
    // can include it as it is.
    const undoButton = canUndo && <UndoRatingButton variant="soft" onClick={undo} />
    const backButton = (
      <Button variant="plain" onClick={goBack}>
        返回牌组
      </Button>
    )
    switch (state) {
      case 'error':
        return (
          <>
            <StudyHeader counts={null} onBack={goBack} />
            <StudyLoadError onRetry={session.retry} />
          </>
        )
      // Gets an empty list of sentences, because the context records were loaded for the current
      // card. A rating here only calls `consumeFiller` and never reaches `rate`.
      case 'filler':
        return (
          session.fillerCard && (
            <>
              {header()}
              <FillerCardView
                card={session.fillerCard}
                detail={detailOf(session.fillerCard, [])}
                onNext={session.consumeFiller}
              />
            </>
          )
        )
      case 'done':
        return (
          <StudyMessage icon="check" title="当前牌组已无待复习卡片" text="好好休息，下次再来吧">
            {undoButton}
            <Button variant="primary" onClick={openReview}>
              今日回顾 · {formatCount(review.count)} 张
            </Button>
            {backButton}
          </StudyMessage>
        )
      // With an empty queue nothing is drawn for the first 150 ms, so a card that arrives quickly
      // replaces a blank page and not a message that flashes by.
      case 'waiting':
        return (
          (queue.length > 0 || hasWaited) && (
            <StudyMessage icon="clock" title="正在准备下一张卡" text="请稍候">
              {undoButton}
              {backButton}
            </StudyMessage>
          )
        )
      // Takes in the state "card" and whatever the cases above leave over; `cardView` tells them
      // apart through its gate.
      default:
        return cardView()
    }
  }

  // The context and edit sheets stay mounted and open through their props, while the review sheet
  // is mounted only when open. The word and the fallback book title come from the current card,
  // which fits because filler cards are given no records to open. An empty title in the record
  // also falls back to the card's source.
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
        onClose={closeContext}
        onOpenInReader={() => context && openInReader(context.record)}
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
    </div>
  )
}
