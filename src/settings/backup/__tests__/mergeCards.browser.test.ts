/*
 * Merges a backup into a device that has decks and cards of its own, and checks which deck a card
 * ends in, whose schedule and text win and what stays deleted. One database plays both devices:
 * `takeIn` lets each change the same starting state, with a wipe in between, and then restores the
 * file of the other. Cards and decks are looked up by front and name when needed, because a
 * restore may give them other ids. `readPlaces` condenses the outcome to a deck name and a due day
 * for each front.
 */
import { beforeEach, expect, test } from 'vitest'
import { exportFile, restoreFile, wipeDatabase } from '../../../../tests/fixtures/backup'
import { makeCard } from '../../../../tests/fixtures/card'
import {
  type Card,
  CardType,
  db,
  deleteCards,
  deleteDeck,
  editCard,
  SEC_PER_DAY,
} from '../../../db/database'
import { addDays, DAY_MS } from '../../../utils/time/days'

beforeEach(wipeDatabase)

/** Restores what the other device has after its changes into this one after its own. */
async function takeIn(theirs: () => Promise<unknown>, ours: () => Promise<unknown>): Promise<void> {
  // Both sides start from this state. Restoring it after the wipe keeps the other device's changes
  // out of the database until the last step.
  const before = await exportFile()
  await theirs()
  const file = await exportFile()
  await wipeDatabase()
  await restoreFile(before)
  await ours()
  await restoreFile(file)
}

const nothing = async () => {}

/** A wordbook with a card for each interval in days; from 60 on they are mastered. */
async function makeWordbook(name: string, ...intervals: number[]): Promise<void> {
  // The fixed creation time lets a test tell this deck from a later one of the same name.
  const deckId = await db.decks.add({ name, description: '', createdAt: 5, source: 'custom' })
  // Card ids start at 1 on every call, so a second wordbook with cards in the same database would
  // collide with the first.
  for (const [id, days] of intervals.entries()) {
    await db.cards.add(makeCard({ id: id + 1, deckId, front: `${days} days`, createdAt: 6 }))
    await review(`${days} days`, days, 1)
  }
}

/**
 * Updates the schedule and adds the log entry that belongs to it. The due day is the sum of both
 * numbers: 60 days studied on day 1 are due on day 61, 100 days on day 20 on day 120.
 */
async function review(front: string, days: number, day: number): Promise<void> {
  const card = await cardOf(front)
  const interval = days * SEC_PER_DAY
  const lastReviewAt = day * DAY_MS
  const nextReviewAt = addDays(lastReviewAt, days)
  await db.cards.update(card.id, {
    type: CardType.Review,
    queue: 2,
    interval,
    lastReviewAt,
    nextReviewAt,
  })
  const log = { ease: 3, interval, lastInterval: 0, easeFactor: 2, reviewAt: lastReviewAt }
  await db.revlogs.add({ cardId: card.id, ...log })
}

async function cardOf(front: string): Promise<Card> {
  return (await db.cards.filter((card) => card.front === front).first())!
}

async function deckOf(name: string): Promise<number> {
  return (await db.decks.where({ name }).first())!.id
}

/** Each card's deck and the day on which it is due. */
async function readPlaces(): Promise<Record<string, string>> {
  // Fronts must be unique among the cards, since a later card of the same front would overwrite
  // the earlier entry.
  const names = new Map((await db.decks.toArray()).map(({ id, name }) => [id, name]))
  const cards = await db.cards.toArray()
  return Object.fromEntries(
    cards.map(({ front, deckId, nextReviewAt }) => [
      front,
      `${names.get(deckId)} ${Math.round(nextReviewAt / DAY_MS)}`,
    ]),
  )
}

test('a deleted wordbook comes back with its mastered cards, as they were studied last', async () => {
  await makeWordbook('Words', 10, 60, 90, 120)
  const file = await exportFile()
  // Studied after the export, so day 120 has to win over the file's day 61 although the card is
  // then deleted with its wordbook.
  await review('60 days', 100, 20)
  await deleteCards([(await cardOf('120 days')).id])
  await deleteDeck(await deckOf('Words'))
  const result = await restoreFile(file)
  // The card of 10 days was not mastered and is gone, so it is inserted again. Those of 60 and 90
  // days were only archived and move back, which counts as two updates.
  expect(result).toMatchObject({ addedDecks: 1, insertedCards: 1, updatedCards: 2 })
  const places = {
    '10 days': 'Words 11',
    '60 days': 'Words 120',
    '90 days': 'Words 91',
    // It was deleted by itself.
    '120 days': '__archived__ 0',
  }
  expect(await readPlaces()).toEqual(places)
  await restoreFile(file)
  expect(await readPlaces()).toEqual(places)
})

test('a deleted wordbook comes back whole also into a new one of its name', async () => {
  await makeWordbook('Words', 10, 60, 90)
  // The file holds the untouched starting state. The new wordbook has the old name but another
  // creation time, and the cards must still come back under that name.
  await takeIn(nothing, async () => {
    await deleteCards([(await cardOf('90 days')).id])
    await deleteDeck(await deckOf('Words'))
    await db.decks.add({ name: 'Words', description: '', createdAt: Date.now(), source: 'custom' })
  })
  expect(await readPlaces()).toEqual({
    '10 days': 'Words 11',
    '60 days': 'Words 61',
    '90 days': '__archived__ 0',
  })
})

test('a wordbook that the other device deleted stays here, with what was studied there', async () => {
  await makeWordbook('Words', 10, 60, 90, 120)
  // The reverse direction: the deck's absence from the file deletes nothing here, the later review
  // moves the card of 60 days from day 61 to 120, and the card deleted by itself is archived here
  // too.
  await takeIn(async () => {
    await review('60 days', 100, 20)
    await deleteCards([(await cardOf('120 days')).id])
    await deleteDeck(await deckOf('Words'))
  }, nothing)
  expect(await readPlaces()).toEqual({
    '10 days': 'Words 11',
    '60 days': 'Words 120',
    '90 days': 'Words 91',
    '120 days': '__archived__ 0',
  })
})

test('a renamed wordbook is not taken for a new one that has its name now', async () => {
  await makeWordbook('Old', 10)
  // Afterwards both decks are called New, so the name alone would join them. The creation times 5
  // and 6 keep them apart.
  const rename = async () => db.decks.update(await deckOf('Old'), { name: 'New' })
  const addAnother = async () => {
    const deck = { name: 'New', description: '', createdAt: 6, source: 'custom' } as const
    const deckId = await db.decks.add(deck)
    await db.cards.add(makeCard({ id: 9, deckId, front: 'another' }))
  }
  await takeIn(addAnother, rename)
  const [card, another] = [await cardOf('10 days'), await cardOf('another')]
  expect(await db.decks.bulkGet([card.deckId, another.deckId])).toMatchObject([
    { name: 'New', createdAt: 5 },
    { name: 'New', createdAt: 6 },
  ])
})

test('a new sense of a word is not taken for the one that the backup has', async () => {
  await makeWordbook('Words')
  // The deck is looked up only when the change runs, because the wipe and restore in `takeIn` may
  // have given it another id.
  const add = (createdAt: number, back: string) => async () =>
    db.cards.add(makeCard({ id: createdAt, deckId: await deckOf('Words'), front: 'run', back }))
  await takeIn(add(7, '跑'), add(8, '经营'))
  // Rows come in the order of their ids, so the card from the file, which had id 7, was given an
  // id above 8.
  expect((await db.cards.toArray()).map(({ back }) => back)).toEqual(['经营', '跑'])
})

test('a book, a pack and a wordbook of one name come back as three decks', async () => {
  const sources = ['book', 'import', 'custom'] as const
  const addDecks = async () => {
    for (const [id, source] of sources.entries()) {
      const deckId = await db.decks.add({ name: 'Emma', description: '', createdAt: id, source })
      await db.cards.add(makeCard({ id: id + 1, deckId, front: source }))
    }
  }
  await addDecks()
  const readDecks = async () => {
    const decks = await db.decks.toArray()
    const cards = await db.cards.toArray()
    return cards.map(({ front, deckId }) => [front, decks.find(({ id }) => id === deckId)?.source])
  }
  const file = await exportFile()
  // The device starts with an empty deck of one kind, created at another time than that of the
  // file. The count of 3 shows that it was matched by name and kind and not doubled.
  for (const kept of sources) {
    await wipeDatabase()
    await db.decks.add({ name: 'Emma', description: '', createdAt: 9, source: kept })
    for (const _ of ['once', 'again']) {
      await restoreFile(file)
      expect(await readDecks()).toEqual(sources.map((source) => [source, source]))
      expect(await db.decks.count()).toBe(3)
    }
  }
})

test.each([
  ['of the backup', ['studied', 'edited']],
  ['of this device', ['edited', 'studied']],
])(
  'a text corrected on one device and the schedule of the other both stay: text %s',
  async (_, order) => {
    await makeWordbook('Words', 10)
    await db.cards.toCollection().modify({ notes: 'wrong', phonetic: 'wɜːd' })
    const changes = {
      studied: () => review('10 days', 30, 20),
      // Clearing the notes is a correction as well: a field without a value must win over the old
      // text, while the untouched phonetic text stays.
      edited: async () =>
        editCard((await cardOf('10 days')).id, { back: 'corrected', notes: undefined }),
    }
    // The order names this device first. With studied before edited, the schedule is ours and the
    // text comes from the backup.
    const [ours, theirs] = order.map((name) => changes[name as keyof typeof changes])
    await takeIn(theirs!, ours!)
    const card = await cardOf('10 days')
    expect(card).toMatchObject({ back: 'corrected', phonetic: 'wɜːd', interval: 30 * SEC_PER_DAY })
    expect(card.notes).toBeUndefined()
  },
)

test.each([
  ['of the backup', 365, -1, 1],
  ['of this device', -1, 365, 2],
])('a clock that ran ahead is set right: that %s', async (_, theirDay, ourDay, stability) => {
  const now = Date.now()
  // The stability marks the side, 1 for the backup and 2 for this device. A review dated 365 days
  // ahead still wins over yesterday's, but its date is lowered to no later than now.
  const study = (stability: number, day: number) => () =>
    db.cards.toCollection().modify({ stability, lastReviewAt: now + day * DAY_MS })
  await makeWordbook('Words', 10)
  await takeIn(study(1, theirDay), study(2, ourDay))
  const card = await cardOf('10 days')
  expect(card).toMatchObject({ stability })
  expect(card.lastReviewAt).toBeLessThanOrEqual(Date.now())
})
