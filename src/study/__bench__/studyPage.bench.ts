/*
 * Measures two moments of the study page, each as the real page (`ours`) beside plain database
 * requests (`bare`). `setup` fills the database, keeps the day's plan for the bare side and
 * attaches the host element; `openPage` mounts the route there and waits for a word. The opening
 * bench mounts and unmounts the page in every run, while the rating bench keeps one page open and
 * moves it on by a card each time.
 */
import { createElement } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { MemoryRouter } from 'react-router-dom'
import type { Bench } from '../../../scripts/bench/bench'
import { fillDatabase, YEARS_OF_STUDY } from '../../../tests/fixtures/database'
import { bareTransaction } from '../../db/__bench__/bareTransaction'
import {
  type Card,
  CardType,
  collectBookRootDeckIds,
  type DailyStudyPlan,
  dailyInit,
  db,
  getDecks,
} from '../../db/database'
import { addDays, dateKey, startOfDay } from '../../utils/time/days'
import { StudyPageRoute } from '../page/StudyPageRoute'
import '../../ui/styles/index.css'

const today = startOfDay(Date.now())
const host = document.createElement('div')
host.style.height = '844px'

let plan: DailyStudyPlan
let page: Root

async function setup(): Promise<void> {
  // Only the number of cards is compared; a database with the right count is used again as it is.
  if ((await db.cards.count()) !== YEARS_OF_STUDY.cards) await fillDatabase(YEARS_OF_STUDY)
  const roots = collectBookRootDeckIds(await getDecks())
  await dailyInit(roots)
  plan = await dailyInit(roots)
  document.body.append(host)
}

const shownWord = () => host.querySelector('.study-head h1')?.textContent

/** Waits until another word than this one is on the screen. */
async function nextCardPainted(lastWord?: string | null): Promise<void> {
  // Without `lastWord` any word ends the wait. With it, the next card must carry a different word.
  while (!shownWord() || shownWord() === lastWord) await nextFrame()
  // Frame callbacks run before the browser paints, so a timer task follows to let that frame
  // finish.
  await new Promise((done) => setTimeout(done))
}

function nextFrame(): Promise<unknown> {
  return new Promise((done) => requestAnimationFrame(done))
}

async function openPage(): Promise<void> {
  // A root that was unmounted cannot render again, so each opening needs a new one.
  page = createRoot(host)
  page.render(createElement(MemoryRouter, null, createElement(StudyPageRoute)))
  await nextCardPainted()
}

export const start: Bench = {
  name: 'study: opening the page on its first card',
  setup,
  async ours() {
    await openPage()
    page.unmount()
  },
  bare: () =>
    bareTransaction('readonly', ['cards', 'decks'], ([cards, decks]) => {
      decks!.getAll()
      // The lower bound leaves out cards whose `nextReviewAt` is 0.
      cards!.index('nextReviewAt').getAll(IDBKeyRange.bound(1, addDays(today, 1)))
      cards!.index('type').getAllKeys(CardType.New)
      for (const id of plan.scopeDeckIds) cards!.index('deckId').getAllKeys(id)
      for (const { id } of plan.newCards) cards!.get(id)
    }),
  teardown: async () => host.remove(),
}

export const rating: Bench = {
  name: 'study: from a rating to the next card, beside its transaction and two frames',
  rounds: 25,
  async setup() {
    await setup()
    await openPage()
  },
  async ours() {
    const word = shownWord()
    // The keys of a card that was not turned over are hidden, but they answer.
    host.querySelectorAll<HTMLElement>('.rate')[3]!.click()
    await nextCardPainted(word)
  },
  async bare() {
    const card = plan.reviewCards[0]!
    const log = { cardId: card.id, ease: 3, interval: 1, lastInterval: 1, easeFactor: 2.5 }
    const key = `session_${dateKey(today)}`
    await bareTransaction(
      'readwrite',
      ['cards', 'revlogs', 'settings'],
      ([cards, revlogs, settings]) => {
        // Each write is requested in the success handler of its read, which keeps the transaction
        // active up to the last put.
        cards!.get(card.id).onsuccess = ({ target }) => {
          cards!.put((target as IDBRequest<Card>).result)
          revlogs!.add({ ...log, reviewAt: today })
          settings!.get(key).onsuccess = (event) => {
            // The session row goes back as it was read, so repeated runs do not change it.
            settings!.put((event.target as IDBRequest).result)
          }
        }
      },
    )
    await nextFrame()
    await nextFrame()
  },
  async teardown() {
    page.unmount()
    host.remove()
  },
}
