/*
 * Replaces the contents of five tables with the fixture decks, stores their media and chooses the
 * active word book. Buttons with a data-scope attribute start it and then lead to the study page.
 */
import { makeStudyDecks, PICTURE_DECK_ID } from '../../tests/fixtures/studyDecks'
import { db, setActiveWordbookId, storeMedia } from '../db/database'

/** Part of the development server only: fills the database, so that studying can be tried by hand. */
export async function seedDatabase(scope: 'books' | 'pictures'): Promise<void> {
  const { decks, cards, stagedWords, media, settings } = makeStudyDecks()
  const tables = [db.decks, db.cards, db.revlogs, db.stagedWords, db.settings]
  // One transaction covers clearing and filling, so a failed insert brings the old data back. The
  // tables are emptied first, or ids from an earlier run would clash.
  await db.transaction('rw', tables, async () => {
    await Promise.all(tables.map((table) => table.clear()))
    await db.decks.bulkAdd(decks)
    await db.cards.bulkAdd(cards)
    await db.stagedWords.bulkAdd(stagedWords)
    await db.settings.bulkAdd(settings)
  })
  for (const { filename, bytes, mimeType } of media) await storeMedia(filename, bytes, mimeType)
  await setActiveWordbookId(scope === 'pictures' ? PICTURE_DECK_ID : null)
}

for (const button of document.querySelectorAll<HTMLButtonElement>('[data-scope]')) {
  button.addEventListener('click', async () => {
    // The page changes only after everything is stored, so that it reads the new data.
    await seedDatabase(button.dataset.scope as 'books' | 'pictures')
    location.href = '/#/study'
  })
}
