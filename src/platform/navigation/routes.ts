import { matchRoutes } from 'react-router-dom'

interface Route<Name = string> {
  /** What begins with ":" stands for an id. */
  path: string
  /** Names the screen in the browser's tab and history. */
  title: string
  /** Where the way back leads when nothing better is known; null for the tab roots. */
  parent: Name | null
  /** How deep the page lies: 0 for the tab roots, 1 for lists and hubs, 2 for details. */
  level: 0 | 1 | 2
  /** Asks for the user's whole attention, so nothing may pop up there. */
  immersive?: boolean
}

/** Every screen's place in the app. */
// biome-ignore format: a table, one screen a line
export const SCREEN_ROUTES = routeTable({
  flashcardHome: { path: '/', title: '闪卡', parent: null, level: 0 },
  decks: { path: '/decks', title: '我的牌组', parent: 'flashcardHome', level: 1 },
  deck: { path: '/deck/:id', title: '预览卡片', parent: 'decks', level: 1 },
  addWords: { path: '/deck/:id/add', title: '添加到词书', parent: 'deck', level: 2 },
  studyAll: { path: '/study', title: '学习', parent: 'flashcardHome', level: 1, immersive: true },
  stats: { path: '/stats', title: '学习统计', parent: 'flashcardHome', level: 1 },
  reviewStats: { path: '/review-stats', title: '难词诊所', parent: 'flashcardHome', level: 1 },
  customReview: { path: '/custom-review', title: '难词复习', parent: 'reviewStats', level: 1, immersive: true },
  vocabularyProfile: { path: '/vocabulary-profile', title: '词汇量档案', parent: 'flashcardHome', level: 1 },
  vocabTest: { path: '/vocab-test', title: '词汇量测试', parent: 'vocabularyProfile', level: 1, immersive: true },
  vocabSpotCheck: { path: '/vocab-spot-check', title: '词汇体检', parent: 'vocabularyProfile', level: 1, immersive: true },
  vocabChangeLog: { path: '/vocab-change-log', title: '词汇足迹', parent: 'vocabularyProfile', level: 1 },
  vocabChangeLogDetail: { path: '/vocab-change-log/:batchId', title: '足迹详情', parent: 'vocabChangeLog', level: 2 },
  dictionary: { path: '/dictionary', title: '词典查询', parent: 'flashcardHome', level: 1 },
  migrate: { path: '/migrate', title: '迁移旧数据', parent: 'flashcardHome', level: 1 },

  bookshelf: { path: '/bookshelf', title: '书架', parent: null, level: 0 },
  bookScan: { path: '/bookshelf/scan-local', title: '本地书籍', parent: 'bookshelf', level: 1, immersive: true },
  bookDetail: { path: '/book/:bookId', title: '书籍详情', parent: 'bookshelf', level: 1 },
  epubReader: { path: '/epub/:bookId', title: '阅读', parent: 'bookshelf', level: 2, immersive: true },
  readingStats: { path: '/reading-stats', title: '阅读统计', parent: 'bookshelf', level: 1 },
  shorts: { path: '/shorts', title: '每日短文', parent: 'bookshelf', level: 1 },
  shortsArchive: { path: '/shorts/archive', title: '往期短文', parent: 'shorts', level: 1 },
  shortsJudge: { path: '/shorts/judge', title: '短文小测', parent: 'bookshelf', level: 2 },
  staging: { path: '/staging', title: '我的摘录', parent: 'bookshelf', level: 1 },
  wordLink: { path: '/word-link/:wordId', title: '编辑摘录', parent: 'staging', level: 2 },
  cardify: { path: '/cardify', title: '生词制卡', parent: 'staging', level: 1, immersive: true },

  bookstore: { path: '/bookstore', title: '发现', parent: null, level: 0 },
  bookstoreList: { path: '/bookstore/list', title: '书单', parent: 'bookstore', level: 1 },
  bookstoreShared: { path: '/bookstore/shared', title: '众荐书目', parent: 'bookstore', level: 1 },
  bookstoreDetail: { path: '/bookstore/:id', title: '书籍详情', parent: 'bookstore', level: 2 },
  journal: { path: '/journal', title: '外刊', parent: 'bookstore', level: 1 },

  settings: { path: '/settings', title: '设置', parent: null, level: 0 },
  settingsAccount: { path: '/settings/account', title: '账号', parent: 'settings', level: 1 },
  settingsAccountSecurity: { path: '/settings/account/security', title: '账号与安全', parent: 'settingsAccount', level: 2 },
  settingsAccountReset: { path: '/settings/account/reset', title: '找回密码', parent: 'settingsAccount', level: 2 },
  settingsStudy: { path: '/settings/study', title: '学习设置', parent: 'settings', level: 1 },
  newCardOrder: { path: '/settings/new-card-order', title: '新卡顺序', parent: 'settingsStudy', level: 2 },
  cardBackSections: { path: '/settings/card-back-sections', title: '卡背小节', parent: 'settingsStudy', level: 2 },
  settingsReading: { path: '/settings/reading', title: '阅读设置', parent: 'settings', level: 1 },
  settingsLookupPanel: { path: '/settings/lookup-panel', title: '面板内容', parent: 'settingsReading', level: 2 },
  settingsTtsModels: { path: '/settings/tts-models', title: '语音模型', parent: 'settingsReading', level: 2 },
  settingsData: { path: '/settings/data', title: '数据与备份', parent: 'settings', level: 1 },
  backupList: { path: '/settings/backups', title: '本地备份', parent: 'settingsData', level: 2 },
  bookTrash: { path: '/settings/trash', title: '回收站', parent: 'settingsData', level: 2 },
  settingsAbout: { path: '/settings/about', title: '关于', parent: 'settings', level: 1 },
  changelog: { path: '/settings/changelog', title: '更新日志', parent: 'settingsAbout', level: 2 },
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
