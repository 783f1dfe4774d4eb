import { addDays, dateKey } from '../../utils/time/days'
import { type DailyArticle, db } from '../schema'

/** The author of the book in which an article is read. */
export const ARTICLE_AUTHOR = 'Nuvik · 每日短文'

export async function putArticle(article: DailyArticle): Promise<void> {
  await db.articles.put(article)
}

export function getArticle(dateKey: string): Promise<DailyArticle | undefined> {
  return db.articles.get(dateKey)
}

/** The articles of all days, or of the last ones, newest first. */
export function listArticles(count?: number): Promise<DailyArticle[]> {
  const articles = db.articles.orderBy('dateKey').reverse()
  return (typeof count === 'number' ? articles.limit(count) : articles).toArray()
}

export async function deleteArticle(dateKey: string): Promise<void> {
  await db.articles.delete(dateKey)
}

/** The target words of the last days' articles, today's included. */
export async function recentArticleWords(days: number, now = Date.now()): Promise<Set<string>> {
  const keys = Array.from({ length: days }, (_, i) => dateKey(addDays(now, -i)))
  const articles = await db.articles.bulkGet(keys)
  return new Set(articles.flatMap((article) => article?.words ?? []))
}
