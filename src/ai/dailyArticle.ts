import { deleteArticle, getArticle } from '../db/books/articles'
import { deleteBook } from '../db/books/bookTrash'
import { dateKey } from '../db/days'
import { type DailyArticle, db } from '../db/schema'
import { isAiEnabled } from './aiService'
import {
  type ArticleGenerationResult,
  generateDailyArticle,
  generateMissingQuiz,
} from './dailyArticleGenerator'
import { articleNeedsQuiz } from './storyQuiz'

const shareGeneration = shareByDay<ArticleGenerationResult>()
const shareQuiz = shareByDay<DailyArticle | null>()

/** Today's article, written now if need be; whoever asks meanwhile gets the same one. */
export async function getOrCreateTodayArticle(now = Date.now()): Promise<ArticleGenerationResult> {
  const today = dateKey(now)
  const article = await getArticle(today)
  if (article) return { ok: true, article }
  return shareGeneration(today, () => generateDailyArticle(today, now))
}

/** The article with a question for each target word, or null when they cannot be had. */
export async function ensureArticleQuiz(article: DailyArticle): Promise<DailyArticle | null> {
  if (!isAiEnabled()) return null
  if (!articleNeedsQuiz(article)) return article
  return shareQuiz(article.dateKey, () => generateMissingQuiz(article))
}

/** Deletes a day's article with its book and what the user judged in it. */
export async function deleteArticleOfDate(key: string): Promise<void> {
  const article = await getArticle(key)
  const bookId = article?.bookId ?? (await bookOfDate(key))
  // A book that stays behind can still be deleted from the shelf.
  if (bookId !== undefined) await deleteBook(bookId).catch(() => {})
  await db.articleJudgments.where('dateKey').equals(key).delete()
  await deleteArticle(key)
}

async function bookOfDate(key: string): Promise<number | undefined> {
  return (await db.books.filter(({ articleDateKey }) => articleDateKey === key).first())?.id
}

/** Joins callers of the same day in one run; a run for another day begins on its own. */
function shareByDay<Result>() {
  let running: { key: string; result: Promise<Result> } | null = null
  return (key: string, start: () => Promise<Result>): Promise<Result> => {
    if (running?.key === key) return running.result
    const run = {
      key,
      result: start().finally(() => {
        if (running === run) running = null
      }),
    }
    running = run
    return run.result
  }
}
