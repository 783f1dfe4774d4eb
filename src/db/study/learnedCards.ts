import { dateKey } from '../../utils/time/days'
import { dayRange } from '../days'
import { type RevlogEntry, SEC_PER_DAY } from '../schema'
import { SETTINGS } from '../settingKeys'
import { readSetting, writeSetting } from '../settings'

type Review = Pick<RevlogEntry, 'cardId' | 'interval' | 'reviewAt'>

/**
 * Counts the cards that were learned on each day: those that the day's last review left with more
 * than one day. Reviews may come in any order.
 */
export class LearnedCardCounter {
  readonly #days = new Map<string, Map<number, Review>>()
  /** Most reviews fall on the day of the one before, which saves working out their date. */
  #latest = { start: 0, end: 0, lastReviews: new Map<number, Review>() }

  add({ cardId, interval, reviewAt }: Review): void {
    if (reviewAt < this.#latest.start || reviewAt >= this.#latest.end) {
      const day = dateKey(reviewAt)
      const lastReviews = this.#days.get(day) ?? new Map()
      this.#days.set(day, lastReviews)
      this.#latest = { ...dayRange(day), lastReviews }
    }
    const { lastReviews } = this.#latest
    const known = lastReviews.get(cardId)
    if (!known || reviewAt > known.reviewAt) lastReviews.set(cardId, { cardId, interval, reviewAt })
  }

  /** By day key; days without a learned card are left out. */
  countByDay(): Map<string, number> {
    const counts = new Map<string, number>()
    for (const [day, lastReviews] of this.#days) {
      const learned = [...lastReviews.values()].filter(({ interval }) => interval > SEC_PER_DAY)
      if (learned.length > 0) counts.set(day, learned.length)
    }
    return counts
  }
}

/** Learned cards by day key whose reviews were deleted with them; they still count for the streak. */
export async function getDeletedLearnedCards(): Promise<Map<string, number>> {
  return new Map(Object.entries(await readSetting(SETTINGS.deletedLearnedCards)))
}

/** Runs in the caller's transaction on the settings. */
export async function keepDeletedLearnedCards(added: ReadonlyMap<string, number>): Promise<void> {
  if (added.size === 0) return
  const sums = sumByDay(await getDeletedLearnedCards(), added)
  await writeSetting(SETTINGS.deletedLearnedCards, Object.fromEntries(sums))
}

export function sumByDay(
  counts: ReadonlyMap<string, number>,
  others: ReadonlyMap<string, number>,
): Map<string, number> {
  const sums = new Map(counts)
  for (const [day, count] of others) sums.set(day, (sums.get(day) ?? 0) + count)
  return sums
}
