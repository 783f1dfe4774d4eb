/** What one day of study came to; every record of it is made by `countEach`. */
export interface DayCounters {
  /** Cards that have left the queue for a day or more. */
  totalLearned: number
  /** New cards among the cards studied. */
  newLearned: number
  /** Seconds of active study. */
  studyTime: number
  /** Those of them spent on new cards and their first steps. */
  newCardTime: number
}

export const NOTHING_DONE: Readonly<DayCounters> = {
  totalLearned: 0,
  newLearned: 0,
  studyTime: 0,
  newCardTime: 0,
}

const COUNTERS = Object.keys(NOTHING_DONE) as (keyof DayCounters)[]

/** A record of all counters, each worked out from its name. */
export function countEach(countOf: (counter: keyof DayCounters) => number): DayCounters {
  const counts = COUNTERS.map((counter) => [counter, countOf(counter)])
  return Object.fromEntries(counts) as Record<keyof DayCounters, number>
}
