import { useCallback, useEffect } from 'react'
import type { Card } from '../../db/database'
import { useToast } from '../../ui/overlays/useToast'
import { useLoaded } from '../../ui/useLoaded'
import { dateKey } from '../../utils/time/days'
import { useTodayKey } from '../../utils/time/useTodayKey'
import { answerCard, loadReviewCards, type ReviewAnswer, type ReviewPass } from './reviewPass'
import { applyUndoEntry } from './reviewUndo'

interface ReviewState extends ReviewPass {
  phase: 'loading' | 'failed' | 'front' | 'back' | 'leaving'
  /** The last one given; the card is leaving with it. */
  answer: ReviewAnswer | null
  /** Grows whenever a card comes on screen, even the same one. */
  turn: number
}

/** As long as the slide in the stylesheet. */
const SLIDE_OUT_MS = 280

const START: ReviewState = {
  phase: 'front',
  cards: [],
  index: 0,
  undo: null,
  answer: null,
  turn: 0,
}

/** One pass through the most difficult cards. It writes nothing to the database. */
export function useCustomReview(limit: number) {
  const load = useCallback(
    async (): Promise<ReviewState> => ({ ...START, cards: await loadReviewCards(limit) }),
    [limit],
  )
  const { value, failed, retry, setValue: setState } = useLoaded(load, 'CustomReviewPage')
  const state = value ?? { ...START, phase: failed ? 'failed' : 'loading' }
  const { phase, cards, undo } = state
  const toast = useToast()
  const today = useTodayKey()

  useEffect(() => {
    if (phase !== 'leaving') return
    const timer = setTimeout(() => {
      const dayKey = dateKey(Date.now())
      setState((last) => last && showCard(last, answerCard(last, last.answer!, dayKey)))
    }, SLIDE_OUT_MS)
    return () => clearTimeout(timer)
  }, [phase, setState])

  return {
    ...state,
    canUndo: undo?.dateKey === today && phase !== 'leaving',
    retry,
    flip: () => setState((last) => last && { ...last, phase: 'back' }),
    // A second tap while the card slides out must not answer the next one.
    give: (answer: ReviewAnswer) =>
      setState((last) => (last?.phase === 'back' ? { ...last, phase: 'leaving', answer } : last)),
    takeBack() {
      if (undo?.dateKey !== dateKey(Date.now())) return setState({ ...state, undo: null })
      const { restored, ...pass } = applyUndoEntry(cards, undo)
      setState(showCard(state, { ...pass, undo: null }))
      if (!restored) toast.show('撤回失败，请重试', { tone: 'error' })
    },
    replaceCard: (saved: Card) =>
      setState(
        (last) =>
          last && {
            ...last,
            cards: last.cards.map((card) => (card.id === saved.id ? saved : card)),
          },
      ),
  }
}

function showCard({ turn }: ReviewState, pass: ReviewPass): ReviewState {
  return { ...pass, phase: 'front', answer: null, turn: turn + 1 }
}
