import { DAY_MS, dateKey } from '../../utils/time/days'
import { dayRange } from '../days'
import { type RevlogEntry, SEC_PER_DAY } from '../schema'
import { SETTINGS } from '../settingKeys'
import { readSetting, writeSetting } from '../settings'

type Review = Pick<RevlogEntry, 'cardId' | 'interval' | 'reviewAt'> & { isArticle?: unknown }

interface ReviewDay {
  start: number
  end: number
  reviewCount: number
  /** By card id. */
  lastReviews: Map<number, Review>
}

/** Counts by day key; days without any are left out. */
type DayCounts = ReadonlyMap<string, number>

/** Counts what was studied on each day. Reviews may come in any order. */
export class ReviewDayCounter {
  readonly #days = new Map<string, ReviewDay>()
  /** Under each day of universal time the local days that touch it: dates take long to work out. */
  readonly #nearby = new Map<number, ReviewDay[]>()

  add(review: Review): void {
    const day = this.#dayOf(review.reviewAt)
    if (!review.isArticle) day.reviewCount++
    const known = day.lastReviews.get(review.cardId)
    if (!known || review.reviewAt > known.reviewAt) day.lastReviews.set(review.cardId, review)
  }

  /** Reviews made in daily articles don't count. */
  countReviews(): DayCounts {
    return this.#countEach(({ reviewCount }) => reviewCount)
  }

  /** The cards that the day's last review left with more than one day. */
  countLearned(): DayCounts {
    return this.#countEach(({ lastReviews }) => {
      let learned = 0
      for (const { interval } of lastReviews.values()) if (interval > SEC_PER_DAY) learned++
      return learned
    })
  }

  #countEach(countOf: (day: ReviewDay) => number): DayCounts {
    const counts = [...this.#days].map(([key, day]) => [key, countOf(day)] as const)
    return new Map(counts.filter(([, count]) => count > 0))
  }

  #dayOf(time: number): ReviewDay {
    const nearby = this.#nearby.get(Math.floor(time / DAY_MS))
    const found = nearby?.find(({ start, end }) => time >= start && time < end)
    if (found) return found
    const key = dateKey(time)
    const day = this.#days.get(key) ?? { ...dayRange(key), reviewCount: 0, lastReviews: new Map() }
    this.#days.set(key, day)
    for (const bound of [day.start, day.end - 1]) {
      const utcDay = Math.floor(bound / DAY_MS)
      this.#nearby.set(utcDay, [...(this.#nearby.get(utcDay) ?? []), day])
    }
    return day
  }
}

/** What was studied with cards that are deleted together with their reviews; it still counts. */
export async function getDeletedStudy(): Promise<{ reviews: DayCounts; learned: DayCounts }> {
  const [reviews, learned] = await Promise.all([
    readSetting(SETTINGS.deletedReviews),
    readSetting(SETTINGS.deletedLearnedCards),
  ])
  return { reviews: new Map(Object.entries(reviews)), learned: new Map(Object.entries(learned)) }
}

/** Runs in the caller's transaction on the settings. */
export async function keepDeletedStudy(deleted: ReviewDayCounter): Promise<void> {
  const { reviews, learned } = await getDeletedStudy()
  for (const [setting, kept, added] of [
    [SETTINGS.deletedReviews, reviews, deleted.countReviews()],
    [SETTINGS.deletedLearnedCards, learned, deleted.countLearned()],
  ] as const) {
    if (added.size > 0) await writeSetting(setting, Object.fromEntries(sumByDay(kept, added)))
  }
}

export function sumByDay(counts: DayCounts, others: DayCounts): Map<string, number> {
  const sums = new Map(counts)
  for (const [day, count] of others) sums.set(day, (sums.get(day) ?? 0) + count)
  return sums
}
