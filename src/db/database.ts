/**
 * The one door to the user's data: every screen reads and writes through the names exported here.
 * Each area adds its own line.
 */

// These live elsewhere but are reached like all other data: through this door. Their modules import
// from the files behind it, never from the door itself.
export {
  addStagedWordFromDictionary,
  lookupSenseCandidates,
  lookupWordWithPhonetic,
  prefetchCandidates,
} from '../dictionary/senseCandidates'
export * from '../reader/readingPlan'
export * from '../reader/readingPlanDays'
export { highlightWordParts } from '../utils/textMarks'
export { triggerBookAnalysis } from '../vocab/bookAnalysis'
export {
  applyPendingArticleJudgments,
  listJudgmentsByDate,
  markJudgmentApplied,
  markJudgmentDropped,
  pendingJudgments,
  putJudgment,
} from './articleJudgments'
export * from './articles'
export * from './bookArchive'
export * from './bookCaches'
export * from './bookShelf'
export * from './books'
export * from './bookTrash'
export * from './cardBack'
export { deleteCard, deleteCards, deleteDeck } from './cardDeletion'
export * from './cardified'
export * from './cardLinks'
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
export { cardWordOf, frontFirstLine, numberDuplicateCardWords } from './cardWords'
export {
  type DailyStudyPlan,
  type DueCards,
  dailyInit,
  getDueCardsForDeckIds,
} from './dailyQueue'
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
export * from './linkTypes'
export * from './media'
export * from './newCards'
export * from './noteFront'
export { buildRedistributedByDay, parseRedistributedIds } from './overdue'
export * from './packages'
export * from './pairNotes'
export * from './progress'
export * from './pronunciation'
export * from './rating'
export * from './readingExposure'
export * from './readingTime'
export * from './reviewLog'
export * from './schema'
export * from './settings'
export * from './spotChecks'
export * from './stagedWordDeletion'
export * from './stagedWordFilters'
export * from './stagedWordSearch'
export {
  addStagedWord,
  getStagedWordHistory,
  getStagedWordsPaged,
  getStagedWordsWithCounts,
  type NewStagedWord,
  normalizeSentence,
  normalizeWord,
  setHighlightInReaderForWord,
  updateStagedWordSnapshot,
  type WordMarkEntry,
} from './stagedWords'
export * from './studyScope'
export * from './todayReview'
export * from './vocabLog'
export * from './wordbooks'
export {
  type CardifyAction,
  createCardFromSelections,
  type QuickCard,
  type QuickCardPayload,
  quickCardFromLookup,
  type SenseSelection,
  undoCardifyAction,
  undoQuickCard,
} from './wordCards'
export {
  addWordLink,
  emptyLinks,
  getWordLinks,
  getWordLinksMap,
  type LinkedWordRef,
  removeIncomingWordLinks,
  removeWordLink,
  type WordLinksByType,
} from './wordLinks'
export * from './wordNotes'
export * from './workload'
