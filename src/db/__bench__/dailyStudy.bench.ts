/*
 * Measures the reads behind a day of study, each beside a bare IndexedDB version of the same work.
 * The setup prepares cards, past statistics and the day's plan, and leaves the plan and the ids of
 * today's rated cards in module variables. Both sides read these, so the setup has to finish
 * before either is run. The bare side gets its ids ready-made and thus pays for requests, not for
 * working out which cards are wanted.
 */
import type { Bench } from '../../../scripts/bench/bench'
import { fillDatabase, YEARS_OF_STUDY } from '../../../tests/fixtures/database'
import { addDays, dateKey, startOfDay } from '../../utils/time/days'
import {
  buildFillerScope,
  CardType,
  collectBookRootDeckIds,
  type DailyStudyPlan,
  dailyInit,
  db,
  FILLER_PAGE_SIZE,
  fetchFillerCandidates,
  fetchForecastDayCards,
  getDailyStats,
  getDecks,
  getDueCardsForDeckIds,
  NOTHING_DONE,
  saveRetentionStatsSnapshot,
} from '../database'
import { bareTransaction } from './bareTransaction'

/**
 * Taken once when the module loads, so that all ranges below agree on the same day.
 */
const now = Date.now()
const today = startOfDay(now)
const tomorrow = addDays(today, 1)
const snapshotKey = (daysAgo: number) => `daily_${dateKey(addDays(today, -daysAgo))}`

let plan: DailyStudyPlan
let ratedToday: number[] = []

async function setup(): Promise<void> {
  if ((await db.cards.count()) !== YEARS_OF_STUDY.cards) await fillDatabase(YEARS_OF_STUDY)
  const value = JSON.stringify({ totalLearned: 200, newLearned: 20, studyTime: 1500 })
  // Keys run from yesterday (i = 0) back to 1000 days ago; today gets no row here.
  const lastThreeYears = Array.from({ length: 1000 }, (_, i) => ({
    key: snapshotKey(i + 1),
    value,
  }))
  await db.settings.bulkPut(lastThreeYears)
  const roots = collectBookRootDeckIds(await getDecks())
  // The first start of a day also moves what earlier days left; the later ones only read.
  await dailyInit(roots)
  plan = await dailyInit(roots)
  const logs = await db.revlogs.where('reviewAt').between(today, now).toArray()
  // A card rated several times today has several logs but is fetched once.
  ratedToday = [...new Set(logs.map(({ cardId }) => cardId))]
}

export const queue: Bench = {
  name: "study: the day's queue",
  setup,
  ours: () => dailyInit(plan.scopeRootIds),
  // Every deck of this database has new cards, so their index needs the keys of all decks.
  bare: () =>
    bareTransaction('readonly', ['cards', 'decks'], ([cards, decks]) => {
      decks!.getAll()
      // The lower bound of 1 leaves out cards whose time is 0 or negative, which carry no due
      // date.
      cards!.index('nextReviewAt').getAll(IDBKeyRange.bound(1, tomorrow))
      cards!.index('type').getAllKeys(CardType.New)
      for (const id of plan.scopeDeckIds) cards!.index('deckId').getAllKeys(id)
      for (const { id } of plan.newCards) cards!.get(id)
    }),
}

const inThreeMonths = addDays(now, 90)
let wordbook: number[] = []
let dueInWordbook: number[] = []

/** Most cards of the other decks are overdue by then. */
export const wordbookQueue: Bench = {
  name: 'study: one wordbook beside long neglected books',
  async setup() {
    // This calls the module's function, not the method itself, since a method's name is not in
    // scope inside its body.
    await setup()
    wordbook = plan.scopeByBook.get(plan.scopeRootIds[0]!)!
    // The due cards are found through the measured function beforehand, so that the bare side can
    // fetch exactly these by id.
    const due = await getDueCardsForDeckIds(wordbook, inThreeMonths)
    dueInWordbook = due.map(({ id }) => id)
  },
  ours: () => getDueCardsForDeckIds(wordbook, inThreeMonths),
  bare: () =>
    bareTransaction('readonly', ['cards'], ([cards]) => {
      // Due keys and deck keys are read separately because neither index alone tells which due
      // cards lie in the wordbook. Full records follow for the matches alone, which spares loading
      // the overdue cards of other decks.
      cards!.index('nextReviewAt').getAllKeys(IDBKeyRange.bound(1, inThreeMonths))
      for (const id of wordbook) cards!.index('deckId').getAllKeys(id)
      for (const id of dueInWordbook) cards!.get(id)
    }),
}

export const snapshot: Bench = {
  name: "study: today's statistics",
  setup,
  ours: () => saveRetentionStatsSnapshot(NOTHING_DONE),
  bare: () =>
    bareTransaction('readonly', ['cards', 'revlogs'], ([cards, revlogs]) => {
      revlogs!.index('reviewAt').getAll(IDBKeyRange.bound(today, now))
      for (const id of ratedToday) cards!.get(id)
    }),
}

export const month: Bench = {
  name: 'study: the statistics of a month',
  setup,
  ours: () => getDailyStats(30),
  bare: () =>
    bareTransaction('readonly', ['settings'], ([settings]) => {
      // Day 0 is today and day 29 the oldest, one lookup for each day of the month.
      for (let day = 0; day < 30; day++) settings!.get(snapshotKey(day))
    }),
}

export const forecast: Bench = {
  name: 'study: the cards due in five days',
  setup,
  ours: () => fetchForecastDayCards(dateKey(addDays(today, 5))),
  bare: () =>
    bareTransaction('readonly', ['cards'], ([cards]) => {
      // The range takes in the first midnight and leaves out the next, so a card due exactly at
      // the start of the sixth day is not counted.
      const day = IDBKeyRange.bound(addDays(today, 5), addDays(today, 6), false, true)
      cards!.index('nextReviewAt').getAll(day)
    }),
}

export const filler: Bench = {
  name: 'study: cards for a short wait',
  setup,
  ours: async () => {
    // The scope is built inside the measured call, which is why the bare side reads all decks too.
    const scope = buildFillerScope(await getDecks(), plan.scopeRootIds)
    return fetchFillerCandidates('future', { scope, now, limit: FILLER_PAGE_SIZE })
  },
  bare: () =>
    bareTransaction('readonly', ['cards', 'decks', 'revlogs'], ([cards, decks, revlogs]) => {
      decks!.getAll()
      revlogs!.index('reviewAt').getAll(IDBKeyRange.bound(today, now))
      for (const id of ratedToday) cards!.get(id)
      cards!.index('nextReviewAt').getAll(IDBKeyRange.lowerBound(tomorrow), FILLER_PAGE_SIZE)
    }),
}
