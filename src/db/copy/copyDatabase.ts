import Dexie, { type Table } from 'dexie'
import { createTimeSlicer } from '../../utils/yieldToMain'
import { db } from '../schema'

export type PackedNumbers = Uint8Array | Uint32Array | Float64Array

/** One array for each field of the copied records, all in the same order. */
export type Columns<Row> = Record<keyof Row, PackedNumbers>

/** What the figures need of all records of one table. */
interface Copy<Packed extends object> {
  name: CopyName
  /** The main database's version, since an upgrade of it may change any record. */
  version: number
  /** Another one after every expiry, so that nothing read before it is stored after it. */
  generation: number
  columns: Packed
}

type CopyName = 'cards' | 'fronts' | 'reviews' | 'readPages'

/**
 * Packed copies of large tables: a browser hands over one large record many times faster than a
 * hundred thousand small ones. They may vanish at any time, and lie in a database of their own, so
 * that the user's data stay as every version of the app knows them.
 */
class CopyDatabase extends Dexie {
  declare copies: Table<Copy<object>, string>

  constructor() {
    super('MemoryCardDB.copy')
    this.version(1).stores({ copies: 'name' })
  }
}

const copyDb = new CopyDatabase()

/** The copy of that name; an empty one when there is none that can be trusted. */
export async function readCopy<Packed extends object>(
  name: CopyName,
  empty: Packed,
): Promise<Copy<Packed>> {
  const stored = await copyDb.copies.get(name).catch(warnOfCopy)
  if (stored?.version === db.verno && hasFields(stored.columns, empty)) {
    return stored as Copy<Packed>
  }
  const copy = { name, version: db.verno, generation: Math.random(), columns: empty }
  await copyDb.copies.put(copy).catch(warnOfCopy)
  return copy
}

/** Other versions of the app may pack other fields under the same version of the database. */
function hasFields(columns: object | undefined, empty: object): boolean {
  const fields = new Map(Object.entries(columns ?? {}))
  return Object.keys(empty).every((field) => fields.get(field) != null)
}

export async function storeCopy(copy: Copy<object>): Promise<void> {
  const store = async () => {
    const stored = await copyDb.copies.get(copy.name)
    if (stored?.generation === copy.generation) await copyDb.copies.put(copy)
  }
  await copyDb.transaction('rw', copyDb.copies, store).catch(warnOfCopy)
}

/**
 * For changes that the copies can't notice. Call it in that transaction after its first request: until
 * it ends, nobody else can read the old values.
 */
function expireCopies(...names: CopyName[]): Promise<void> {
  return Dexie.waitFor(copyDb.copies.bulkDelete(names).catch(warnOfCopy))
}

/** Cards were written over by others, with all that they hold. */
export const expireCardCopy = () => expireCopies('cards', 'fronts')
/** The front of a card was edited. */
export const expireFrontCopy = () => expireCopies('fronts')
/** A page that was read before got a time that is not later than that of all others. */
export const expireReadPageCopy = () => expireCopies('readPages')

/** Packs the fields that `empty` has, and yields to the page after each of them. */
export async function packColumns<Row extends object>(
  rows: Row[],
  empty: Columns<Row>,
): Promise<Columns<Row>> {
  const pause = createTimeSlicer()
  const columns = { ...empty }
  for (const field of Object.keys(empty) as (keyof Row)[]) {
    columns[field] = packNumbers(rows.map((row) => Number(row[field])))
    await pause()
  }
  return columns
}

/** In the smallest array that holds them exactly. */
export function packNumbers(values: number[]): PackedNumbers {
  const candidates = [Uint8Array.from(values), Uint32Array.from(values)]
  const exact = candidates.find((packed) => values.every((value, i) => value === packed[i]))
  return exact ?? Float64Array.from(values)
}

/** Without the copy the figures come from the tables, only later. */
function warnOfCopy(error: unknown): void {
  console.warn('[copyDatabase]', error)
}
