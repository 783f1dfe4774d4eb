import {
  addChangeBatches,
  db,
  readSetting,
  recordDayTotals,
  type VocabChangeBatch,
  writeSetting,
} from '../../db/database'
import { outsideLiveQuery } from '../../db/outsideLiveQuery'
import { SETTINGS } from '../../db/settingKeys'
import { parseJsonRecord } from '../../utils/json'
import type { CocaFrequencyTable } from '../cocaFrequency'
import type { Reviews } from '../known/vocabCalibration'
import type { WordStatus } from '../known/wordStatus'
import { resolveChangeTimes } from './changeTimes'
import { batchesOf, diffStatuses, groupChanges } from './statusChanges'
import { queueWrite } from './writeQueue'

/** Logs how the statuses differ from those of the last call. The first call only stores them. */
export function detectAndWriteChanges(
  statuses: ReadonlyMap<string, WordStatus>,
  totalKnown: number,
  table: CocaFrequencyTable,
  cards: Reviews['cards'],
  revlogs: Reviews['revlogs'],
): Promise<void> {
  return queueWrite(async () => {
    const storedText = await readSetting(SETTINGS.loggedWordStatuses)
    const currentText = JSON.stringify(Object.fromEntries(statuses))
    const stored = storedText === currentText ? undefined : parseJsonRecord(storedText)
    const changes = stored ? diffStatuses(stored, statuses) : []
    const times = await resolveChangeTimes(changes, table, { cards, revlogs })
    const now = Date.now()
    await writeAtOnce(async () => {
      // Another tab has logged these changes meanwhile.
      if ((await readSetting(SETTINGS.loggedWordStatuses)) !== storedText) return
      const steps = groupChanges(changes, (lemma) => times.get(lemma) ?? now, totalKnown)
      await recordDayTotals([...steps, { timestamp: now, totalAfter: totalKnown }])
      await addChangeBatches(steps.flatMap(batchesOf))
      if (currentText !== storedText) await writeSetting(SETTINGS.loggedWordStatuses, currentText)
      await writeSetting(SETTINGS.loggedWordTotal, totalKnown)
    })
  })
}

/**
 * Logs a test that moved the estimate over `words`. Call it before the snapshot for the new estimate
 * is ready, whose diff stores a total that already includes them. `countedTotal` is that snapshot's
 * total, or null; it goes first, since evidence may already have settled some of the words.
 */
export function writeMleChangeBatch(
  oldSize: number,
  newSize: number,
  words: string[],
  countedTotal: Promise<number | null>,
): Promise<void> {
  const direction = Math.sign(newSize - oldSize) as VocabChangeBatch['direction']
  const netChange = words.length * direction
  return queueWrite(async () => {
    const counted = await countedTotal
    await writeAtOnce(async () => {
      // A total without an earlier test belongs to a lost record, and includes that baseline.
      const totalBefore = oldSize > 0 ? await readSetting(SETTINGS.loggedWordTotal) : null
      const totalAfter = counted ?? (totalBefore === null ? newSize : totalBefore + netChange)
      // The words that evidence has settled don't move with the baseline.
      const totalChange = totalBefore === null ? netChange : totalAfter - totalBefore
      const timestamp = Date.now()
      await recordDayTotals([{ timestamp, totalAfter }])
      await addChangeBatches([
        {
          timestamp,
          source: 'mle_test',
          changeType: 'mle_test',
          lemmas: words,
          count: words.length,
          direction,
          netChange,
          totalAfter,
          meta: JSON.stringify({
            from: oldSize,
            to: newSize,
            ...(totalChange !== netChange && { totalChange }),
          }),
        },
      ])
      await writeSetting(SETTINGS.loggedWordTotal, totalAfter)
    })
  })
}

/**
 * All or nothing, in a task of its own: after a read that was shared with a live query, Dexie may
 * still take what follows for a part of that query, and refuse to write.
 */
function writeAtOnce(write: () => Promise<void>): Promise<void> {
  return outsideLiveQuery(() => db.transaction('rw', db.vocabChangeLog, db.settings, write))
}
