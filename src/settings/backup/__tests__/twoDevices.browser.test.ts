/*
 * Plays out random study histories on two simulated devices that swap backups, and checks that
 * merging loses nothing. There is only one database: a device is a snapshot of its tables, loaded
 * by `switchTo` and taken out by `readDevice`, so the helpers act on whichever device was loaded
 * last. In a round both devices live through the same stretch of fake time, then take in each
 * other's backups. The views before and after are compared by texts and titles. One seeded
 * generator drives a whole history, so an added or dropped call to it changes the steps that
 * follow.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { exportFile, restoreFile, wipeDatabase } from '../../../../tests/fixtures/backup'
import { buildCardPack } from '../../../../tests/fixtures/cardPack'
import { createRandom } from '../../../../tests/fixtures/random'
import { makeStagedWord } from '../../../../tests/fixtures/stagedWord'
import {
  ARCHIVED_DECK_NAME,
  addCard,
  addHighlight,
  addStagedWord,
  addWordLink,
  type Card,
  createWordbook,
  db,
  deleteBook,
  deleteCard,
  deleteDeck,
  deleteStagedWord,
  editCard,
  ensureDeckForBook,
  getDeletedStudy,
  getShelfBooks,
  getWordbookDecks,
  getWordLinks,
  getWordNote,
  inImportQueue,
  isTrashed,
  ReviewDayCounter,
  rateCard,
  readingMsByDay,
  renameWordbook,
  restoreBook,
  runTrashRetention,
  saveEpub,
  saveEpubProgress,
  savePackage,
  saveWordNote,
  sumByDay,
  trashBook,
  upsertReadingTime,
} from '../../../db/database'
import { importApkg } from '../../../decks/pack/importApkg'
import { DAY_MS, dateKey } from '../../../utils/time/days'

/**
 * Without a zone in the string this is eight in the morning local time, which suits the local
 * hours that `read` stores.
 */
const START = new Date('2024-05-01T08:00:00').getTime()
const ROUNDS = 2
const STEPS_PER_ROUND = 25
const ROUND_MS = 20 * DAY_MS

const BOOKS = ['灯塔', '海']
/**
 * Few names on purpose: both devices can then save the same word or use the same title
 * independently, which makes the merge decide what belongs together.
 */
const WORDS = ['lantern', 'harbour', 'tide', 'gull']
/** Packs and wordbooks may bear the title of a book. */
const PACKS = ['动物', '海']
const WORDBOOKS = ['生词', '海', '旅行']

/** Everything that one device has stored. */
type Device = Map<string, object[]>

async function readDevice(): Promise<Device> {
  // Keyed by table name, so that `switchTo` can put the rows back where they came from.
  const tables = db.tables.map(async (table) => [table.name, await table.toArray()] as const)
  return new Map(await Promise.all(tables))
}

async function switchTo(device: Device): Promise<void> {
  // Rows go back with the keys they were read with, so ids and the references between tables stay
  // those of this device. The wipe comes first, or rows of the previous device would remain among
  // them.
  await db.transaction('rw', db.tables, async () => {
    await wipeDatabase()
    await Promise.all([...device].map(([name, rows]) => db.table(name).bulkPut(rows)))
  })
}

type Random = () => number

/**
 * Gives undefined for an empty list, as index 0 is then missing; callers with a constant list may
 * use `!`. A number is drawn in either case.
 */
function pick<Item>(random: Random, items: Item[]): Item | undefined {
  return items[Math.floor(random() * items.length)]
}

/** What a learner may do, by how often. Steps without anything to do it with are left out. */
const STEPS: [weight: number, step: (random: Random, name: string) => Promise<unknown>][] = [
  [8, study],
  [
    3,
    async (random, name) => {
      const card = pick(random, await shownCards())
      if (card) await editCard(card.id, { back: `${name} 改过` })
    },
  ],
  [
    2,
    async (random) => {
      const card = pick(random, await shownCards())
      if (card) await deleteCard(card.id)
    },
  ],
  [
    4,
    async (random, name) => {
      const wordbook = pick(random, await getWordbookDecks())
      if (wordbook) await addCard(wordbook.id, name, '生词')
    },
  ],
  [1, (random) => createWordbook(pick(random, WORDBOOKS)!)],
  [
    1,
    async (random) => {
      const wordbook = pick(random, await getWordbookDecks())
      if (wordbook) await renameWordbook(wordbook.id, pick(random, WORDBOOKS)!)
    },
  ],
  [
    1,
    async (random) => {
      const decks = await db.decks.filter(
        ({ source }) => source === 'custom' || source === 'import',
      )
      const deck = pick(random, await decks.toArray())
      if (deck) await deleteDeck(deck.id)
      // An empty job, awaited only for its turn: the step ends once the import queue has got to
      // it.
      await inImportQueue(async () => {})
    },
  ],
  [1, (random) => importPack(pick(random, PACKS)!)],
  [5, saveWord],
  [
    2,
    async (random) => {
      const word = pick(random, await db.stagedWords.toArray())
      if (word) await deleteStagedWord(word.id)
    },
  ],
  [
    2,
    async (random, name) => {
      const word = pick(random, await db.stagedWords.toArray())
      if (word) await saveWordNote(word.id, name)
    },
  ],
  [
    2,
    async (random) => {
      const words = await db.stagedWords.toArray()
      const [from, to] = [pick(random, words), pick(random, words)]
      // Both picks may hit the same row, or the same word from two books; neither is linked, as a
      // word is not related to itself.
      if (from && to && from.word !== to.word) await addWordLink(from.id, to.word, 'related', to.id)
    },
  ],
  [4, read],
  [
    2,
    async (random) => {
      const book = pick(random, await db.books.filter((book) => !isTrashed(book)).toArray())
      if (book && !book.fileDropped) await trashBook(book.id, { dropFile: random() < 0.3 })
    },
  ],
  [
    2,
    async (random) => {
      const book = pick(random, await db.books.filter(isTrashed).toArray())
      // The title is also what the test stored as the book's file, so the restored book gets its
      // former content.
      if (book) await restoreBook(book.id, new Blob([book.title]))
    },
  ],
  [1, () => runTrashRetention()],
  [
    1,
    async (random) => {
      const book = pick(random, await db.books.filter(isTrashed).toArray())
      if (book) await deleteBook(book.id)
    },
  ],
]

/** On which days a card was rated on either device, also one that was deleted since. */
let ratingDays: string[] = []

/**
 * Repeats each step by its weight, so that an even pick follows the weights. They add up to 42,
 * which gives `study` 8 chances in 42 and `deleteBook` 1 in 42.
 */
const CHANCES = STEPS.flatMap(([weight, step]) => Array.from({ length: weight }, () => step))

async function study(random: Random): Promise<void> {
  for (let cards = 0; cards < 3; cards++) {
    const card = pick(random, await shownCards())
    if (card) {
      await rateCard(card, pick(random, [0, 3, 5, 5, 5])!)
      // Kept outside the database, so the expected count does not depend on what deletions or
      // merges do to the log.
      ratingDays.push(dateKey(Date.now()))
    }
    // Moves the clock on even when no card was found. Two ratings of one card in the same step
    // thus get different times; otherwise they could look like a single review in the comparison
    // by front, time and ease.
    vi.setSystemTime(Date.now() + 60_000)
  }
}

async function saveWord(random: Random, name: string): Promise<void> {
  const book = pick(random, await db.books.toArray())
  if (!book) return
  // Four words for either place make only 16 sentences, so the same word with the same sentence
  // can turn up on both devices.
  const [word, sentence] = [pick(random, WORDS)!, pick(random, WORDS)!]
  const id = await addStagedWord(
    makeStagedWord({
      word,
      bookId: book.id,
      bookTitle: book.title,
      exampleSentence: `${word} by the ${sentence}`,
      ...(random() < 0.2 && { definition: '', highlightInReader: false }),
    }),
  )
  // Reads the row back because it may already have a card, and then no second one is made. Of the
  // words without a card about 60% get one, in the deck of their book.
  const saved = await db.stagedWords.get(id)
  if (saved?.cardId != null || random() < 0.4) return
  const { childDeckId } = await ensureDeckForBook(book.title)
  await db.stagedWords.update(id, { cardId: await addCard(childDeckId, name, word) })
}

async function read(random: Random, name: string): Promise<void> {
  const book = pick(random, await db.books.filter((book) => !book.fileDropped).toArray())
  if (!book || isTrashed(book)) return
  // The step's name, such as `phone0-7`, serves as position and highlight text, so each can be
  // traced to the device and step that made it.
  const place = { cfi: name, percentage: random(), chapterTitle: '' }
  await saveEpubProgress(book.id, { ...place, bookCurrentPage: 1, bookTotalPages: 9 })
  const time = { dateKey: dateKey(Date.now()), hour: new Date().getHours(), isNewSession: true }
  // Whole minutes up to nine: a draw of 0.5 gives 4.5, rounded up to 5 minutes.
  await upsertReadingTime(book.id, [{ ...time, deltaMs: 60_000 * Math.ceil(random() * 9) }])
  await addHighlight({ bookId: book.id, cfiRange: name, text: name, note: '', color: 'blue' })
}

/**
 * Both devices import the very same file, as the pack of a name is built once and kept across
 * histories.
 */
const packFiles = new Map<string, Blob>()

async function importPack(name: string): Promise<void> {
  // Guids follow from the pack's name, for example `动物1` to `动物3`, so a repeated import brings the
  // same notes again.
  const notes = [1, 2, 3].map((at) => ({
    guid: `${name}${at}`,
    fields: [`${name}${at}`, '卡包'],
    decks: [name],
  }))
  const templates = [{ front: '{{Word}}', back: '{{Meaning}}' }]
  const content = { fields: ['Word', 'Meaning'], templates, notes }
  const file = packFiles.get(name) ?? new Blob([await buildCardPack(content)])
  packFiles.set(name, file)
  await importApkg(file)
  await savePackage(`${name}.apkg`, file, [name])
}

async function shownCards(): Promise<Card[]> {
  // Before anything was archived there is no such deck; the id is then undefined and no card is
  // filtered out.
  const archive = await db.decks.get({ name: ARCHIVED_DECK_NAME })
  return db.cards.filter(({ deckId }) => deckId !== archive?.id).toArray()
}

async function live(device: Device, owner: string, round: number, random: Random): Promise<Device> {
  await switchTo(device)
  for (let step = 0; step < STEPS_PER_ROUND; step++) {
    // Spreads the steps over the first 18 of the 20 days, each at a random point in its own slot.
    // Step 10 with a draw of 0.5 gives 10.5 / 25 = 0.42, which is 7.56 days into the round.
    const days = (step + random()) / STEPS_PER_ROUND
    vi.setSystemTime(START + round * ROUND_MS + days * ROUND_MS * 0.9)
    await pick(random, CHANCES)!(random, `${owner}${round}-${step}`)
  }
  // Day 19 lies after the last possible step and before the next round, so the exchange happens
  // later than all that it merges.
  vi.setSystemTime(START + (round + 0.95) * ROUND_MS)
  return readDevice()
}

/** What the learner finds on the device in use. */
async function lookAround() {
  // Describes things by front, title and text instead of id, because the same card or book may
  // have another id on the other device.
  const cards = await db.cards.toArray()
  const shown = new Set((await shownCards()).map(({ id }) => id))
  const frontOf = new Map(cards.map(({ id, front }) => [id, front]))
  const titleOf = new Map((await db.books.toArray()).map(({ id, title }) => [id, title]))
  const logs = await db.revlogs.toArray()
  const days = new ReviewDayCounter()
  for (const log of logs) days.add(log)
  const sessions = await db.readingSessions.toArray()
  // Study of deleted things is held as totals by day. They are added to the counts from the
  // remaining rows below, so that a deletion does not shrink a past day.
  const deleted = await getDeletedStudy()
  const words = (await db.stagedWords.toArray()).map(async (word) => {
    // The key takes in all that tells two saved words apart here. A lantern from 灯塔 with its marks
    // off becomes `lantern false 灯塔 lantern by the tide`.
    const { highlightInReader: marks, exampleSentence } = word
    const links = Object.values(await getWordLinks(word.id)).flat()
    return {
      key: `${word.word} ${marks} ${titleOf.get(word.bookId)} ${exampleSentence}`,
      note: await getWordNote(word.id),
      links: links.map((link) => link.word).sort(),
      hasCard: frontOf.has(word.cardId ?? -1),
    }
  })
  const hours = await db.readingHourly.toArray()
  const highlights = await db.epubHighlights.toArray()
  const places = await db.epubProgress.toArray()
  return {
    cards: cards.map(({ id, front, back, editedAt = 0, lastReviewAt, nextReviewAt }) => ({
      key: front,
      isShown: shown.has(id),
      ...{ back, editedAt, lastReviewAt, nextReviewAt },
    })),
    reviews: logs.map(({ cardId, reviewAt, ease }) => `${frontOf.get(cardId)} ${reviewAt} ${ease}`),
    words: await Promise.all(words),
    highlights: highlights.map(({ bookId, text }) => `${titleOf.get(bookId)} ${text}`),
    places: places.map(({ bookId, cfi }) => `${titleOf.get(bookId)} ${cfi}`),
    reviewsByDay: [...sumByDay(days.countReviews(), deleted.reviews)],
    readingByDay: [...sumByDay(readingMsByDay(sessions), deleted.readingMs)],
    readingByHour: hours.map(({ bookId, dateKey, hour, totalMs }): [string, number] => [
      `${dateKey} ${hour} ${titleOf.get(bookId)}`,
      totalMs,
    ]),
  }
}

type View = Awaited<ReturnType<typeof lookAround>>

/** Where the learner has what on the device in use; each device keeps its own order. */
async function findPlaces() {
  const cards = new Map((await shownCards()).map(({ front, deckId }) => [front, deckId]))
  return { cards, shelf: (await getShelfBooks()).map(({ title }) => title) }
}

type Places = Awaited<ReturnType<typeof findPlaces>>

function expectSamePlaces(after: Places, before: Places): void {
  // Every title must still be on the shelf, while additions from the other device and another
  // order are accepted.
  expect(after.shelf).toEqual(expect.arrayContaining(before.shelf))
  // The other device may have deleted some of them.
  const kept = [...before.cards].filter(([front]) => after.cards.has(front))
  // Deck ids can be compared directly, since both snapshots come from the same device: a merge
  // must not move a card to another deck there.
  expect(kept.map(([front]) => [front, after.cards.get(front)])).toEqual(kept)
}

/**
 * Sorts the rows of each part as JSON text. Duplicates stay in, so a row that was doubled on one
 * side still shows as a difference.
 */
function withoutOrder(view: View) {
  const texts = Object.entries(view).map(([name, rows]) => [
    name,
    rows.map((row) => JSON.stringify(row)).sort(),
  ])
  return Object.fromEntries(texts)
}

function expectNothingLost(after: View, before: View[]): void {
  // The set counts what both devices held once. As the lists must be equal, a doubled review fails
  // here just like a lost one.
  for (const name of ['reviews', 'highlights'] as const) {
    const expected = new Set(before.flatMap((view) => view[name]))
    expect(after[name].toSorted(), name).toEqual([...expected].sort())
  }
  // Only keys are compared, as the two copies of a card or word may rightly differ in their other
  // fields.
  for (const name of ['cards', 'words'] as const) {
    const expected = new Set(before.flatMap((view) => view[name].map(({ key }) => key)))
    expect(after[name].map(({ key }) => key).sort(), name).toEqual([...expected].sort())
  }
  for (const card of after.cards) {
    // Text and review time are judged separately. If one device edited a card at 500 and the other
    // reviewed it at 900, the result must have the edited back together with 900.
    const records = before.flatMap(({ cards }) => cards.filter(({ key }) => key === card.key))
    const edited = records.reduce((a, b) => (b.editedAt > a.editedAt ? b : a))
    const lastReviewAt = Math.max(...records.map((record) => record.lastReviewAt))
    expect(card).toMatchObject({ back: edited.back, lastReviewAt })
    // A card that either device had archived may end up shown or archived; only one shown on every
    // device that had it must stay shown.
    if (records.every(({ isShown }) => isShown)) expect(card).toMatchObject({ isShown: true })
  }
  // Who reads on both devices on one day has read as long as on both together.
  const hoursByDay = readingMsByDay(
    after.readingByHour.map(([key, totalMs]) => ({ dateKey: key.slice(0, 10), totalMs })),
  )
  // A key such as `2024-05-01 8 灯塔` was cut to its first ten characters to add up the hours of a
  // day. The day may hold more than its hours, but not less.
  for (const [day, amount] of hoursByDay) {
    expect(new Map(after.readingByDay).get(day), `hours of ${day}`).toBeGreaterThanOrEqual(amount)
  }
  const ratings = new Map<string, number>()
  for (const day of ratingDays) ratings.set(day, (ratings.get(day) ?? 0) + 1)
  // Exact equality: each rating of either device counts once, also when its card is gone. This
  // needs both devices to have lived the round before they exchange.
  expect(new Map(after.reviewsByDay)).toEqual(ratings)
  // Only a lower bound: the merged amount must reach what each device had alone. A missing day
  // counts as 0.
  for (const name of ['readingByDay', 'readingByHour'] as const) {
    const amounts = new Map(after[name])
    for (const [day, amount] of before.flatMap((view) => view[name])) {
      expect(amounts.get(day) ?? 0, `${name} ${day}`).toBeGreaterThanOrEqual(amount)
    }
  }
}

/** The first device takes in the other's backup, and the other one then what both have. */
async function exchange(first: Device, second: Device): Promise<[Device, Device]> {
  // Both views must be taken before the first restore, as they are what the merged result is
  // measured against.
  await switchTo(second)
  const before = [await lookAround()]
  const secondPlaces = await findPlaces()
  const file = await exportFile()

  await switchTo(first)
  before.push(await lookAround())
  const firstPlaces = await findPlaces()
  await restoreFile(file)
  const joined = await lookAround()
  expectNothingLost(joined, before)
  expectSamePlaces(await findPlaces(), firstPlaces)
  // The snapshot of the first device is taken now, because the database is about to be filled with
  // the second one.
  const firstNow = await readDevice()
  const joinedFile = await exportFile()

  await switchTo(second)
  await restoreFile(joinedFile)
  expect(withoutOrder(await lookAround())).toEqual(withoutOrder(joined))
  expectSamePlaces(await findPlaces(), secondPlaces)
  const secondNow = await readDevice()

  // The joined file must also stand on its own: an empty database restored from it has to show the
  // same as the two merged devices.
  await wipeDatabase()
  await restoreFile(joinedFile)
  expect(withoutOrder(await lookAround()), 'a new phone').toEqual(withoutOrder(joined))
  return [firstNow, secondNow]
}

// Only `Date` is faked. Real timers keep running, so awaited database work can finish, and the
// clock is moved by `setSystemTime`.
beforeEach(() => vi.useFakeTimers({ toFake: ['Date'], now: START }))
afterEach(() => vi.useRealTimers())

test.each([1, 2, 3])(
  'two devices that take in each other lose nothing (history %i)',
  async (seed) => {
    const random = createRandom(seed * 7919)
    // Shared by the whole module, so ratings of the previous history would otherwise count in this
    // one.
    ratingDays = []
    await wipeDatabase()
    for (const title of BOOKS) {
      const meta = { title, author: '', coverUrl: '', format: 'txt' as const }
      await saveEpub(new File([title], `${title}.txt`), meta)
    }
    const { id } = await createWordbook('生词')
    for (const name of ['one', 'two', 'three']) await addCard(id, name, name)
    let phone = await readDevice()
    // The tablet begins as a restored backup of the phone, so the two share books and cards from
    // the start.
    const file = await exportFile()
    await wipeDatabase()
    await restoreFile(file)
    let tablet = await readDevice()
    for (let round = 0; round < ROUNDS; round++) {
      phone = await live(phone, 'phone', round, random)
      tablet = await live(tablet, 'tablet', round, random)
      // Neither call changes the snapshots passed in, so both directions are tried from the same
      // state. The second call returns the tablet first, hence the swapped names. A coin toss then
      // decides which outcome lives on.
      const phoneFirst = await exchange(phone, tablet)
      const [tabletNow, phoneNow] = await exchange(tablet, phone)
      ;[phone, tablet] = random() < 0.5 ? phoneFirst : [phoneNow, tabletNow]
    }
  },
  120_000,
)
