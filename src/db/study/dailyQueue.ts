import { addDays, startOfDay } from '../../utils/time/days'
import { pickCardsOfDecks } from '../cards/cards'
import { isCardDue, isLearningCard, sortDueCards } from '../days'
import { getDecks } from '../decks/decks'
import { buildScopeIndex, collectBookRootDeckIds, type ScopeIndex } from '../decks/studyScope'
import { type Card, CardQueue, CardType, type Deck, db } from '../schema'
import { SETTINGS } from '../settingKeys'
import { readSetting } from '../settings'
import {
  fetchNewCardPage,
  fetchNewCardPageFromIndex,
  type NewCardIndex,
  resolveBookNewCardPlan,
} from './newCards'
import { settleDailyNumber } from './newCardTarget'
import { planOverdue, postponeCards } from './overdue'
import { computeDailyMetrics } from './workload'

export interface DueCards {
  reviewCards: Card[]
  /** Due by the end of today. */
  learningCards: Card[]
  /** Surplus cards that have just been moved to later days. */
  redistributedCount: number
}

interface NewCardSource {
  /** Roots in the order in which they feed new cards. */
  orderedBookIds: number[]
  newCardBookId: number | null
  /** All new cards of the index, 0 without one. */
  newCardCount: number
  /** Present when every root of the scope is a book. */
  newCardIndex: NewCardIndex | null
  /** The first page. */
  newCards: Card[]
}

/** The material of one day's study. */
export interface DailyStudyPlan extends DueCards, NewCardSource {
  /** New cards that fit the day's time, as it was when the day was first studied. */
  N_daily: number
  /** Seconds of study to aim for. */
  T_target: number
  secondsPerNewCard: number
  secondsPerReview: number
  scopeRootIds: number[]
  scopeDeckIds: number[]
  scopeByBook: Map<number, number[]>
}

/**
 * Gathers the day's cards of a study scope and puts right what earlier days left behind. The due
 * cards are known well before the new ones of a large collection: `onDueCards` gets them at once.
 */
export async function dailyInit(
  roots: number | number[],
  onDueCards?: (due: DueCards) => void,
): Promise<DailyStudyPlan> {
  const now = Date.now()
  const rootIds = Array.isArray(roots) ? roots : [roots]
  const [metrics, decks] = await Promise.all([computeDailyMetrics(), getDecks()])
  const scope = await buildScopeIndex(rootIds, decks)
  const due = await prepareDueCards(scope.all, metrics.L_comfort, now)
  onDueCards?.(due)
  const [source, N_daily] = await Promise.all([
    findNewCards(rootIds, decks, scope),
    settleDailyNumber(metrics, due.reviewCards.length),
  ])

  const { T_target, secondsPerNewCard, secondsPerReview } = metrics
  return {
    ...due,
    ...source,
    N_daily,
    T_target,
    secondsPerNewCard,
    secondsPerReview,
    scopeRootIds: rootIds,
    scopeDeckIds: scope.all,
    scopeByBook: scope.byRoot,
  }
}

/** Cards due by the end of today, in study order; new cards are not among them. */
export async function getDueCardsForDeckIds(deckIds: number[], now = Date.now()): Promise<Card[]> {
  if (deckIds.length === 0) return []
  const cards = await readScheduledCards(deckIds, addDays(startOfDay(now), 1))
  return cards.filter((card) => isLearningCard(card) || isCardDue(card, now)).sort(sortDueCards)
}

const SAMPLE_SIZE = 16

/**
 * The decks' cards with a due time up to `end`. Reading all cards of that time is the fastest way,
 * unless most of them belong elsewhere: books may lie overdue while the user studies a wordbook.
 */
async function readScheduledCards(deckIds: number[], end: number): Promise<Card[]> {
  const inScope = new Set(deckIds)
  const scheduled = () => db.cards.where('nextReviewAt').between(1, end, true, true)
  const isWanted = (card: Card | undefined) => !!card && inScope.has(card.deckId)
  const ids = await scheduled().primaryKeys()
  const step = Math.ceil(ids.length / SAMPLE_SIZE)
  const sample = await db.cards.bulkGet(ids.filter((_, i) => i % step === 0))
  const areMostWanted = 2 * sample.filter(isWanted).length >= sample.length
  if (areMostWanted) return (await scheduled().toArray()).filter(isWanted)
  const cards = await db.cards.bulkGet(await pickCardsOfDecks(ids, deckIds))
  return cards.filter((card) => card !== undefined)
}

/** One transaction, so that no rating falls between reading the cards and moving them. */
function prepareDueCards(
  deckIds: number[],
  comfortableLoad: number,
  now: number,
): Promise<DueCards> {
  return db.transaction('rw', db.cards, db.settings, async () => {
    await resetStaleLearning(deckIds, now)
    const due = await getDueCardsForDeckIds(deckIds, now)
    const learningCards = due.filter(isLearningCard)
    const others = due.filter((card) => !isLearningCard(card))
    if (!(await readSetting(SETTINGS.overdueRedistribution))) {
      const reviewCards = others.filter((card) => card.type === CardType.Review)
      return { reviewCards, learningCards, redistributedCount: 0 }
    }
    const { reviewCards, postponed } = planOverdue(learningCards, others, comfortableLoad, now)
    if (postponed.length > 0) await postponeCards(postponed, now)
    const moved = new Set(postponed)
    return {
      reviewCards,
      learningCards: learningCards.filter((card) => !moved.has(card)),
      redistributedCount: postponed.length,
    }
  })
}

/**
 * A learning card left from an earlier day has missed its minutes: it becomes a review due now. It
 * keeps its memory state, or a forgotten word would pass for an easy new one.
 */
async function resetStaleLearning(deckIds: readonly number[], now: number): Promise<void> {
  const inScope = new Set(deckIds)
  const today = startOfDay(now)
  const learning = await Promise.all(
    [CardType.Learn, CardType.Relearn].map((type) => db.cards.where('type').equals(type).toArray()),
  )
  const stale = learning
    .flat()
    .filter(
      ({ deckId, lastReviewAt }) => inScope.has(deckId) && lastReviewAt > 0 && lastReviewAt < today,
    )
  if (stale.length === 0) return
  await db.cards.bulkUpdate(
    stale.map(({ id }) => ({
      key: id,
      changes: {
        type: CardType.Review,
        queue: CardQueue.Review,
        learnStep: 0,
        nextReviewAt: now,
      },
    })),
  )
}

async function findNewCards(
  rootIds: number[],
  decks: Deck[],
  scope: ScopeIndex,
): Promise<NewCardSource> {
  const bookRoots = new Set(collectBookRootDeckIds(decks))
  if (rootIds.length > 0 && rootIds.every((id) => bookRoots.has(id))) {
    const { currentBookId, ...plan } = await resolveBookNewCardPlan(rootIds, decks)
    const newCards =
      currentBookId === null
        ? []
        : await fetchNewCardPageFromIndex(plan.newCardIndex, currentBookId, 0)
    return { ...plan, newCardBookId: currentBookId, newCards }
  }

  const source = { orderedBookIds: rootIds, newCardCount: 0, newCardIndex: null }
  for (const rootId of rootIds) {
    const newCards = await fetchNewCardPage(scope.byRoot.get(rootId) ?? [rootId], -1)
    if (newCards.length > 0) return { ...source, newCardBookId: rootId, newCards }
  }
  return { ...source, newCardBookId: null, newCards: [] }
}
