import { db, type NewRecord, type VocabChangeBatch, type VocabChangeSource } from '../schema'

/** Changes that confirm a known word and so leave the total as it is. */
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

/** The change of the total on each day, by the day as `toDateString` writes it. */
export function aggregateByDay(batches: VocabChangeBatch[]): Map<string, number> {
  const changes = new Map<string, number>()
  for (const batch of batches) {
    if (isConfirmBatch(batch)) continue
    const day = new Date(batch.timestamp).toDateString()
    changes.set(day, (changes.get(day) ?? 0) + batch.netChange)
  }
  return changes
}

function batchesOf(source: VocabChangeSource) {
  return db.vocabChangeLog.where('source').equals(source)
}
