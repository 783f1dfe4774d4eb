/*
 * Reads the order and the hidden sections of a card's back through a live query, with the usual
 * order and nothing hidden as its default.
 */
import {
  type CardBackSection,
  DEFAULT_CARD_BACK_SECTION_ORDER,
  getCardBackHiddenSections,
  getCardBackSectionOrder,
} from '../../db/database'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'

interface CardBackSections {
  order: readonly CardBackSection[]
  hidden: readonly CardBackSection[]
}

const DEFAULT_SECTIONS: CardBackSections = { order: DEFAULT_CARD_BACK_SECTION_ORDER, hidden: [] }

/** How the user has arranged what stands under a card's back. */
export function useCardBackSections(): CardBackSections {
  return useLiveStoreQuery(readSections, [], DEFAULT_SECTIONS)
}

async function readSections(): Promise<CardBackSections> {
  // The two are returned as one value, and if either read fails, the whole query function fails.
  const [order, hidden] = await Promise.all([
    getCardBackSectionOrder(),
    getCardBackHiddenSections(),
  ])
  return { order, hidden }
}
