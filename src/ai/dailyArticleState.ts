import type { DailyArticle } from '../db/schema'
import type { ArticleFailureStatus } from './dailyArticleGenerator'

/** Today's article as every screen sees it. */
export interface DailyArticleState {
  status: 'loading' | 'disabled' | 'pendingTomorrow' | 'generating' | 'ready' | ArticleFailureStatus
  article?: DailyArticle
  /** The message of a failure. */
  error?: string
  /** Absent until the settings have been read. */
  autoEnabled?: boolean
  /** Questions are missing and won't come by themselves today. */
  quizPaused: boolean
  setAutoEnabled: (enabled: boolean) => Promise<void>
  retry: () => void
  generateNow: () => Promise<void>
}

// Stand-in until articles can be written: the state of an app whose AI is switched off.
const UNAVAILABLE: DailyArticleState = {
  status: 'aiUnavailable',
  error: 'AI 暂不可用',
  quizPaused: false,
  setAutoEnabled: async () => {},
  retry: () => {},
  generateNow: async () => {},
}

export function useDailyArticleState(): DailyArticleState {
  return UNAVAILABLE
}
