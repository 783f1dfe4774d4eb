import { fillDatabase, YEARS_OF_STUDY } from '../../../tests/fixtures/database'
import { bareTransaction } from '../../db/__bench__/bareTransaction'
import { db } from '../../db/database'

export async function fillHistory(): Promise<void> {
  if ((await db.cards.count()) !== YEARS_OF_STUDY.cards) await fillDatabase(YEARS_OF_STUDY)
}

/** Reads all cards, and the reviews of a span of time or all of them. */
export function readHistory(span?: IDBKeyRange): Promise<unknown> {
  return bareTransaction('readonly', ['cards', 'revlogs'], ([cards, revlogs]) => {
    const reviews = span ? revlogs!.index('reviewAt').getAll(span) : revlogs!.getAll()
    // The browser builds the records only when the result is asked for.
    for (const request of [cards!.getAll(), reviews]) request.onsuccess = () => request.result
  })
}
