import type { Table } from 'dexie'
import { createTimeSlicer } from '../../utils/yieldToMain'

const ROWS_AT_ONCE = 250

/** What `pick` takes from the rows with these ids; leaves the page free meanwhile. */
export async function readRows<Row, Picked>(
  table: Pick<Table<Row, number>, 'bulkGet'>,
  ids: readonly number[],
  pick: (row: Row) => Picked,
): Promise<Picked[]> {
  const pause = createTimeSlicer()
  const picked: Picked[] = []
  for (let start = 0; start < ids.length; start += ROWS_AT_ONCE) {
    const keys = ids.slice(start, start + ROWS_AT_ONCE)
    for (const row of await table.bulkGet(keys)) if (row) picked.push(pick(row))
    await pause()
  }
  return picked
}
