import { db } from '../src/db/database'
import { makeStudyDecks } from '../tests/fixtures/studyDecks'

/** Runs in the page of `pictures.ts`: fills its empty database with cards to study. */
const { decks, cards, stagedWords, settings } = makeStudyDecks()
await db.decks.bulkPut(decks)
await db.cards.bulkPut(cards)
await db.stagedWords.bulkPut(stagedWords)
await db.settings.bulkPut(settings)
