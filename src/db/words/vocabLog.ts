import { numberOrZero, parseJsonRecord } from '../../utils/json'
import { dateKey, previousDateKey } from '../../utils/time/days'
import { db, type NewRecord, type VocabChangeBatch, type VocabChangeSource } from '../schema'
import { SETTINGS } from '../settingKeys'
import { readSetting, writeSetting } from '../settings'

/** Known words at the end of a day, by day key; days on which they were not counted are missing. */
export type DayTotals = Record<string, number>

type CountedTotal = Pick<VocabChangeBatch, 'timestamp' | 'totalAfter'>

/** Evidence that the user knows a word, which may have counted as known before. */
export const CONFIRM_CHANGE_TYPES: ReadonlySet<string> = new Set([
  'spotCheckConfirmed',
  'readingConfirmed',
  'readingRecognized',
  'reMastered',
  'newMastered',
])

export async function addChangeBatches(batches: NewRecord<VocabChangeBatch>[]): Promise<void> {
  if (batches.length) await db.vocabChangeLog.bulkAdd(batches)
}

/** The changes to the known words, of one source or of all, the last ones first. */
export function getChangeBatches(
  offset: number,
  limit: number,
  source?: VocabChangeSource,
): Promise<VocabChangeBatch[]> {
  const batches = source ? batchesOf(source) : db.vocabChangeLog.orderBy('timestamp')
  return batches.reverse().offset(offset).limit(limit).toArray()
}

export function getChangeBatchCount(source?: VocabChangeSource): Promise<number> {
  return source ? batchesOf(source).count() : db.vocabChangeLog.count()
}

export function getBatchById(id: number): Promise<VocabChangeBatch | undefined> {
  return db.vocabChangeLog.get(id)
}

/** The changes from `start` on and before `end`, the last ones first. */
export function getChangeBatchesInRange(start: number, end: number): Promise<VocabChangeBatch[]> {
  return db.vocabChangeLog.where('timestamp').between(start, end).reverse().toArray()
}

export function isConfirmBatch({ changeType }: Pick<VocabChangeBatch, 'changeType'>): boolean {
  return CONFIRM_CHANGE_TYPES.has(changeType)
}

/** How many words a spot check confirmed and how many it corrected; null for other changes. */
export function spotCheckParts({
  changeType,
  lemmaKnown,
}: Pick<VocabChangeBatch, 'changeType' | 'lemmaKnown'>): {
  confirm: number
  correct: number
} | null {
  if (changeType !== 'spotCheck' || !lemmaKnown) return null
  const confirm = lemmaKnown.filter(Boolean).length
  return { confirm, correct: lemmaKnown.length - confirm }
}

/** The test that gave the first estimate; it finds words and adds none. */
export function isFirstTest({ meta }: Pick<VocabChangeBatch, 'meta'>): boolean {
  return parseJsonRecord(meta)?.from === 0
}

/** By how much a batch moved the total: words that counted as known before add nothing. */
export function changeOfTotal(
  batch: Pick<VocabChangeBatch, 'changeType' | 'netChange' | 'meta'>,
): number {
  const { totalChange } = parseJsonRecord(batch.meta) ?? {}
  if (typeof totalChange === 'number') return totalChange
  const addsNothing = batch.changeType === 'readingConfirmed' || isFirstTest(batch)
  return addsNothing ? 0 : numberOrZero(batch.netChange)
}

/**
 * Reads the recorded totals. The log alone can't tell them: some changes have no batch, such as the
 * loss of a deleted card's word.
 */
export async function getDayTotals(): Promise<DayTotals> {
  const recorded = await readSetting(SETTINGS.knownWordsByDay)
  if (Object.keys(recorded).length > 0) return recorded
  return totalsOfLog(await db.vocabChangeLog.orderBy('timestamp').toArray())
}

/** For a log from before the totals were recorded, its oldest batch first. */
export function totalsOfLog(batches: VocabChangeBatch[]): DayTotals {
  const [first] = batches
  if (!first) return {}
  const startTotal = first.totalAfter - changeOfTotal(first)
  return withTotals({ [previousDateKey(first.timestamp)]: startTotal }, batches)
}

/**
 * For totals in order of time. The first one ever is no gain: the day before gets it, too. Days before
 * the last count are over: older evidence only takes effect now, by another estimate or the deletion
 * of a card.
 */
export async function recordDayTotals(counted: CountedTotal[]): Promise<void> {
  const today = dateKey(Date.now())
  // While the device's clock was wrong, days to come may have been counted.
  const days = Object.entries(await getDayTotals()).filter(([day]) => day <= today)
  const totals = Object.fromEntries(days)
  const lastDay = Object.keys(totals).sort().at(-1) ?? ''
  const [first] = counted
  if (first && !lastDay) totals[previousDateKey(first.timestamp)] = first.totalAfter
  const open = counted.filter(({ timestamp }) => dateKey(timestamp) >= lastDay)
  await writeSetting(SETTINGS.knownWordsByDay, withTotals(totals, open))
}

/** What the batches of each day add to the total, by day key. */
export function aggregateByDay(batches: VocabChangeBatch[]): Map<string, number> {
  const changes = new Map<string, number>()
  for (const batch of batches) {
    const day = dateKey(batch.timestamp)
    changes.set(day, (changes.get(day) ?? 0) + changeOfTotal(batch))
  }
  return changes
}

function withTotals(totals: DayTotals, counted: CountedTotal[]): DayTotals {
  const byDay = counted.map(({ timestamp, totalAfter }) => [dateKey(timestamp), totalAfter])
  return { ...totals, ...Object.fromEntries(byDay) }
}

function batchesOf(source: VocabChangeSource) {
  return db.vocabChangeLog.where('source').equals(source)
}
