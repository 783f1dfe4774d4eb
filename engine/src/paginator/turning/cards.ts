import type { Writing } from '../chapter/direction'
import { isScrolled } from '../flow'
import type { PaginatorState } from '../state'

/** Cards turn only pages that follow each other from left to right. */
export function showsCards(state: PaginatorState, { vertical, rtl }: Writing): boolean {
  return state.host.hasAttribute('card-gesture-active') && !isScrolled(state) && !vertical && !rtl
}

/** Ends card mode, but keeps the cards in case it is switched on again. */
export function releaseCards(state: PaginatorState): void {
  const { cards } = state
  clearTimeout(cards.warmUpTimer)
  if (!cards.layer) return
  cards.cache = cards.layer.takeCache()
  cards.layer.destroy()
  cards.layer = null
}

/** The cards made in advance show another chapter or an old page colour. */
export function discardCards(state: PaginatorState): void {
  state.cards.layer?.invalidateTheme()
  for (const card of state.cards.cache?.warm.values() ?? []) card.remove()
  state.cards.cache = null
}
