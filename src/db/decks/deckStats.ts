import { todayRange } from '../days'
import { CardQueue, CardType, db } from '../schema'
import { ancestorsOf, indexDecks } from './deckPaths'

export interface DeckCounts {
  newCount: number
  learnCount: number
  /** Only the reviews that are due today or overdue. */
  reviewCount: number
  totalCount: number
}

/** Each deck's counts hold the cards of the decks below it too. */
export interface DeckStats {
  dueCounts: Map<number, number>
  cardCounts: Map<number, DeckCounts>
}

export function getAllDeckStats(): Promise<DeckStats> {
  return db.transaction('r', db.decks, db.cards, async () => {
    const decks = await db.decks.toArray()
    const countCards = await createCardCounter(Date.now())
    const stats: DeckStats = { dueCounts: new Map(), cardCounts: new Map() }
    for (const { id } of decks) {
      stats.dueCounts.set(id, 0)
      stats.cardCounts.set(id, { newCount: 0, learnCount: 0, reviewCount: 0, totalCount: 0 })
    }
    const index = indexDecks(decks)
    const own = await Promise.all(decks.map(({ id }) => countCards(id)))
    decks.forEach((deck, at) => {
      const { dueCount, ...counts } = own[at]!
      for (const { id } of new Set([deck, ...ancestorsOf(deck, index)])) {
        stats.dueCounts.set(id, stats.dueCounts.get(id)! + dueCount)
        const total = stats.cardCounts.get(id)!
        for (const key of Object.keys(counts) as (keyof DeckCounts)[]) total[key] += counts[key]
      }
    })
    return stats
  })
}

/**
 * Counts a deck's cards from the indexes alone, since reading the texts of all cards takes far
 * longer. The keys of all review cards would be many too, so a card is one when it is nothing else.
 */
async function createCardCounter(now: number) {
  const idsWith = async (field: 'type' | 'queue' | 'nextReviewAt', value: number) =>
    new Set(await db.cards.where(field).equals(value).primaryKeys())
  const [suspended, newType, newQueue, learn, relearn, learnQueue, scheduled] = await Promise.all([
    idsWith('nextReviewAt', -1),
    idsWith('type', CardType.New),
    idsWith('queue', CardQueue.New),
    idsWith('type', CardType.Learn),
    idsWith('type', CardType.Relearn),
    idsWith('queue', CardQueue.Learn),
    db.cards.where('nextReviewAt').between(0, todayRange(now).end, false, false).primaryKeys(),
    // After a count, a live query watches all cards for deletion. Otherwise it would note each id
    // that is read, which takes half as long as the reading.
    db.cards.where('deckId').below(0).count(),
  ])
  const due = new Set(scheduled)
  return async (deckId: number) => {
    const counts = { newCount: 0, learnCount: 0, reviewCount: 0, totalCount: 0, dueCount: 0 }
    for (const id of await db.cards.where('deckId').equals(deckId).primaryKeys()) {
      if (suspended.has(id)) continue
      counts.totalCount++
      if (newType.has(id)) {
        if (newQueue.has(id)) counts.newCount++
      } else if (learn.has(id) || relearn.has(id)) {
        counts.learnCount++
        counts.dueCount++
      } else if (due.has(id) && !newQueue.has(id) && !learnQueue.has(id)) {
        counts.reviewCount++
        counts.dueCount++
      }
    }
    return counts
  }
}
