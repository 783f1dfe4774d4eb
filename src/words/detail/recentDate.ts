import { DAY_MS, dateKey } from '../../utils/time/days'
import { relativeTimeText } from '../../utils/time/relativeTime'

const WEEK_MS = 7 * DAY_MS

/** How long ago something happened; after a week its date. */
export function formatRecentDate(time: number, now = Date.now()): string {
  return now - time < WEEK_MS ? relativeTimeText(time, now) : dateKey(time)
}
