import { DAY_MS, dateKey } from '../../utils/time/days'
import { dayRange } from '../days'
import { type RevlogEntry, SEC_PER_DAY } from '../schema'

/** By day key. */
export type DayCounts = ReadonlyMap<string, number>

/** A record of the review log, or its compact copy, which tells by a number what came from an article. */
type Review = Pick<RevlogEntry, 'cardId' | 'interval' | 'reviewAt' | 'source'> & {
  isArticle?: number
}

interface ReviewDay {
  start: number
  end: number
  reviewCount: number
  /** By card id. */
  lastReviews: Map<number, Review>
}

export function countReviewDays(reviews: Iterable<Review>): ReviewDayCounter {
  const days = new ReviewDayCounter()
  for (const review of reviews) days.add(review)
  return days
}

export function countByDay(times: Iterable<number>): DayCounts {
  const reviews = Array.from(times, (reviewAt) => ({ reviewAt, cardId: 0, interval: 0 }))
  return countReviewDays(reviews).countReviews()
}

/** Counts what was studied on each day, leaving out days without any. Reviews may come in any order. */
export class ReviewDayCounter {
  readonly #days = new Map<string, ReviewDay>()
  /** Under each day of universal time the local days that touch it: dates take long to work out. */
  readonly #nearby = new Map<number, ReviewDay[]>()

  add(review: Review): void {
    const day = this.#dayOf(review.reviewAt)
    if (!review.isArticle && review.source !== 'article') day.reviewCount++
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
      for (const review of lastReviews.values()) if (isLearned(review)) learned++
      return learned
    })
  }

  /** When the reviews were made that `countLearned` counts. */
  getLearnedTimes(): number[] {
    const reviews = [...this.#days.values()].flatMap(({ lastReviews }) => [...lastReviews.values()])
    return reviews.filter(isLearned).map(({ reviewAt }) => reviewAt)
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

function isLearned({ interval }: Review): boolean {
  return interval > SEC_PER_DAY
}
