/** Every screen reads and writes the user's data through the names exported here. */

export {
  applyPendingArticleJudgments,
  listJudgmentsByDate,
  pendingJudgments,
  putJudgment,
} from './books/articleJudgments'
export * from './books/articles'
export * from './books/bookArchive'
export * from './books/bookFileEvents'
export * from './books/bookShelf'
export * from './books/books'
export * from './books/bookTrash'
export * from './books/progress'
export * from './books/readingExposure'
export * from './books/readingTime'
export * from './cards/cardBack'
export * from './cards/cardDeletion'
export * from './cards/cardified'
export * from './cards/cardLinks'
export * from './cards/cardSections'
export * from './cards/cardSummary'
export {
  addCard,
  amendCard,
  type CardDetail,
  type CardPage,
  type CardRatingStats,
  editCard,
  fetchCardDetail,
  getCardIdsOfDeck,
  getCardsByDeckPaginated,
  nextNewCardOrder,
  packCardKey,
  readImportedCardKeys,
  UNSTUDIED,
} from './cards/cards'
export { cardWordOf, numberDuplicateCardWords } from './cards/cardWords'
export * from './cards/noteFront'
export {
  type CardFromWord,
  type CardifyAction,
  correctQuickCard,
  createCardFromSelections,
  definitionOf,
  type QuickCard,
  type QuickCardPayload,
  quickCardFromLookup,
  type SenseSelection,
  undoCardifyAction,
  undoQuickCard,
} from './cards/wordCards'
export * from './copy/cardCopy'
export * from './copy/frontCopy'
export * from './copy/readPageCopy'
export * from './copy/reviewCopy'
export * from './days'
export {
  getDeckDepth,
  getDisplayName,
  getParentName,
  resolveRootDeckId,
} from './decks/deckPaths'
export * from './decks/deckStats'
export * from './decks/decks'
export * from './decks/deckTree'
export * from './decks/packages'
export * from './decks/studyScope'
export * from './decks/wordbooks'
export * from './media'
export * from './packMedia'
export * from './schema'
export * from './settings'
export { bookDataToArrayBuffer } from './storedBytes'
export {
  type DailyStudyPlan,
  type DueCards,
  dailyInit,
  getDueCardsForDeckIds,
} from './study/dailyQueue'
export * from './study/dailySession'
export * from './study/dailyStats'
export * from './study/dayCounters'
export * from './study/deletedStudy'
export * from './study/dueForecast'
export * from './study/fillerCandidates'
export * from './study/newCards'
export { dailyTargetOf, getNewCardAllowance } from './study/newCardTarget'
export {
  buildRedistributedByDay,
  getPostponedSetting,
  parseRedistributedIds,
} from './study/overdue'
export * from './study/rating'
export * from './study/reviewDays'
export * from './study/reviewLog'
export * from './study/todayReview'
export * from './study/workload'
export * from './words/linkTypes'
export * from './words/pairNotes'
export * from './words/pronunciation'
export * from './words/spotChecks'
export * from './words/stagedWordDeletion'
export * from './words/stagedWordFilters'
export * from './words/stagedWordSearch'
export {
  addStagedWord,
  getNewestStagedWord,
  getStagedWordHistory,
  getStagedWordSiblings,
  getStagedWordsByPrefix,
  getStagedWordsPaged,
  getStagedWordsWithCounts,
  isMarkedInReader,
  isSentenceAlone,
  normalizeSentence,
  normalizeWord,
  setHighlightInReaderForWord,
  stagedDefinitions,
  updateStagedWordSnapshot,
} from './words/stagedWords'
export * from './words/vocabLog'
export {
  addWordLink,
  emptyLinks,
  getWordLinks,
  getWordLinksMap,
  type LinkedWordRef,
  removeIncomingWordLinks,
  removeWordLink,
  type WordLinksByType,
} from './words/wordLinks'
export * from './words/wordNotes'
