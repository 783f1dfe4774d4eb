import type { ComponentType } from 'react'
import { FlashcardHomePage } from '../../decks/home/FlashcardHomePage'
import { ROUTES } from '../../platform/navigation/routes'

/** What stands at a route. */
export type ScreenEntry = { path: string } & (
  | { load: () => Promise<ComponentType>; Component?: never }
  // Only the home comes with the main script: the first paint must not wait for another request.
  | { Component: ComponentType; load?: never }
)

/** The main pages and the excerpt notebook: mounted once and kept for the app's whole life. */
export const TAB_PAGES: readonly ScreenEntry[] = [
  { path: ROUTES.flashcardHome, Component: FlashcardHomePage },
  {
    path: ROUTES.staging,
    load: async () => (await import('../../words/notebook/StagingPage')).StagingPage,
  },
  {
    path: ROUTES.bookshelf,
    load: async () => (await import('../../library/shelf/BookshelfScreen')).BookshelfScreen,
  },
  {
    path: ROUTES.bookstore,
    load: async () => (await import('../../library/store/BookstoreScreen')).BookstoreScreen,
  },
  {
    path: ROUTES.settings,
    load: async () => (await import('../../settings/SettingsHubPage')).SettingsHubPage,
  },
]

/** Every other page, drawn above the main ones while its pattern matches. */
export const ROUTED_SCREENS: readonly ScreenEntry[] = [
  { path: '/deck/:id', load: async () => (await import('../../decks/deck/DeckPage')).DeckPage },
  {
    path: '/deck/:id/add',
    load: async () => (await import('../../words/addWords/AddWordsPage')).AddWordsPage,
  },
  {
    path: '/decks',
    load: async () => (await import('../../decks/list/DeckListPage')).DeckListPage,
  },
  {
    path: '/study',
    load: async () => (await import('../../study/page/StudyPageRoute')).StudyPageRoute,
  },
  { path: '/stats', load: async () => (await import('../../decks/stats/StatsPage')).StatsPage },
  {
    path: '/review-stats',
    load: async () => (await import('../../study/review/ReviewStatsPage')).ReviewStatsPage,
  },
  {
    path: '/custom-review',
    load: async () => (await import('../../study/review/CustomReviewPage')).CustomReviewPage,
  },
  {
    path: '/settings/study',
    load: async () => (await import('../../settings/study/StudySettingsPage')).StudySettingsPage,
  },
  {
    path: '/settings/reading',
    load: async () =>
      (await import('../../settings/reading/ReadingSettingsPage')).ReadingSettingsPage,
  },
  {
    path: '/settings/lookup-panel',
    load: async () =>
      (await import('../../reader/panel/config/LookupPanelSettingsPage')).LookupPanelSettingsPage,
  },
  {
    path: '/settings/tts-models',
    load: async () =>
      (await import('../../reader/listen/onDevice/TtsModelSettingsPage')).TtsModelSettingsPage,
  },
  {
    path: '/settings/data',
    load: async () =>
      (await import('../../settings/backup/screens/DataSettingsPage')).DataSettingsPage,
  },
  {
    path: '/settings/about',
    load: async () => (await import('../../settings/about/AboutPage')).AboutPage,
  },
  {
    path: '/settings/backups',
    load: async () =>
      (await import('../../settings/backup/screens/LocalBackupsPage')).LocalBackupsPage,
  },
  {
    path: '/settings/trash',
    load: async () => (await import('../../library/trash/TrashScreen')).TrashScreen,
  },
  {
    path: '/settings/changelog',
    load: async () => (await import('../../settings/about/ChangelogPage')).ChangelogPage,
  },
  {
    path: '/settings/new-card-order',
    load: async () => (await import('../../decks/settings/NewCardOrderPage')).NewCardOrderPage,
  },
  {
    path: '/settings/card-back-sections',
    load: async () =>
      (await import('../../decks/settings/CardBackSectionsPage')).CardBackSectionsPage,
  },
  {
    path: '/settings/account',
    load: async () => (await import('../../settings/account/AccountPage')).AccountPage,
  },
  {
    path: '/settings/account/security',
    load: async () =>
      (await import('../../settings/account/AccountSecurityPage')).AccountSecurityPage,
  },
  {
    path: '/settings/account/reset',
    load: async () => (await import('../../settings/account/ResetPasswordPage')).ResetPasswordPage,
  },
  {
    path: '/migrate',
    load: async () => (await import('../migration/MigrateScreen')).MigrateScreen,
  },
  {
    path: '/epub/:bookId',
    load: async () => (await import('../../reader/screen/ReaderRoute')).ReaderRoute,
  },
  {
    path: '/book/:bookId',
    load: async () => (await import('../../library/book/BookDetailScreen')).BookDetailScreen,
  },
  {
    path: '/vocabulary-profile',
    load: async () =>
      (await import('../../vocab/profile/VocabularyProfilePage')).VocabularyProfilePage,
  },
  {
    path: '/vocab-test',
    load: async () => (await import('../../vocab/test/VocabTestPage')).VocabTestPage,
  },
  {
    path: '/cardify',
    load: async () => (await import('../../words/cardify/CardifyPage')).CardifyPage,
  },
  {
    path: '/vocab-spot-check',
    load: async () => (await import('../../vocab/spotCheck/VocabSpotCheckPage')).VocabSpotCheckPage,
  },
  {
    path: '/vocab-change-log',
    load: async () => (await import('../../vocab/changeLog/VocabChangeLogPage')).VocabChangeLogPage,
  },
  {
    path: '/vocab-change-log/:batchId',
    load: async () =>
      (await import('../../vocab/changeLog/VocabChangeBatchPage')).VocabChangeBatchPage,
  },
  {
    path: '/dictionary',
    load: async () =>
      (await import('../../dictionary/search/DictionarySearchScreen')).DictionarySearchScreen,
  },
  {
    path: '/word-link/:wordId',
    load: async () => (await import('../../words/links/WordLinkPage')).WordLinkPage,
  },
  {
    path: '/reading-stats',
    load: async () => (await import('../../reader/stats/ReadingStatsScreen')).ReadingStatsScreen,
  },
  {
    path: '/shorts',
    load: async () => (await import('../../ai/shorts/screens/DailyShortScreen')).DailyShortScreen,
  },
  {
    path: '/shorts/archive',
    load: async () =>
      (await import('../../ai/shorts/screens/ShortsArchiveScreen')).ShortsArchiveScreen,
  },
  {
    path: '/shorts/judge',
    load: async () => (await import('../../ai/shorts/quiz/ShortQuizScreen')).ShortQuizScreen,
  },
  {
    path: '/bookshelf/scan-local',
    load: async () => (await import('../../library/scan/LocalBookScanScreen')).LocalBookScanScreen,
  },
  {
    path: '/bookstore/list',
    load: async () => (await import('../../library/store/BookstoreListScreen')).BookstoreListScreen,
  },
  {
    path: '/journal',
    load: async () => (await import('../../ai/journal/JournalListScreen')).JournalListScreen,
  },
  {
    path: '/bookstore/shared',
    load: async () =>
      (await import('../../library/sharedList/SharedBooksScreen')).SharedBooksScreen,
  },
  {
    path: '/bookstore/:id',
    load: async () => (await import('../../library/store/BookstoreBookScreen')).BookstoreBookScreen,
  },
]
