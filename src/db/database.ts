/**
 * The one door to the user's data: every screen reads and writes through the names exported here.
 * Each area adds its own line. No area may use the scheduler, the dictionary client or the text
 * analyser while its module loads, since those import this one.
 */

export * from './cardBack'
export { deleteCard, deleteCards, deleteDeck } from './cardDeletion'
export * from './cardSections'
export * from './cardSummary'
export {
  addCard,
  type CardDetail,
  type CardPage,
  type CardRatingStats,
  fetchCardDetail,
  getCardsByDeckPaginated,
  updateCard,
} from './cards'
export { type DailyStudyPlan, dailyInit, getDueCardsForDeckIds } from './dailyQueue'
export * from './dailySession'
export * from './dailyStats'
export * from './days'
export {
  createRootResolver,
  getDeckDepth,
  getDisplayName,
  getParentName,
  resolveRootDeckId,
} from './deckPaths'
export * from './deckStats'
export * from './decks'
export * from './deckTree'
export * from './deviceId'
export * from './dueForecast'
export * from './fillerCandidates'
export * from './highlightWord'
export * from './media'
export * from './newCards'
export { buildRedistributedByDay, parseRedistributedIds } from './overdue'
export * from './packages'
export * from './pronunciation'
export * from './rating'
export * from './schema'
export * from './settings'
export * from './stagedWordDeletion'
export * from './studyScope'
export * from './todayReview'
export * from './workload'
