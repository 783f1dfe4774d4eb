import { useEffect, useMemo, useRef, useState } from 'react'
import {
  type Card,
  type CardPage,
  deleteCard as deleteStoredCard,
  getCardsByDeckPaginated,
} from '../../db/database'
import {
  DECK_CARDS_PAGE_SIZE,
  invalidateDeckCards,
  peekDeckCards,
  putDeckCards,
} from './deckCardsCache'

interface CardList extends CardPage {
  phase: 'loading' | 'ready' | 'loadingMore'
}

const NOTHING_YET: CardList = { cards: [], hasMore: true, lastId: null, phase: 'loading' }

/** The cards of a deck and the decks below it, page by page. Mount it anew for another deck. */
export function useCardsPaginated(deckId: number) {
  const [list, setList] = useState<CardList>(() => {
    const cached = peekDeckCards(deckId)
    return cached ? { ...cached, phase: 'ready' } : NOTHING_YET
  })
  /** Counts first pages; a page that was asked for before the latest one is dropped. */
  const generation = useRef(0)
  const isLoadingMore = useRef(false)

  async function loadFirstPage() {
    const asked = ++generation.current
    try {
      const page = await getCardsByDeckPaginated(deckId, null, DECK_CARDS_PAGE_SIZE)
      if (asked !== generation.current) return
      generation.current++
      putDeckCards(deckId, page)
      setList({ ...page, phase: 'ready' })
    } catch (error) {
      console.error('[useCardsPaginated] loadFirstPage 查询失败:', error)
      if (asked !== generation.current) return
      setList((shown) => ({ ...shown, lastId: null, phase: 'ready' }))
    }
  }

  async function loadMore() {
    if (isLoadingMore.current || list.phase !== 'ready' || !list.hasMore || !list.lastId) return
    const asked = generation.current
    isLoadingMore.current = true
    setList((shown) => ({ ...shown, phase: 'loadingMore' }))
    const page = await getCardsByDeckPaginated(deckId, list.lastId, DECK_CARDS_PAGE_SIZE).catch(
      (error) => console.error('[useCardsPaginated] loadMore 查询失败:', error),
    )
    isLoadingMore.current = false
    if (asked !== generation.current) return
    // Pages run down the ids, so none repeats a card of the ones before.
    setList((shown) => ({
      ...(page ? { ...page, cards: [...shown.cards, ...page.cards] } : shown),
      phase: 'ready',
    }))
  }

  function reload() {
    invalidateDeckCards(deckId)
    setList((shown) => ({ ...shown, phase: 'loading' }))
    loadFirstPage()
  }

  function changeCards(change: (cards: Card[]) => Card[]) {
    // The pages of the decks above and below hold the same card.
    invalidateDeckCards()
    setList((shown) => ({ ...shown, cards: change(shown.cards) }))
  }

  async function deleteCard(cardId: number) {
    await deleteStoredCard(cardId)
    changeCards((cards) => cards.filter(({ id }) => id !== cardId))
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, also to refresh a cached page
  useEffect(() => {
    loadFirstPage()
    return () => void generation.current++
  }, [])

  // Deletions can leave a list too short to scroll, and only scrolling asks for more.
  const isShort = list.cards.length < DECK_CARDS_PAGE_SIZE / 2
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each time it gets short
  useEffect(() => {
    if (isShort) loadMore()
  }, [isShort])

  return {
    cards: useMemo(() => list.cards.toSorted(lastReviewedFirst), [list.cards]),
    loading: list.phase === 'loading',
    loadingMore: list.phase === 'loadingMore',
    hasMore: list.hasMore,
    loadMore,
    reload,
    deleteCard,
    replaceCard: (saved: Card) =>
      changeCards((cards) => cards.map((card) => (card.id === saved.id ? saved : card))),
  }
}

function lastReviewedFirst(a: Card, b: Card): number {
  return (b.lastReviewAt || 0) - (a.lastReviewAt || 0) || b.id - a.id
}
