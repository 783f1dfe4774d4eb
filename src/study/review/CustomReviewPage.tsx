/*
 * Shows one review pass, whose length comes from the `limit` in the address. `useCustomReview`
 * owns the queue, the phase and the undo entry, and this page draws the phase and passes taps back
 * to the hook. A card goes from front to back by `flip`, then `give` starts its way out, and after
 * the slide the hook brings the next card with a higher `turn`. When the index has passed the last
 * card, the end message takes the place of the card.
 */
import { useState } from 'react'
import { useSearchParams } from 'react-router-dom'
import { CardBackDetail } from '../../cards/back/CardBackDetail'
import { cardToBackDetail } from '../../cards/back/cardBackData'
import { useCardBackSections } from '../../cards/back/useCardBackSections'
import { focusStudiedCard, isSummary, StudyFace } from '../../cards/face/StudyFace'
import type { Card } from '../../db/database'
import { CardDetailSheet } from '../../decks/card/CardDetailSheet'
import { goBackTo } from '../../platform/navigation/browserHistory'
import { useHardwareBack } from '../../platform/navigation/hardwareBack'
import { ROUTES } from '../../platform/navigation/routes'
import { Button, IconButton } from '../../ui/controls/Button'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { CustomReviewSkeleton } from '../../ui/skeletons/cards'
import { SkeletonGate } from '../../ui/skeletons/SkeletonGate'
import { formatCount } from '../../utils/text/formatCount'
import { RateButton } from '../page/RateButton'
import { StudyLoadError, StudyMessage } from '../page/StudyMessage'
import { UndoRatingButton } from '../page/UndoRatingButton'
import { parseReviewLimit } from './reviewPass'
import { useCustomReview } from './useCustomReview'
import '../page/studyPage.css'
import './customReview.css'

/**
 * The kinds go to `review.give` unchanged. `as const` keeps them as literal types, which the
 * answer type of the hook requires.
 */
const ANSWERS = [
  { kind: 'again', label: '重来', fill: 'var(--rate-again)' },
  { kind: 'remember', label: '记住', fill: 'var(--rate-easy)' },
] as const

/** Drills the most difficult cards without touching their schedule. */
export function CustomReviewPage() {
  const [query] = useSearchParams()
  const limit = parseReviewLimit(query.get('limit'))
  // The key mounts a new `CustomReview` when the limit changes, so an open edit sheet and the
  // state of the old pass do not carry over.
  return <CustomReview key={limit} limit={limit} />
}

function CustomReview({ limit }: { limit: number }) {
  const review = useCustomReview(limit)
  const { phase, cards, index, answer, canUndo } = review
  // Undefined for an empty queue as well as after the last card, so the checks below rely on it
  // instead of comparing the index.
  const card = cards[index]
  const sections = useCardBackSections()
  const [editedCard, setEditedCard] = useState<Card | null>(null)
  useHardwareBack(ROUTES.reviewStats)

  function body() {
    // Loading and failure must be tested before the missing card: both have an empty queue and
    // would otherwise show the end message.
    if (phase === 'loading') return null
    if (phase === 'failed') return <StudyLoadError onRetry={review.retry} />
    if (!card)
      return <PassEnd count={cards.length} onUndo={canUndo ? review.takeBack : undefined} />
    // The key is the turn and not the card id. When "again" is given to the only card left, the
    // same card returns at index 0, and only the turn tells that a fresh face is due.
    return (
      <StudyFace
        key={review.turn}
        card={card}
        isFlipped={phase !== 'front'}
        onFlip={review.flip}
        replayAudioKey={phase === 'front' ? 'front' : 'back'}
        detail={<CardBackDetail data={cardToBackDetail(card)} {...sections} />}
        tray={ANSWERS.map(({ kind, label, fill }) => (
          <RateButton
            key={kind}
            label={label}
            fill={fill}
            pressed={answer === kind}
            usual={kind === 'remember'}
            onRate={() => review.give(kind)}
          />
        ))}
      />
    )
  }

  // The index counts the cards passed in the current round. Answering "again" on the second of
  // three cards leaves two in the queue, and the counter goes from 1 / 3 to 0 / 2.
  const counter = card && (
    <span key={index} className="drill-counter num">
      {index} / {cards.length}
    </span>
  )
  // The answer is set only while the card is leaving. At other times it is null and React leaves
  // the attribute out.
  return (
    <div className="page study drill" data-answer={answer}>
      <SubPageHeader title={counter} onBack={() => goBackTo(ROUTES.reviewStats)}>
        {card && <UndoRatingButton variant="icon" enabled={canUndo} onClick={review.takeBack} />}
        {card && isSummary(card) && (
          <IconButton
            icon="pencil"
            size={20}
            label="编辑卡片"
            onClick={() => {
              focusStudiedCard()
              setEditedCard(card)
            }}
          />
        )}
      </SubPageHeader>
      <SkeletonGate
        route
        ready={phase !== 'loading'}
        className="study-card"
        skeleton={<CustomReviewSkeleton />}
      >
        {body()}
      </SkeletonGate>
      <CardDetailSheet
        card={editedCard}
        initialStage="edit"
        onSaved={review.replaceCard}
        onClose={() => setEditedCard(null)}
      />
    </div>
  )
}

function PassEnd({ count, onUndo }: { count: number; onUndo?: () => void }) {
  const homeButton = (
    <Button variant="primary" onClick={() => goBackTo(ROUTES.flashcardHome)}>
      返回首页
    </Button>
  )
  // An empty queue offers only the way home. After a finished pass the undo button is there too,
  // as long as the hook allows taking the last answer back.
  return count === 0 ? (
    <StudyMessage icon="cards" title="暂无卡片" text="没有可复习的卡片">
      {homeButton}
    </StudyMessage>
  ) : (
    <StudyMessage
      icon="check"
      title="复习完成！"
      text={`已完成本次全部 ${formatCount(count)} 张卡片`}
    >
      {onUndo && <UndoRatingButton variant="soft" onClick={onUndo} />}
      {homeButton}
    </StudyMessage>
  )
}
