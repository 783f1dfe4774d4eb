import { numberOrZero, parseJsonRecord } from '../../utils/json'
import { db } from '../schema'
import { SETTINGS } from '../settingKeys'
import { setSetting } from '../settings'
import { countEach, type DayCounters } from './dayCounters'

/** A day's study as it is kept; the only history that statistics and the daily budget have. */
export interface DailySnapshot extends DayCounters {
  /** Share of the day's reviews that were remembered, from 0 to 1. */
  retention?: number
  retentionReviews?: number
}

const PREFIX = SETTINGS.dailySnapshot.key

/** Other settings share the prefix. */
const DAILY_KEY_RE = /^daily_\d{4}-\d{2}-\d{2}$/

/** The snapshots of these days, undefined for a day that has none or an unreadable one. */
export async function readDailySnapshots(
  dayKeys: string[],
): Promise<(DailySnapshot | undefined)[]> {
  const entries = await db.settings.bulkGet(dayKeys.map((day) => PREFIX + day))
  return entries.map((entry) => parseSnapshot(entry?.value))
}

/** Every day's snapshot by its day key. */
export async function readAllDailySnapshots(): Promise<Map<string, DailySnapshot>> {
  const snapshots = new Map<string, DailySnapshot>()
  for (const { key, value } of await db.settings.where('key').startsWith(PREFIX).toArray()) {
    const snapshot = DAILY_KEY_RE.test(key) && parseSnapshot(value)
    if (snapshot) snapshots.set(key.slice(PREFIX.length), snapshot)
  }
  return snapshots
}

export function writeDailySnapshot(dayKey: string, snapshot: DailySnapshot): Promise<void> {
  return setSetting(PREFIX + dayKey, JSON.stringify(snapshot))
}

function parseSnapshot(text: string | undefined): DailySnapshot | undefined {
  const stored = parseJsonRecord(text)
  if (!stored) return undefined
  const { retention, retentionReviews } = stored
  return {
    ...countEach((counter) => numberOrZero(stored[counter])),
    ...(typeof retention === 'number' && { retention }),
    ...(typeof retentionReviews === 'number' && { retentionReviews }),
  }
}
