import { deleteArticle, getArticle } from '../../db/books/articles'
import { deleteBook } from '../../db/books/bookTrash'
import { type DailyArticle, db } from '../../db/schema'
import { singleFlight } from '../../utils/async'
import { dateKey } from '../../utils/time/days'
import { isAiEnabled } from '../aiService'
import { findBookOfDate } from './articleBook'
import {
  type ArticleGenerationResult,
  generateDailyArticle,
  generateMissingQuiz,
} from './dailyArticleGenerator'
import { articleNeedsQuiz } from './storyQuiz'

const generateOnce = singleFlight(generateDailyArticle, (key) => key)
const completeOnce = singleFlight(generateMissingQuiz, (article) => article.dateKey)

/** Today's article, written now if need be; overlapping calls share the result. */
export async function getOrCreateTodayArticle(now = Date.now()): Promise<ArticleGenerationResult> {
  const today = dateKey(now)
  const article = await getArticle(today)
  if (article) return { ok: true, article }
  return generateOnce(today, now)
}

/** The article with a question for each target word, or null when they cannot be had. */
export async function ensureArticleQuiz(article: DailyArticle): Promise<DailyArticle | null> {
  if (!isAiEnabled()) return null
  if (!articleNeedsQuiz(article)) return article
  return completeOnce(article)
}

/** Deletes a day's article with its book and what the user judged in it. */
export async function deleteArticleOfDate(key: string): Promise<void> {
  const article = await getArticle(key)
  const bookId = article?.bookId ?? (await findBookOfDate(key))
  // A book that stays behind harms nothing.
  if (bookId !== undefined) await deleteBook(bookId).catch(() => {})
  await db.articleJudgments.where('dateKey').equals(key).delete()
  await deleteArticle(key)
}
