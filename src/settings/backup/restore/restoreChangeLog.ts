import {
  changeOfTotal,
  type DayTotals,
  db,
  readSetting,
  totalsOfLog,
  type VocabChangeBatch,
  writeSetting,
} from '../../../db/database'
import { SETTINGS } from '../../../db/settingKeys'
import { numberOrZero, parseJsonRecord } from '../../../utils/json'
import type { BackupState } from '../backupFormat'
import { replaceRows, withoutId } from './restoreSteps'

/**
 * Joins the log of known words with the backup's. The statuses and the total that it was written up
 * to belong to it: with those of another log, the next look at the words would log them all again.
 */
export async function restoreChangeLog({ vocabChangeLog, settings }: BackupState): Promise<void> {
  const ours = {
    log: withNumbers(await db.vocabChangeLog.orderBy('timestamp').toArray()),
    statuses: await readSetting(SETTINGS.loggedWordStatuses),
    total: await readSetting(SETTINGS.loggedWordTotal).then((total) => String(total ?? '')),
    days: await readSetting(SETTINGS.knownWordsByDay),
  }
  const textOf = (key: string) => settings.find((row) => row.key === key)?.value ?? ''
  const theirs = {
    log: withNumbers(vocabChangeLog.toSorted((a, b) => a.timestamp - b.timestamp)),
    statuses: textOf(SETTINGS.loggedWordStatuses.key),
    total: textOf(SETTINGS.loggedWordTotal.key),
    days: SETTINGS.knownWordsByDay.parse(textOf(SETTINGS.knownWordsByDay.key)) ?? {},
  }
  const now = Date.now()
  // A clock that ran ahead must not win over all later changes.
  const lastChange = ({ log, statuses }: typeof ours) =>
    statuses ? Math.min(log.at(-1)?.timestamp ?? 0, now) : -1
  const [newer, older] = lastChange(theirs) > lastChange(ours) ? [theirs, ours] : [ours, theirs]

  const log = joinLogs(newer.log, older.log)
  if (log.length > ours.log.length) await replaceRows(db.vocabChangeLog, log.map(withoutId))
  const statuses = { ...parseJsonRecord(older.statuses), ...parseJsonRecord(newer.statuses) }
  const upTo = [
    { key: SETTINGS.loggedWordStatuses.key, value: newer.statuses && JSON.stringify(statuses) },
    { key: SETTINGS.loggedWordTotal.key, value: newer.total },
  ]
  await db.settings.bulkPut(upTo.filter(({ value }) => value))
  // Without a record of its own, the newer log tells the totals itself.
  const [firstDay] = Object.keys(newer.days).sort()
  if (firstDay === undefined) return db.settings.delete(SETTINGS.knownWordsByDay.key)
  // Only where they were never recorded: a change is logged under the day of its review, which may
  // lie long before it was counted.
  const olderDays = Object.keys(older.days).length > 0 ? older.days : totalsOfLog(older.log)
  await writeSetting(SETTINGS.knownWordsByDay, {
    ...daysBefore(firstDay, olderDays),
    ...newer.days,
  })
}

/** Devices count differently, so their days are not mixed: each would seem to be a gain or a loss. */
function daysBefore(firstDay: string, totals: DayTotals): DayTotals {
  return Object.fromEntries(Object.entries(totals).filter(([day]) => day < firstDay))
}

/** Both logs keep a running total, which has to run on through the joined one. */
function joinLogs(newer: VocabChangeBatch[], older: VocabChangeBatch[]): VocabChangeBatch[] {
  const changes = new Map<string, { batch: VocabChangeBatch; change: number }>()
  for (const log of [newer, older]) {
    for (const [at, batch] of log.entries()) {
      const { timestamp, source, changeType, lemmas } = batch
      const key = JSON.stringify([timestamp, source, changeType, lemmas])
      const before = log[at - 1]
      const change = before ? batch.totalAfter - before.totalAfter : changeOfTotal(batch)
      if (!changes.has(key)) changes.set(key, { batch, change })
    }
  }
  let total: number | undefined
  return [...changes.values()]
    .sort((a, b) => a.batch.timestamp - b.batch.timestamp)
    .map(({ batch, change }) => {
      // A vocabulary test counts all words anew.
      const isCounted = total === undefined || batch.source === 'mle_test'
      total = isCounted ? batch.totalAfter : total! + change
      return { ...batch, totalAfter: total }
    })
}

/** For a log in order of time. One missing number would leave none to all later totals. */
function withNumbers(log: VocabChangeBatch[]): VocabChangeBatch[] {
  let total = 0
  return log.map((batch) => {
    const isCounted = Number.isFinite(batch.totalAfter)
    total = isCounted ? batch.totalAfter : total + changeOfTotal(batch)
    return {
      ...batch,
      lemmas: batch.lemmas ?? [],
      count: numberOrZero(batch.count),
      netChange: numberOrZero(batch.netChange),
      totalAfter: total,
    }
  })
}
