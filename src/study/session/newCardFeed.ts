import {
  countNewCardsAfter,
  type DailyStudyPlan,
  fetchNewCardPage,
  fetchNewCardPageFromIndex,
  NEW_CARD_PAGE_SIZE,
  type NewCardIndex,
} from '../../db/database'
import type { Card } from '../../db/schema'

/** Where the day's further new cards come from: one book (or wordbook) after another. */
export interface NewCardFeed {
  orderedBookIds: number[]
  scopeByBook: ReadonlyMap<number, number[]>
  /** Present when the scope consists of books. */
  newCardIndex: NewCardIndex | null
  /** The root that feeds new cards now; null when nothing more can be had. */
  newCardBookId: number | null
  /** How far that root has been read: a place in its index list … */
  newCardIndexPos: number
  /** … or, without an index, the `randomOrder` of the last card. */
  newCardCursor: number
}

export const EMPTY_FEED: NewCardFeed = {
  orderedBookIds: [],
  scopeByBook: new Map(),
  newCardIndex: null,
  newCardBookId: null,
  newCardIndexPos: 0,
  newCardCursor: -1,
}

/** The feed after the plan's first page. */
export function openFeed(plan: DailyStudyPlan): NewCardFeed {
  const { orderedBookIds, scopeByBook, newCardIndex, newCardBookId, newCards } = plan
  const feed: NewCardFeed = {
    orderedBookIds,
    scopeByBook,
    newCardIndex,
    newCardBookId,
    newCardIndexPos: newCards.length,
    newCardCursor: newCards.at(-1)?.randomOrder ?? -1,
  }
  const isBookRead =
    newCards.length < NEW_CARD_PAGE_SIZE || feed.newCardIndexPos >= listLength(feed)
  return isBookRead ? nextBook(feed) : feed
}

/** The next new cards, from the first book that still has some. */
export async function readNewCardPage(
  feed: NewCardFeed,
): Promise<{ cards: Card[]; feed: NewCardFeed }> {
  let reading = feed
  while (reading.newCardBookId !== null) {
    const page = await readBookPage(reading, reading.newCardBookId)
    if (page.cards.length > 0) return page
    reading = page.feed
  }
  return { cards: [], feed: reading }
}

/** All new cards that the plan's scope can still give today, counted no further than `wanted`. */
export async function countNewCards(plan: DailyStudyPlan, wanted: number): Promise<number> {
  const firstPage = plan.newCards.length
  if (plan.newCardIndex || plan.newCardCount > 0) return plan.newCardCount
  if (firstPage < NEW_CARD_PAGE_SIZE || wanted <= firstPage) return firstPage
  const cursor = plan.newCards.at(-1)?.randomOrder ?? -1
  return firstPage + (await countNewCardsAfter(plan.scopeDeckIds, cursor, wanted - firstPage))
}

async function readBookPage(feed: NewCardFeed, bookId: number) {
  if (feed.newCardIndex) {
    const cards = await fetchNewCardPageFromIndex(feed.newCardIndex, bookId, feed.newCardIndexPos)
    const newCardIndexPos = feed.newCardIndexPos + NEW_CARD_PAGE_SIZE
    const isBookRead = newCardIndexPos >= listLength(feed)
    return { cards, feed: isBookRead ? nextBook(feed) : { ...feed, newCardIndexPos } }
  }
  const cards = await fetchNewCardPage(feed.scopeByBook.get(bookId) ?? [], feed.newCardCursor)
  const last = cards.at(-1)
  const isBookRead = !last || cards.length < NEW_CARD_PAGE_SIZE
  return { cards, feed: isBookRead ? nextBook(feed) : { ...feed, newCardCursor: last.randomOrder } }
}

function nextBook(feed: NewCardFeed): NewCardFeed {
  const at = feed.orderedBookIds.indexOf(feed.newCardBookId ?? -1)
  const next = at < 0 ? undefined : feed.orderedBookIds[at + 1]
  return { ...feed, newCardBookId: next ?? null, newCardIndexPos: 0, newCardCursor: -1 }
}

/** How many cards the index lists for the current book; unlimited without an index. */
function listLength({ newCardIndex, newCardBookId }: NewCardFeed): number {
  if (!newCardIndex || newCardBookId === null) return Number.POSITIVE_INFINITY
  return newCardIndex.byRoot.get(newCardBookId)?.length ?? 0
}
