import { matchRoutes } from 'react-router-dom'

interface Route<Name = string> {
  /** What begins with ":" stands for an id. */
  path: string
  /** Where the way back leads when nothing better is known; null for the tab roots. */
  parent: Name | null
  /** How deep the page lies: 0 for the tab roots, 1 for lists and hubs, 2 for details. */
  level: 0 | 1 | 2
  /** Asks for the user's whole attention, so nothing may pop up there. */
  immersive?: boolean
}

/** Every screen's place in the app. */
export const SCREEN_ROUTES = routeTable({
  flashcardHome: { path: '/', parent: null, level: 0 },
  decks: { path: '/decks', parent: 'flashcardHome', level: 1 },
  deck: { path: '/deck/:id', parent: 'decks', level: 1 },
  addWords: { path: '/deck/:id/add', parent: 'deck', level: 2 },
  studyAll: { path: '/study', parent: 'flashcardHome', level: 1, immersive: true },
  stats: { path: '/stats', parent: 'flashcardHome', level: 1 },
  reviewStats: { path: '/review-stats', parent: 'flashcardHome', level: 1 },
  customReview: { path: '/custom-review', parent: 'reviewStats', level: 1, immersive: true },
  vocabularyProfile: { path: '/vocabulary-profile', parent: 'flashcardHome', level: 1 },
  vocabTest: { path: '/vocab-test', parent: 'vocabularyProfile', level: 1, immersive: true },
  vocabSpotCheck: {
    path: '/vocab-spot-check',
    parent: 'vocabularyProfile',
    level: 1,
    immersive: true,
  },
  vocabChangeLog: { path: '/vocab-change-log', parent: 'vocabularyProfile', level: 1 },
  vocabChangeLogDetail: { path: '/vocab-change-log/:batchId', parent: 'vocabChangeLog', level: 2 },
  dictionary: { path: '/dictionary', parent: 'flashcardHome', level: 1 },
  migrate: { path: '/migrate', parent: 'flashcardHome', level: 1 },

  bookshelf: { path: '/bookshelf', parent: null, level: 0 },
  bookScan: { path: '/bookshelf/scan-local', parent: 'bookshelf', level: 1, immersive: true },
  bookDetail: { path: '/book/:bookId', parent: 'bookshelf', level: 1 },
  epubReader: { path: '/epub/:bookId', parent: 'bookshelf', level: 2, immersive: true },
  readingStats: { path: '/reading-stats', parent: 'bookshelf', level: 1 },
  shorts: { path: '/shorts', parent: 'bookshelf', level: 1 },
  shortsArchive: { path: '/shorts/archive', parent: 'shorts', level: 1 },
  shortsJudge: { path: '/shorts/judge', parent: 'bookshelf', level: 2 },
  staging: { path: '/staging', parent: 'bookshelf', level: 1 },
  wordLink: { path: '/word-link/:wordId', parent: 'staging', level: 2 },
  cardify: { path: '/cardify', parent: 'staging', level: 1, immersive: true },

  bookstore: { path: '/bookstore', parent: null, level: 0 },
  bookstoreList: { path: '/bookstore/list', parent: 'bookstore', level: 1 },
  bookstoreShared: { path: '/bookstore/shared', parent: 'bookstore', level: 1 },
  bookstoreDetail: { path: '/bookstore/:id', parent: 'bookstore', level: 2 },
  journal: { path: '/journal', parent: 'bookstore', level: 1 },

  settings: { path: '/settings', parent: null, level: 0 },
  settingsAccount: { path: '/settings/account', parent: 'settings', level: 1 },
  settingsAccountSecurity: {
    path: '/settings/account/security',
    parent: 'settingsAccount',
    level: 2,
  },
  settingsAccountReset: { path: '/settings/account/reset', parent: 'settingsAccount', level: 2 },
  settingsStudy: { path: '/settings/study', parent: 'settings', level: 1 },
  newCardOrder: { path: '/settings/new-card-order', parent: 'settingsStudy', level: 2 },
  cardBackSections: { path: '/settings/card-back-sections', parent: 'settingsStudy', level: 2 },
  settingsReading: { path: '/settings/reading', parent: 'settings', level: 1 },
  settingsLookupPanel: { path: '/settings/lookup-panel', parent: 'settingsReading', level: 2 },
  settingsTtsModels: { path: '/settings/tts-models', parent: 'settingsReading', level: 2 },
  settingsData: { path: '/settings/data', parent: 'settings', level: 1 },
  backupList: { path: '/settings/backups', parent: 'settingsData', level: 2 },
  bookTrash: { path: '/settings/trash', parent: 'settingsData', level: 2 },
  settingsAbout: { path: '/settings/about', parent: 'settings', level: 1 },
  changelog: { path: '/settings/changelog', parent: 'settingsAbout', level: 2 },
})

export type RouteName = keyof typeof SCREEN_ROUTES

/** The path of every screen: a string, or a function that puts the id in. */
export const ROUTES = {
  ...pathsOf(SCREEN_ROUTES),
  bookstoreCategory: (id: string) => `/bookstore/list?view=category&id=${encodeURIComponent(id)}`,
  bookstoreCollection: (id: string) =>
    `/bookstore/list?view=collection&id=${encodeURIComponent(id)}`,
  bookstoreRecommend: '/bookstore/list?view=recommend',
  bookstoreAllBooks: '/bookstore/list?view=all',
  bookstoreCollections: '/bookstore/list?view=collections',
  /** The vocabulary test, which leads on to `path`. */
  vocabTestBefore: (path: string) => `/vocab-test?returnTo=${encodeURIComponent(path)}`,
  /** The account screen with its form open. */
  signIn: (mode: 'login' | 'register') => `/settings/account?mode=${mode}&expand=1`,
} as const

/** The screen that the router shows for a path, with the ids in it; undefined when there is none. */
export function matchRoute(path: string) {
  return matchRoutes(Object.values<Route<RouteName>>(SCREEN_ROUTES), path)?.[0]
}

/** Lets each parent only be the name of another route. */
function routeTable<const Table extends { [Name in keyof Table]: Route<keyof Table> }>(
  table: Table,
): Table {
  return table
}

type PathOf<Path extends string> = Path extends `${string}:${string}`
  ? (id: string | number) => string
  : Path

function pathsOf<Table extends Record<string, Route>>(routes: Table) {
  const paths = Object.entries(routes).map(([name, { path }]) => [
    name,
    path.includes(':')
      ? (id: string | number) => path.replace(/:\w+/, () => encodeURIComponent(id))
      : path,
  ])
  return Object.fromEntries(paths) as { [Name in keyof Table]: PathOf<Table[Name]['path']> }
}
