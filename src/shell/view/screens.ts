/*
 * Joins each route's path to its component or to a function that imports it, and splits the result
 * into two lists. `TAB_PAGES` become layers that stay mounted once they have been drawn, while
 * `ROUTED_SCREENS` become the router's routes. `Screen` reads both lists to prepare the code, so a
 * screen belongs to exactly one of them. The lists are built while the module is evaluated, which
 * is why the table of screens must stand above them.
 */
import type { ComponentType } from 'react'
import { FlashcardHomePage } from '../../decks/home/FlashcardHomePage'
import { type RouteName, SCREEN_ROUTES } from '../../platform/navigation/routes'

/** What stands at a route. */
export type ScreenEntry = { path: string } & (
  | { load: () => Promise<ComponentType>; Component?: never }
  | { Component: ComponentType; load?: never }
)

/** The code of each screen: loaded when it is first needed, or there from the start. */
const SCREENS: Record<RouteName, (() => Promise<ComponentType>) | { Component: ComponentType }> = {
  // The home comes with the main script: the first paint must not wait for another request.
  flashcardHome: { Component: FlashcardHomePage },
  // Each loader must resolve to the component itself, not to the module, because `ScreenOnDemand`
  // renders what it gets. The `import()` stands inside the function, so nothing is requested until
  // `screenCode` calls it. A failed import rejects, and `screenCode` allows another try after a
  // delay.
  decks: async () => (await import('../../decks/list/DeckListPage')).DeckListPage,
  deck: async () => (await import('../../decks/deck/DeckPage')).DeckPage,
  addWords: async () => (await import('../../words/addWords/AddWordsPage')).AddWordsPage,
  studyAll: async () => (await import('../../study/page/StudyPageRoute')).StudyPageRoute,
  stats: async () => (await import('../../decks/stats/StatsPage')).StatsPage,
  reviewStats: async () => (await import('../../study/review/ReviewStatsPage')).ReviewStatsPage,
  customReview: async () => (await import('../../study/review/CustomReviewPage')).CustomReviewPage,
  vocabularyProfile: async () =>
    (await import('../../vocab/profile/VocabularyProfilePage')).VocabularyProfilePage,
  vocabTest: async () => (await import('../../vocab/test/VocabTestPage')).VocabTestPage,
  vocabSpotCheck: async () =>
    (await import('../../vocab/spotCheck/VocabSpotCheckPage')).VocabSpotCheckPage,
  vocabChangeLog: async () =>
    (await import('../../vocab/changeLog/VocabChangeLogPage')).VocabChangeLogPage,
  vocabChangeLogDetail: async () =>
    (await import('../../vocab/changeLog/VocabChangeBatchPage')).VocabChangeBatchPage,
  dictionary: async () =>
    (await import('../../dictionary/search/DictionarySearchScreen')).DictionarySearchScreen,
  migrate: async () => (await import('../migration/MigrateScreen')).MigrateScreen,
  // A tab page may load on demand too: `RouteView` preloads it when idle and mounts it only if its
  // code arrived.
  bookshelf: async () => (await import('../../library/shelf/BookshelfScreen')).BookshelfScreen,
  bookScan: async () =>
    (await import('../../library/scan/LocalBookScanScreen')).LocalBookScanScreen,
  bookDetail: async () => (await import('../../library/book/BookDetailScreen')).BookDetailScreen,
  // Not among the tab pages, so it is mounted only while its route matches and loses its component
  // state when left.
  epubReader: async () => (await import('../../reader/screen/ReaderRoute')).ReaderRoute,
  readingStats: async () =>
    (await import('../../reader/stats/ReadingStatsScreen')).ReadingStatsScreen,
  shorts: async () => (await import('../../ai/shorts/screens/DailyShortScreen')).DailyShortScreen,
  shortsArchive: async () =>
    (await import('../../ai/shorts/screens/ShortsArchiveScreen')).ShortsArchiveScreen,
  shortsJudge: async () => (await import('../../ai/shorts/quiz/ShortQuizScreen')).ShortQuizScreen,
  // Kept as a tab layer although it is not one of the main pages: `RouteView` leaves it in view
  // beneath a word link opened from it.
  staging: async () => (await import('../../words/notebook/StagingPage')).StagingPage,
  // A routed screen, so it is drawn in addition to the notebook's layer and leaves that layer
  // mounted.
  wordLink: async () => (await import('../../words/links/WordLinkPage')).WordLinkPage,
  cardify: async () => (await import('../../words/cardify/CardifyPage')).CardifyPage,
  bookstore: async () => (await import('../../library/store/BookstoreScreen')).BookstoreScreen,
  bookstoreList: async () =>
    (await import('../../library/store/BookstoreListScreen')).BookstoreListScreen,
  bookstoreShared: async () =>
    (await import('../../library/sharedList/SharedBooksScreen')).SharedBooksScreen,
  bookstoreDetail: async () =>
    (await import('../../library/store/BookstoreBookScreen')).BookstoreBookScreen,
  journal: async () => (await import('../../ai/journal/JournalListScreen')).JournalListScreen,
  settings: async () => (await import('../../settings/SettingsHubPage')).SettingsHubPage,
  settingsAccount: async () => (await import('../../settings/account/AccountPage')).AccountPage,
  settingsAccountSecurity: async () =>
    (await import('../../settings/account/AccountSecurityPage')).AccountSecurityPage,
  settingsAccountReset: async () =>
    (await import('../../settings/account/ResetPasswordPage')).ResetPasswordPage,
  settingsStudy: async () =>
    (await import('../../settings/study/StudySettingsPage')).StudySettingsPage,
  newCardOrder: async () =>
    (await import('../../decks/settings/NewCardOrderPage')).NewCardOrderPage,
  cardBackSections: async () =>
    (await import('../../decks/settings/CardBackSectionsPage')).CardBackSectionsPage,
  settingsReading: async () =>
    (await import('../../settings/reading/ReadingSettingsPage')).ReadingSettingsPage,
  settingsLookupPanel: async () =>
    (await import('../../reader/panel/config/LookupPanelSettingsPage')).LookupPanelSettingsPage,
  settingsTtsModels: async () =>
    (await import('../../reader/listen/onDevice/TtsModelSettingsPage')).TtsModelSettingsPage,
  settingsData: async () =>
    (await import('../../settings/backup/screens/DataSettingsPage')).DataSettingsPage,
  backupList: async () =>
    (await import('../../settings/backup/screens/LocalBackupsPage')).LocalBackupsPage,
  bookTrash: async () => (await import('../../library/trash/TrashScreen')).TrashScreen,
  settingsAbout: async () => (await import('../../settings/about/AboutPage')).AboutPage,
  changelog: async () => (await import('../../settings/about/ChangelogPage')).ChangelogPage,
}

/**
 * The order counts: after the page in view, the others are preloaded and mounted one by one in
 * this sequence. Their paths are compared with the pathname by equality, so a route with a
 * parameter would never come into view as a tab page. A name added here leaves `ROUTED_SCREENS` by
 * itself.
 */
const TAB_PAGE_NAMES: readonly RouteName[] = [
  'flashcardHome',
  'staging',
  'bookshelf',
  'bookstore',
  'settings',
]

/** The main pages and the notebook: mounted once and kept for the app's whole life. */
export const TAB_PAGES = TAB_PAGE_NAMES.map(entryOf)

/** Every other page, drawn above the main ones while its pattern matches. */
export const ROUTED_SCREENS = (Object.keys(SCREENS) as RouteName[])
  .filter((name) => !TAB_PAGE_NAMES.includes(name))
  .map(entryOf)

/**
 * Turns a table entry into one of the two shapes of `ScreenEntry`: "decks" becomes `{ path, load
 * }`, "flashcardHome" becomes `{ path, Component }`.
 */
function entryOf(name: RouteName): ScreenEntry {
  const code = SCREENS[name]
  const { path } = SCREEN_ROUTES[name]
  // A component can itself be a function, so `typeof` could not tell it from a loader. That is why
  // a ready component is wrapped in an object in the table.
  return typeof code === 'function' ? { path, load: code } : { path, ...code }
}
