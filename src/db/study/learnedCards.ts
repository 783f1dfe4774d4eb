import { DAY_MS, dateKey } from '../../utils/time/days'
import { dayRange } from '../days'
import { type RevlogEntry, SEC_PER_DAY } from '../schema'
import { SETTINGS } from '../settingKeys'
import { readSetting, writeSetting } from '../settings'

type Review = Pick<RevlogEntry, 'cardId' | 'interval' | 'reviewAt'>

interface ReviewDay {
  start: number
  end: number
  /** By card id. */
  lastReviews: Map<number, Review>
}

/**
 * Counts the cards that were learned on each day: those that the day's last review left with more
 * than one day. Reviews may come in any order.
 */
export class LearnedCardCounter {
  readonly #days = new Map<string, ReviewDay>()
  /** Under each day of universal time the local days that touch it: dates take long to work out. */
  readonly #nearby = new Map<number, ReviewDay[]>()

  add(review: Review): void {
    const { lastReviews } = this.#dayOf(review.reviewAt)
    const known = lastReviews.get(review.cardId)
    if (!known || review.reviewAt > known.reviewAt) lastReviews.set(review.cardId, review)
  }

  /** By day key; days without a learned card are left out. */
  countByDay(): Map<string, number> {
    const counts = new Map<string, number>()
    for (const [key, { lastReviews }] of this.#days) {
      let learned = 0
      for (const { interval } of lastReviews.values()) if (interval > SEC_PER_DAY) learned++
      if (learned > 0) counts.set(key, learned)
    }
    return counts
  }

  #dayOf(time: number): ReviewDay {
    const nearby = this.#nearby.get(Math.floor(time / DAY_MS))
    const found = nearby?.find(({ start, end }) => time >= start && time < end)
    if (found) return found
    const key = dateKey(time)
    const day = this.#days.get(key) ?? { ...dayRange(key), lastReviews: new Map() }
    this.#days.set(key, day)
    for (const bound of [day.start, day.end - 1]) {
      const utcDay = Math.floor(bound / DAY_MS)
      this.#nearby.set(utcDay, [...(this.#nearby.get(utcDay) ?? []), day])
    }
    return day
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
