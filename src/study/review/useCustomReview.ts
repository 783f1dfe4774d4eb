import { useEffect, useState } from 'react'
import type { Card } from '../../db/database'
import { useToast } from '../../ui/overlays/useToast'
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

const LOADING: ReviewState = {
  phase: 'loading',
  cards: [],
  index: 0,
  undo: null,
  answer: null,
  turn: 0,
}

/** One pass through the most difficult cards. It writes nothing to the database. */
export function useCustomReview(limit: number) {
  const [state, setState] = useState(LOADING)
  const { phase, cards, undo } = state
  const toast = useToast()
  const today = useTodayKey()

  useEffect(() => {
    if (phase !== 'loading') return
    let isCurrent = true
    loadReviewCards(limit).then(
      (loaded) => isCurrent && setState({ ...LOADING, phase: 'front', cards: loaded }),
      (error) => {
        console.error('[CustomReviewPage]', error)
        if (isCurrent) setState({ ...LOADING, phase: 'failed' })
      },
    )
    return () => {
      isCurrent = false
    }
  }, [phase, limit])

  useEffect(() => {
    if (phase !== 'leaving') return
    const timer = setTimeout(() => {
      const dayKey = dateKey(Date.now())
      setState((last) => showCard(last, answerCard(last, last.answer!, dayKey)))
    }, SLIDE_OUT_MS)
    return () => clearTimeout(timer)
  }, [phase])

  return {
    ...state,
    canUndo: undo?.dateKey === today && phase !== 'leaving',
    retry: () => setState(LOADING),
    flip: () => setState((last) => ({ ...last, phase: 'back' })),
    // A second tap while the card slides out must not answer the next one.
    give: (answer: ReviewAnswer) =>
      setState((last) => (last.phase === 'back' ? { ...last, phase: 'leaving', answer } : last)),
    takeBack() {
      if (undo?.dateKey !== dateKey(Date.now())) return setState({ ...state, undo: null })
      const { restored, ...pass } = applyUndoEntry(cards, undo)
      setState(showCard(state, { ...pass, undo: null }))
      if (!restored) toast.show('撤回失败，请重试', { tone: 'error' })
    },
    replaceCard: (saved: Card) =>
      setState((last) => ({
        ...last,
        cards: last.cards.map((card) => (card.id === saved.id ? saved : card)),
      })),
  }
}

function showCard({ turn }: ReviewState, pass: ReviewPass): ReviewState {
  return { ...pass, phase: 'front', answer: null, turn: turn + 1 }
}
