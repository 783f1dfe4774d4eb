import { deleteArticle, getArticle } from '../../db/books/articles'
import { deleteBook } from '../../db/books/bookTrash'
import { type DailyArticle, db } from '../../db/schema'
import { createQueueOfAllTabs, singleFlight } from '../../utils/async'
import { dateKey } from '../../utils/time/days'
import { isAiEnabled } from '../aiService'
import { findBookOfDate } from './articleBook'
import {
  type ArticleGenerationResult,
  generateDailyArticle,
  generateMissingQuiz,
} from './dailyArticleGenerator'
import { articleNeedsQuiz } from './storyQuiz'

// Each run costs a request to a language model, and every open tab meets the new day. The one that
// comes second finds what the first has stored.
const inArticleQueue = createQueueOfAllTabs('daily articles')
const inQuizQueue = createQueueOfAllTabs('daily quizzes')

const generateOnce = singleFlight(
  (key: string, now: number) =>
    inArticleQueue(async () => (await findArticle(key)) ?? generateDailyArticle(key, now)),
  (key) => key,
)
const completeOnce = singleFlight(
  (article: DailyArticle) => inQuizQueue(() => generateMissingQuiz(article)),
  (article) => article.dateKey,
)

/** Today's article, written now if need be; overlapping calls share the result. */
export async function getOrCreateTodayArticle(now = Date.now()): Promise<ArticleGenerationResult> {
  const today = dateKey(now)
  return (await findArticle(today)) ?? generateOnce(today, now)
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

async function findArticle(key: string): Promise<ArticleGenerationResult | undefined> {
  const article = await getArticle(key)
  return article && { ok: true, article }
}
