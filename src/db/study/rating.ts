import {
  type Card,
  CardType,
  db,
  type NewRecord,
  type RevlogEntry,
  type SchedulingFields,
} from '../schema'
import { scheduleReview } from './scheduler'

/** Schedules a card by its rating; the card and its log entry are written together or not at all. */
export async function rateCard(
  card: Card,
  ease: number,
  now = Date.now(),
  { source }: Pick<RevlogEntry, 'source'> = {},
): Promise<{ updatedCard: Card; revlogId: number }> {
  const { cardUpdates, revlogEntry } = scheduleReview(card, ease, now)
  const revlogId = await db.transaction('rw', db.cards, db.revlogs, async () => {
    await db.cards.update(card.id, { ...cardUpdates })
    return addRevlog(source ? { ...revlogEntry, source } : revlogEntry)
  })
  return { updatedCard: { ...card, ...cardUpdates }, revlogId }
}

/** Takes a rating back: `fields` are the card's scheduling fields from before it. */
export function undoRate(
  cardId: number,
  fields: SchedulingFields,
  revlogId: number,
): Promise<void> {
  return db.transaction('rw', db.cards, db.revlogs, async () => {
    await db.cards.update(cardId, { ...fields })
    await db.revlogs.delete(revlogId)
  })
}

/** Exactly what a rating may change. */
export function schedulingFieldsOf(card: Card): SchedulingFields {
  return {
    type: card.type,
    queue: card.queue,
    interval: card.interval,
    repetitions: card.repetitions,
    lapses: card.lapses,
    stability: card.stability,
    difficulty: card.difficulty,
    learnStep: card.learnStep,
    easeFactor: card.easeFactor,
    originalInterval: card.originalInterval,
    lastReviewAt: card.lastReviewAt,
    nextReviewAt: card.nextReviewAt,
  }
}

export function addRevlog(log: NewRecord<RevlogEntry>): Promise<number> {
  return db.revlogs.add(log)
}

/** The cards whose ratings tell of remembering and forgetting, from the index alone. */
export async function getReviewRelearnCardIds(): Promise<Set<number>> {
  const cards = db.cards.where('type').anyOf(CardType.Review, CardType.Relearn)
  return new Set(await cards.primaryKeys())
}
