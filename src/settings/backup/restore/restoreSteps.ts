import type { Table } from 'dexie'

export interface RestoreProgress {
  stage: 'parsing' | 'importing' | 'done' | 'error'
  current: number
  total: number
  message: string
  /** What came in, when the restore is done. */
  result?: RestoreResult
}

export interface RestoreResult {
  importedPackages: number
  /** With those that the device had already; `addedBooks` are the others. */
  importedBooks: number
  addedBooks: number
  addedDecks: number
  updatedCards: number
  insertedCards: number
  skippedCards: number
  insertedRevlogs: number
  /** Places and marks were left out, since their books could not be told. */
  lostPlaces?: boolean
}

export type RestoreListener = (progress: RestoreProgress) => void

export type ReportStep = (percent: number, message: string) => void

/** An id on the device that wrote the backup → the id of the same record here. */
export type IdMap = ReadonlyMap<number, number>

const RESTORE_CHUNK_SIZE = 200

/**
 * Writes rows in chunks; the page paints while the database works on one. Even an empty list is
 * written once, because Dexie loses its transaction over awaited calls that make no query.
 */
export async function writeInChunks<Row>(
  rows: Row[],
  write: (chunk: Row[]) => Promise<unknown>,
  onWritten?: (done: number) => void,
): Promise<void> {
  let done = 0
  do {
    const chunk = rows.slice(done, done + RESTORE_CHUNK_SIZE)
    await write(chunk)
    done += chunk.length
    if (done > 0) onWritten?.(done)
  } while (done < rows.length)
}

/** Resolves with the keys that the rows got, in their order. */
export async function addInChunks<Row, Key, NewRow>(
  table: Table<Row, Key, NewRow>,
  rows: NewRow[],
  onWritten?: (done: number) => void,
): Promise<Key[]> {
  const keys: Key[] = []
  const add = async (chunk: NewRow[]) =>
    keys.push(...(await table.bulkAdd(chunk, { allKeys: true })))
  await writeInChunks(rows, add, onWritten)
  return keys
}

export async function replaceRows<Row, Key, NewRow>(
  table: Table<Row, Key, NewRow>,
  rows: NewRow[],
): Promise<void> {
  await table.clear()
  await addInChunks(table, rows)
}

/** A record of the backup as a new one. */
export function withoutId<Row extends object>(row: Row): Omit<Row, 'id'> {
  const { id: _, ...fields } = row as Row & { id?: number }
  return fields
}

/** By these a restore tells which of two records is the newer one. Other times identify a record. */
const DECIDING_TIMES = [
  'lastReviewAt',
  'editedAt',
  'updatedAt',
  'recordedAt',
  'visibleAt',
  'judgedAt',
  'testedAt',
]

/**
 * A clock that ran ahead would win over all that is done later, so times beyond now count as now, or
 * as `latest`, when the record was there already. A row without such a time is returned as it is.
 */
export function withoutFutureTimes<Row extends object>(row: Row, now: number, latest = now): Row {
  const times = row as Record<string, unknown>
  const ahead = DECIDING_TIMES.filter((field) => Number(times[field]) > now)
  if (ahead.length === 0) return row
  return { ...row, ...Object.fromEntries(ahead.map((field) => [field, latest])) }
}
