import type { DailyArticle } from '../db/schema'

/** Why a day has no article. */
export type ArticleFailureStatus = 'aiUnavailable' | 'noWords' | 'loginRequired' | 'failed'

export type ArticleGenerationResult =
  | { ok: true; article: DailyArticle }
  | { ok: false; status: ArticleFailureStatus; message?: string }

// Stand-ins until the client of the story service exists: they answer as if AI were switched off.

/** Has the day's article written and stores it; called through `getOrCreateTodayArticle` only. */
export async function generateDailyArticle(
  _dateKey: string,
  _now: number,
): Promise<ArticleGenerationResult> {
  return { ok: false, status: 'aiUnavailable', message: 'AI 暂不可用' }
}

/** Adds the missing questions, null when that is not possible; called through `ensureArticleQuiz` only. */
export async function generateMissingQuiz(_article: DailyArticle): Promise<DailyArticle | null> {
  return null
}
