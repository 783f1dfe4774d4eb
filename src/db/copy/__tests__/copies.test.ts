import 'fake-indexeddb/auto'
import Dexie from 'dexie'
import { strToU8, zipSync } from 'fflate'
import { expect, test, vi } from 'vitest'
import { stubLocalStorage } from '../../../../tests/fixtures/localStorage'
import { createRandom } from '../../../../tests/fixtures/random'

const OPERATIONS = 50
const SIZE = { cards: 600, decks: 20, logsPerCard: 5 }

const random = createRandom()
const pickOne = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!

/** A tab of its own, with nothing in memory. */
async function openTab() {
  vi.resetModules()
  return {
    ...(await import('../../database')),
    ...(await import('../../../../tests/fixtures/database')),
    ...(await import('../../../settings/backup/backupExport')),
    ...(await import('../../../settings/backup/restore/readBackupFile')),
    ...(await import('../../../settings/backup/restore/restoreBackup')),
  }
}

type Tab = Awaited<ReturnType<typeof openTab>>

async function study({ db, rateCard, undoRate, schedulingFieldsOf }: Tab): Promise<void> {
  const ids = await db.cards.toCollection().primaryKeys()
  for (let count = 0; count < 30; count++) {
    const card = (await db.cards.get(pickOne(ids)))!
    const { revlogId } = await rateCard(card, pickOne([0, 2, 3, 5]))
    if (random() < 0.3) await undoRate(card.id, schedulingFieldsOf(card), revlogId)
  }
}

/** More than are read from the log each time. */
async function studyForWeeks({ db }: Tab): Promise<void> {
  const logs = await db.revlogs.limit(1200).toArray()
  await db.revlogs.bulkAdd(logs.map(({ id, ...log }) => ({ ...log, reviewAt: log.reviewAt + id })))
}

async function restore({ readBackupFile, restoreBackup }: Tab, file: Blob): Promise<void> {
  await restoreBackup(await readBackupFile(file))
}

/** In the first format, which keeps the ids: here the same ones for other reviews and schedules. */
async function legacyBackup({ db }: Tab): Promise<Blob> {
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
  await tab.fillDatabase(SIZE)
  let backup = (await tab.buildBackupArchive()).blob

  const operations: Record<string, () => Promise<unknown>> = {
    study: () => study(tab),
    studyElsewhere: () => study(otherTab),
    studyForWeeks: () => studyForWeeks(tab),
    deleteCards: async () => {
      const ids = await tab.db.cards.toCollection().primaryKeys()
      await tab.deleteCards(ids.filter(() => random() < 0.02))
    },
    deleteDeck: async () => tab.deleteDeck(pickOne(await tab.getDecks()).id),
    importCards: async () => {
      const cards = await tab.db.cards.limit(300).toArray()
      await tab.db.cards.bulkAdd(cards.map(({ id: _, ...card }) => card))
    },
    backUp: async () => {
      backup = (await tab.buildBackupArchive()).blob
    },
    restore: () => restore(tab, backup),
    restoreElsewhere: () => restore(otherTab, backup),
    restoreLegacy: async () => restore(tab, await legacyBackup(tab)),
    upgrade: async () => {
      await tab.db.cards.toCollection().modify((card) => {
        card.interval += 5
      })
      await new Dexie('MemoryCardDB.copy').open().then(async (copies) => {
        await copies.table('copies').toCollection().modify({ version: 56 })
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
  }
})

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
  expect(copied, step).toMatchObject(logs.map(fields))

  const cards = await tab.db.cards.toArray()
  const progress = await tab.readCardProgress(cards.map(({ id }) => id))
  for (const { id, interval, lapses } of cards) {
    expect(progress.get(id), `${step}, card ${id}`).toMatchObject({ interval, lapses })
  }
}
