/*
 * Holds the texts and the button action of the daily short screen, one row for each status. The
 * screen reads a row by the current status, and an absent field has a meaning of its own: it
 * decides whether the button works, whether a busy bar shows and whether the article describes
 * itself.
 */
import type { DailyArticleStatus } from '../todaysArticle'

/** What the daily short screen says in one status. */
interface ShortPanel {
  state: string
  /**
   * Ends up in the data-tone attribute of the state label; without it the attribute is not set.
   */
  tone?: 'ok' | 'warn'
  title: string
  /** Absent where the article itself is described. */
  body?: string
  /**
   * Shown as it stands when there is no buttonKey; otherwise passed along as the default for the
   * page text.
   */
  button: string
  /** The page text that may replace `button`. */
  buttonKey?: string
  /** Absent while there is nothing to do but wait. */
  action?: 'generate' | 'read' | 'retry' | 'testVocabulary' | 'signIn'
  /**
   * Shown below the button, except in 'disabled', where the screen puts a button there that only
   * switches the daily generation on.
   */
  note?: string
}

/**
 * The Record type requires a row for each status. Each action used here also needs a handler of
 * the same name in DailyShortScreen.
 */
export const SHORT_PANELS: Record<DailyArticleStatus, ShortPanel> = {
  disabled: {
    state: '未开启',
    title: '今天的短文还没生成',
    body: '开启后，每天按你的生词写一篇短文和四选一题目。第一篇可以今天生成。',
    button: '开启并生成今日短文',
    action: 'generate',
  },
  pendingTomorrow: {
    state: '已开启',
    tone: 'ok',
    title: '今天还没生成',
    body: '明天起每天自动生成；今天这篇可以在下面手动生成。',
    button: '生成今日短文',
    buttonKey: 'generateCta',
    action: 'generate',
    note: '明天起每天自动生成',
  },
  loading: {
    state: '准备中',
    title: '正在准备今日短文…',
    body: '马上就好；正在读取每日短文设置。',
    button: '正在准备…',
    note: '请稍候',
  },
  generating: {
    state: '生成中',
    title: '正在生成今天的短文…',
    body: '通常需要 10–30 秒；留在这里，完成后会自动打开；也可以先离开，生成会在后台继续。',
    button: '正在生成…',
    note: '可以先离开，生成会在后台继续',
  },
  ready: {
    state: '已生成',
    tone: 'ok',
    title: '今日短文已生成',
    button: '阅读今日短文',
    action: 'read',
  },
  aiUnavailable: {
    state: '服务波动',
    tone: 'warn',
    title: 'AI 暂不可用',
    body: '恢复后会自动生成；也可以稍后重试。',
    button: '稍后重试',
    buttonKey: 'retryLabel',
    action: 'retry',
    note: '恢复后也会自动生成',
  },
  noWords: {
    state: '需要词汇量',
    title: '还没有可用的难词',
    body: '先测一次词汇量，短文才能按你的水平选词。',
    button: '去测一次词汇量',
    action: 'testVocabulary',
    note: '测完回来即可生成',
  },
  loginRequired: {
    state: '需登录',
    title: '登录后继续生成',
    body: '登录后即可使用每日短文',
    button: '去登录',
    action: 'signIn',
    note: '登录后回来会自动继续',
  },
  failed: {
    state: '待重试',
    tone: 'warn',
    title: '这篇没生成成功',
    body: '可以重试。',
    button: '重试生成',
    action: 'generate',
  },
}
