import { fillDatabase, YEARS_OF_STUDY } from '../../../tests/fixtures/database'
import { bareTransaction } from '../../db/__bench__/bareTransaction'
import { db, readCardProgress } from '../../db/database'

/** With its copy, which only the first start after an upgrade has to make. */
export async function fillHistory(): Promise<void> {
  if ((await db.cards.count()) !== YEARS_OF_STUDY.cards) await fillDatabase(YEARS_OF_STUDY)
  await readCardProgress(await db.cards.toCollection().primaryKeys())
}

/** Reads all cards, and the reviews of a span of time or all of them. */
export function readHistory(span?: IDBKeyRange): Promise<unknown> {
  return bareTransaction('readonly', ['cards', 'revlogs'], ([cards, revlogs]) => {
    const reviews = span ? revlogs!.index('reviewAt').getAll(span) : revlogs!.getAll()
    // The browser builds the records only when the result is asked for.
    for (const request of [cards!.getAll(), reviews]) request.onsuccess = () => request.result
  })
}
