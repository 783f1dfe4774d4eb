/*
 * Runs a long chain of randomly picked operations on one fake IndexedDB, through two module sets
 * that act as tabs, and after each one compares what the copies report with the tables. The tabs
 * share stored data but not module memory, so either can lag behind the other. At intervals a
 * vocabulary snapshot is also compared with one counted from empty copies. The operations close
 * over `tab`, `otherTab` and `backup`, so replacing these variables redirects the later steps.
 */
import 'fake-indexeddb/auto'
import Dexie from 'dexie'
import { strToU8, zipSync } from 'fflate'
import { expect, test, vi } from 'vitest'
import { madeUpTable, wordOfRank } from '../../../../tests/fixtures/frequencyTable'
import { stubLocalStorage } from '../../../../tests/fixtures/localStorage'
import { createRandom } from '../../../../tests/fixtures/random'
import { DAY_MS } from '../../../utils/time/days'

const OPERATIONS = 60
/**
 * Card and front copies are stored only when at least 250 cards are new or outdated. With fewer
 * than 250 cards in all, `readCardProgress` would bypass its copy and the comparison would prove
 * nothing about it.
 */
const SIZE = { cards: 600, decks: 20, logsPerCard: 5 }
const WORDS = Array.from({ length: 200 }, (_, at) => wordOfRank(at + 1))
const TABLE = madeUpTable(WORDS.length)
const BASELINE = 100

const random = createRandom()
const pickOne = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!

/** A tab of its own, with nothing in memory. */
async function openTab() {
  // Without the reset, the imports below would return the modules of the earlier tab, together
  // with their state.
  vi.resetModules()
  return {
    ...(await import('../../database')),
    ...(await import('../../../../tests/fixtures/database')),
    ...(await import('../../../settings/backup/backupExport')),
    ...(await import('../../../settings/backup/restore/readBackupFile')),
    ...(await import('../../../settings/backup/restore/restoreBackup')),
    ...(await import('../../../vocab/known/buildSnapshot')),
    ...(await import('../../../vocab/changeLog/writeQueue')),
  }
}

type Tab = Awaited<ReturnType<typeof openTab>>

async function study({ db, rateCard, undoRate, schedulingFieldsOf }: Tab): Promise<void> {
  const ids = await db.cards.toCollection().primaryKeys()
  for (let count = 0; count < 30; count++) {
    const card = (await db.cards.get(pickOne(ids)))!
    const { revlogId } = await rateCard(card, pickOne([0, 2, 3, 5]))
    // `card` was read before the rating, so it still has the scheduling fields to go back to. An
    // undo after the rating also takes that review's time out of the card's stamp.
    if (random() < 0.3) await undoRate(card.id, schedulingFieldsOf(card), revlogId)
  }
}

/** More than are read from the log each time. */
async function studyForWeeks({ db }: Tab): Promise<void> {
  const logs = await db.revlogs.limit(1200).toArray()
  // Leaving out the id gives each log a new one. The cards stay as they are, so their changed
  // stamps cause a reread that must find the same progress.
  await db.revlogs.bulkAdd(logs.map(({ id, ...log }) => ({ ...log, reviewAt: log.reviewAt + id })))
}

async function addBooks({ db }: Tab, count: number): Promise<void> {
  const data = new Blob(['Text'])
  const book = {
    author: '',
    coverUrl: '',
    data,
    size: data.size,
    format: 'txt',
    addedAt: 1,
  } as const
  for (let added = 0; added < count; added++) {
    const title = `Book ${random()}`
    await db.books.add({ ...book, title, filename: `${title}.txt` })
  }
}

/** Pages of any book, some of them again. */
async function read(tab: Tab, now = Date.now()): Promise<void> {
  const { db, upsertReadingExposureUnit, recordWordLookup } = tab
  const bookIds = await db.books.toCollection().primaryKeys()
  for (let count = 0; count < 50; count++) {
    const bookId = pickOne(bookIds)
    const words = Array.from({ length: 5 }, () => pickOne(WORDS))
    // Sixty names in two sections make 120 possible pages a book, so 50 picks soon hit pages that
    // were read before.
    const unit = `page ${Math.floor(random() * 60)}`
    await upsertReadingExposureUnit(bookId, pickOne(['one', 'two']), unit, words, now + count)
    if (random() < 0.1) await recordWordLookup(pickOne(WORDS), bookId)
  }
}

/** As on a device that was never counted on, and without changing what this one has copied. */
async function countAnew() {
  const copies = await new Dexie('MemoryCardDB.copy').open()
  const kept = await copies.table('copies').toArray()
  await copies.table('copies').clear()
  const tab = await openTab()
  const snapshot = await tab.buildVocabularySnapshot(BASELINE, TABLE)
  // Writes still under way have to end before the copies are put back, or they could land among
  // them.
  await tab.changeLogSettled()
  // Clears again because `bulkPut` replaces only rows of the same name: a copy made by the count
  // but absent from `kept` would stay.
  await copies.table('copies').clear()
  await copies.table('copies').bulkPut(kept)
  copies.close()
  return snapshot
}

async function restore({ readBackupFile, restoreBackup }: Tab, file: Blob): Promise<void> {
  await restoreBackup(await readBackupFile(file))
}

/** In the first format, which keeps the ids: here the same ones for other reviews and schedules. */
async function legacyBackup({ db }: Tab): Promise<Blob> {
  // A card without reviews has stamp 0 before and after the restore, so the log can't reveal its
  // changed interval. The restore itself has to expire the copy.
  const cards = (await db.cards.toArray()).map((card) => ({ ...card, interval: card.interval + 1 }))
  const logs = (await db.revlogs.toArray()).map((log) => ({ ...log, reviewAt: log.reviewAt - 1 }))
  const files = {
    'manifest.json': { app: 'Nuvik' },
    'decks.json': await db.decks.toArray(),
    'cards.json': cards,
    'revlog.json': logs,
  }
  const entries = Object.entries(files).map(([name, rows]) => [name, strToU8(JSON.stringify(rows))])
  return new Blob([zipSync(Object.fromEntries(entries))])
}

test('the copies tell what the tables do, whatever happened to these', async () => {
  stubLocalStorage()
  vi.stubGlobal('matchMedia', () => ({ matches: false, addEventListener() {} }))
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  let tab = await openTab()
  let otherTab = await openTab()
  await tab.fillDatabase({
    ...SIZE,
    words: Array.from({ length: SIZE.cards }, () => pickOne(WORDS)),
  })
  await addBooks(tab, 3)
  let backup = (await tab.buildBackupArchive()).blob

  const operations: Record<string, () => Promise<unknown>> = {
    study: () => study(tab),
    studyElsewhere: () => study(otherTab),
    studyForWeeks: () => studyForWeeks(tab),
    read: () => read(tab),
    readElsewhere: () => read(otherTab),
    // A page read again with a time before the copy's `until` is not among the rows fetched as
    // newest, so the copy has to be expired for it.
    readWithWrongClock: () => read(tab, Date.now() - DAY_MS),
    restoreLaterReading: async () => {
      const { blob } = await tab.buildBackupArchive()
      await read(tab, Date.now() - DAY_MS)
      // Lets the copy take in the earlier times before the restore brings back the later ones.
      await tab.getReadPages()
      await restore(tab, blob)
    },
    editCards: async () => {
      const ids = await tab.db.cards.toCollection().primaryKeys()
      // An edited card keeps its id, and `getCardFronts` reads only ids that the copy lacks, so
      // the old front would remain without an expiry.
      for (let count = 0; count < 5; count++)
        await tab.editCard(pickOne(ids), { front: pickOne(WORDS) })
    },
    deleteBook: async () => {
      await tab.deleteBook(pickOne(await tab.db.books.toCollection().primaryKeys()))
      // Reading picks from the stored books, so one has to be left.
      await addBooks(tab, 1)
    },
    deleteCards: async () => {
      const ids = await tab.db.cards.toCollection().primaryKeys()
      await tab.deleteCards(ids.filter(() => random() < 0.02))
    },
    deleteDeck: async () => tab.deleteDeck(pickOne(await tab.getDecks()).id),
    importCards: async () => {
      // 300 new cards are enough by themselves to have the card and front copies renewed, since
      // both do so from 250.
      const cards = await tab.db.cards.limit(300).toArray()
      await tab.db.cards.bulkAdd(cards.map(({ id: _, ...card }) => card))
    },
    backUp: async () => {
      backup = (await tab.buildBackupArchive()).blob
    },
    restore: () => restore(tab, backup),
    restoreElsewhere: () => restore(otherTab, backup),
    restoreLegacy: async () => {
      await restore(tab, await legacyBackup(tab))
      await addBooks(tab, 3)
    },
    upgrade: async () => {
      // Intervals change here without a review, which leaves every stamp equal. The version set on
      // the copies is what `readCopy` compares with `db.verno` to reject them.
      await tab.db.cards.toCollection().modify((card) => {
        card.interval += 5
      })
      await new Dexie('MemoryCardDB.copy').open().then(async (copies) => {
        await copies.table('copies').toCollection().modify({ version: 56 })
        copies.close()
      })
      tab = await openTab()
    },
    /** As if a version of the app that packs other fields had written them. */
    loseFields: async () => {
      await new Dexie('MemoryCardDB.copy').open().then(async (copies) => {
        const dropField = ({ columns }: { columns: Record<string, unknown> }) => {
          // The key stays but its value is gone, which `hasFields` counts as missing. In the card
          // copy, for instance, the second column is `interval`.
          columns[Object.keys(columns)[1]!] = undefined
        }
        await copies.table('copies').toCollection().modify(dropField)
        copies.close()
      })
      tab = await openTab()
    },
    loseCopies: async () => indexedDB.deleteDatabase('MemoryCardDB.copy'),
    /** While it still works on the copies. */
    restartApp: async () => {
      tab.readCardProgress([1])
      tab = await openTab()
    },
    switchTabs: async () => {
      ;[tab, otherTab] = [otherTab, tab]
    },
  }

  for (let step = 0; step < OPERATIONS; step++) {
    const name = pickOne(Object.keys(operations))
    await operations[name]!()
    await expectSameAsTables(tab, `step ${step}, ${name}`)
    // Only steps 0, 10, 20 and so on to 50 go further, so the slow full count runs six times.
    if (step % 10) continue
    const snapshot = await tab.buildVocabularySnapshot(BASELINE, TABLE)
    expect(snapshot, `step ${step}`).toEqual(await countAnew())
  }
})

const timesOf = (pages: readonly { id: number; visibleAt: number }[]) =>
  pages.map(({ id, visibleAt }) => [id, visibleAt])

async function expectSameAsTables(tab: Tab, step: string): Promise<void> {
  const copied = await tab.readReviews()
  const logs = await tab.db.revlogs.toArray()
  const fields = ({ id, cardId, ease, interval, reviewAt }: (typeof logs)[number]) => ({
    id,
    cardId,
    ease,
    interval,
    reviewAt,
  })
  // Extra fields in the copied reviews are allowed, but the number of reviews and their order must
  // match.
  expect(copied, step).toMatchObject(logs.map(fields))

  const { pages } = await tab.getReadPages()
  const units = await tab.db.readingExposureUnits.toArray()
  expect(timesOf(pages), step).toEqual(timesOf(units))

  const cards = await tab.db.cards.toArray()
  // The result may still hold deleted cards from the copy, so the loop below goes by the table's
  // ids.
  const progress = await tab.readCardProgress(cards.map(({ id }) => id))
  const fronts = await tab.getCardFronts()
  expect(fronts, step).toEqual(cards.map(({ id, front }) => ({ id, front })))
  for (const { id, interval, lapses } of cards) {
    expect(progress.get(id), `${step}, card ${id}`).toMatchObject({ interval, lapses })
  }
}
