/** What a route shows once it has loaded: a text that its skeleton does not have. */
export interface RouteVisit {
  path: string
  /** In a new profile, where no id names anything. */
  empty: string
  /** Signed in and with a record in every table, where that differs. */
  filled?: string
  /** Without the server, where that differs from `filled`. */
  offline?: string
  /** The route that links here and what to tap there, in a filled profile. */
  link?: [from: string, ...taps: (string | RegExp)[]]
  /** Buttons that open a sheet, dialog or menu there, in a filled profile. */
  opens?: (string | RegExp)[]
  /** Where the way back leads when the route was opened by its URL; tabs have none. */
  back?: string
}

const [HOME, SHELF, STORE, SETTINGS] = ['/', '/bookshelf', '/bookstore', '/settings']
const [STUDY, READING, DATA] = ['/settings/study', '/settings/reading', '/settings/data']
const [ACCOUNT, ABOUT, PROFILE] = ['/settings/account', '/settings/about', '/vocabulary-profile']

/** The ids are those of `everyTable`. */
// biome-ignore format: a table, one route a line
export const ROUTE_VISITS: RouteVisit[] = [
  { path: HOME, empty: '去选择牌组', filled: '开始学习', link: [SHELF, '闪卡'] },
  { path: SHELF, empty: '书架还是空的', filled: '继续阅读', link: [HOME, '阅读'], opens: ['删除', '推荐'] },
  { path: STORE, empty: '第一本英文书', offline: '目录加载失败', link: [HOME, '发现'] },
  { path: SETTINGS, empty: '每日上限', link: [HOME, '设置'], opens: [/^主题/] },

  { path: '/decks', empty: '还没有牌组', filled: '总词数', link: [HOME, '更多选项', '切换牌组'], opens: ['更多操作'], back: HOME },
  { path: '/deck/101', empty: '牌组不存在', filled: 'lantern', link: [HOME, '展开封面', /^打开牌组/], opens: [/^lantern/], back: HOME },
  { path: '/deck/101/add', empty: '词书不存在', filled: '添加到词书', back: '/deck/101' },
  { path: '/study', empty: '已无待复习卡片', filled: 'harbor', link: [HOME, /^开始学习/], back: HOME },
  { path: '/stats', empty: '今日概览', link: [HOME, '学习统计'], back: HOME },
  { path: '/review-stats', empty: '还没有顽固词', filled: 'harbor', link: [HOME, '查看难词诊所'], back: HOME },
  { path: '/custom-review', empty: '暂无卡片', filled: 'harbor', link: ['/review-stats', /^开始复习/], back: '/review-stats' },
  { path: '/dictionary', empty: '输入英文单词或中文释义查询', link: [HOME, '词典查询'], back: HOME },

  { path: PROFILE, empty: '尚未建立词汇档案', filled: '词汇量构成', link: [HOME, '查看词汇量档案'], back: HOME },
  { path: '/vocab-test', empty: '开始测试', link: [PROFILE, /^重新测试/], back: PROFILE },
  { path: '/vocab-spot-check', empty: '请先完成词汇量测试', filled: '你认识这个词吗', link: [PROFILE, '词汇体检', '开始体检'], back: PROFILE },
  { path: '/vocab-change-log', empty: '这一天没有足迹', filled: '累计', link: [PROFILE, '词汇足迹'], back: PROFILE },
  { path: '/vocab-change-log/106', empty: '未找到该记录', filled: 'wind', back: '/vocab-change-log' },

  { path: '/book/1', empty: '书籍不存在', filled: '词频构成', link: [SHELF, '详情'], opens: [/^阅读档案/, /^分段阅读/], back: SHELF },
  { path: '/epub/1', empty: 'Book not found', link: [SHELF, /^继续阅读/], back: SHELF },
  { path: '/reading-stats', empty: '日均阅读', filled: '阅读书目', link: [SHELF, '阅读统计'], back: SHELF },
  { path: '/bookshelf/scan-local', empty: '仅 Android 原生可用', back: SHELF },
  { path: '/staging', empty: '今天还没有摘录', filled: 'They run home', link: [SHELF, '更多选项', /^我的摘录/], opens: [/^They run/], back: SHELF },
  { path: '/cardify', empty: '生词制卡完成', filled: '自定义释义', opens: ['切换卡片'], back: '/staging' },
  { path: '/word-link/104', empty: '未找到该词句条目', filled: 'constructor', opens: ['添加关联', '管理关联类型'], back: '/staging' },
  { path: '/shorts', empty: '今天的短文还没生成', link: [SHELF, '今日短文'], back: SHELF },
  { path: '/shorts/archive', empty: '还没有往期短文', filled: 'The Sea', link: ['/shorts', /^往期短文/], back: '/shorts' },
  { path: '/shorts/judge?date=2025-03-07', empty: '这篇短文已不可用', filled: 'a small lamp', back: SHELF },

  { path: '/bookstore/list?view=all', empty: 'The Lamp', offline: '目录加载失败', link: [STORE, '查看全部'], back: STORE },
  { path: '/bookstore/the-lamp-that-was-afraid', empty: 'The Lamp', offline: '书籍信息加载失败', link: ['/bookstore/list?view=all', /^The Lamp/], back: STORE },
  { path: '/bookstore/no-such-book', empty: '书籍信息加载失败', back: STORE },
  { path: '/bookstore/shared', empty: '去登录', filled: '众荐书目', offline: '众荐书目加载失败', back: STORE },
  { path: '/journal', empty: '原文', offline: '外刊加载失败', back: STORE },

  { path: STUDY, empty: '复习安排', link: [SETTINGS, /^学习/], opens: ['滑动选择每日上限'], back: SETTINGS },
  { path: '/settings/new-card-order', empty: '还没有书籍牌组', filled: '灯塔', link: [STUDY, '新卡顺序'], back: STUDY },
  { path: '/settings/card-back-sections', empty: '我的语境', link: [STUDY, /^卡背小节/], back: STUDY },
  { path: READING, empty: '历史例句范围', link: [SETTINGS, /^阅读 /], back: SETTINGS },
  { path: '/settings/lookup-panel', empty: '语法分析', link: [READING, /^面板内容/], back: READING },
  { path: '/settings/tts-models', empty: '离线模型', back: READING },
  { path: DATA, empty: '听书缓存', link: [SETTINGS, /^数据与备份/], back: SETTINGS },
  { path: '/settings/backups', empty: '还没有备份文件', back: DATA },
  { path: '/settings/trash', empty: '回收站是空的', link: [DATA, /^书籍回收站/], back: DATA },
  { path: ABOUT, empty: '检查更新', link: [SETTINGS, /^关于/], back: SETTINGS },
  { path: '/settings/changelog', empty: '新增功能', offline: '无法加载更新日志', link: [ABOUT, '更新日志'], back: ABOUT },
  { path: ACCOUNT, empty: '已有账号', filled: '退出登录', link: [SETTINGS, /^账号/], back: SETTINGS },
  { path: '/settings/account/security', empty: '已有账号', filled: '当前登录方式', offline: '请检查网络后重试', link: [ACCOUNT, /安全/], back: ACCOUNT },
  { path: '/settings/account/reset', empty: '找回密码', back: ACCOUNT },
  { path: '/migrate', empty: '三步搬完', back: HOME },
]
