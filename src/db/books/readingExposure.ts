import { expireReadPageCopy } from '../copy/copyDatabase'
import { db } from '../schema'
import { writeForBook } from './books'

/** Notes which lemmas the user read in a section of a book. Never fails. */
export async function upsertReadingExposure(
  bookId: number,
  sectionHref: string,
  lemmas: string[],
  dwellStartMs: number,
  dwellEndMs: number,
): Promise<void> {
  if (!sectionHref || !lemmas.length) return
  try {
    await writeForBook(bookId, [db.readingExposure], async () => {
      const known = await db.readingExposure.where({ bookId, sectionHref }).first()
      const read = { lemmas, dwellStartMs, dwellEndMs, recordedAt: Date.now() }
      await db.readingExposure.put({ ...(known ?? { bookId, sectionHref }), ...read })
    })
  } catch (error) {
    console.error('[readingExposureCrud] Failed to upsert exposure:', error)
  }
}

/** Notes which lemmas came into view in one unit of text. Never fails. */
export async function upsertReadingExposureUnit(
  bookId: number,
  sectionHref: string,
  unitKey: string,
  lemmas: string[],
  visibleAt: number,
): Promise<void> {
  if (!bookId || !unitKey || !lemmas.length) return
  try {
    await writeForBook(bookId, [db.readingExposureUnits], async () => {
      const known = await db.readingExposureUnits.where({ bookId, unitKey }).first()
      const seen = { sectionHref, lemmas, visibleAt }
      await db.readingExposureUnits.put({ ...(known ?? { bookId, unitKey }), ...seen })
      const later = db.readingExposureUnits.where('visibleAt').above(visibleAt)
      // The device's clock was set back.
      if (known && (await later.count()) > 0) await expireReadPageCopy()
    })
  } catch (error) {
    console.error('[readingExposureCrud] Failed to upsert exposure unit:', error)
  }
}

/** Counts a lookup of a word in a book. */
export async function recordWordLookup(text: string, bookId: number): Promise<void> {
  const word = text.toLowerCase().trim()
  if (!word) return
  await writeForBook(bookId, [db.wordLookups], async () => {
    const count = ((await db.wordLookups.get([word, bookId]))?.count ?? 0) + 1
    await db.wordLookups.put({ word, bookId, count, lastLookupAt: Date.now() })
  })
}
