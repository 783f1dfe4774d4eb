/**
 * The one door to the user's data: every screen reads and writes through the names exported here.
 * Each area adds its own line. No area may use the scheduler, the dictionary client or the text
 * analyser while its module loads, since those import this one.
 */

export * from './cardSections'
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
export * from './media'
export * from './schema'
export * from './settings'
export * from './studyScope'
