import { type DailyArticle, db } from '../../../db/schema'
import { useLiveStoreQuery } from '../../../platform/useLiveStoreQuery'

/** How many of an article's questions have been answered. */
export function useJudgedCount(article: DailyArticle | undefined): number {
  const key = article?.dateKey ?? ''
  return useLiveStoreQuery(() => db.articleJudgments.where('dateKey').equals(key).count(), [key], 0)
}
