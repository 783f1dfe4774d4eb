import {
  type DailyArticle,
  db,
  getArticle,
  putArticle,
  type StoryQuizItem,
} from '../../../db/database'
import { AiServiceError } from '../../aiService'
import { requestStoryQuiz } from '../storyClient'
import {
  articleNeedsQuiz,
  sentenceForWord,
  takeStoryQuizRequest,
  wordsWithoutQuiz,
} from '../storyQuiz'

/** Asks once for the questions that an article lacks, and returns it with those that came. */
export async function completeQuiz(
  given: DailyArticle,
  onRequest?: () => void,
): Promise<DailyArticle> {
  const { dateKey } = given
  const article = (await getArticle(dateKey)) ?? given
  const missing = wordsWithoutQuiz(article)
  if (missing.length === 0) return article
  if (!takeStoryQuizRequest(dateKey))
    throw new AiServiceError('今天的出题次数已用完，请稍后再试', false)

  onRequest?.()
  const asked = missing.map((word) => ({ word, sentence: sentenceForWord(article, word) }))
  const { quiz } = await requestStoryQuiz(dateKey, asked)
  // Read again: while the server worked, the article may have changed or been deleted.
  return db.transaction('rw', db.articles, async () => {
    const stored = await getArticle(dateKey)
    if (!stored) throw new AiServiceError('这篇短文已不可用', false)
    const completed = withQuizItems(stored, quiz)
    await putArticle(completed)
    return completed
  })
}

/** A word keeps the question it has: the user may be answering it right now. */
function withQuizItems(article: DailyArticle, items: StoryQuizItem[]): DailyArticle {
  const missing = new Set(wordsWithoutQuiz(article))
  const quiz = [...article.quiz, ...items.filter(({ word }) => missing.delete(word))]
  if (!articleNeedsQuiz({ ...article, quiz })) return { ...article, quiz, quizStatus: 'ready' }
  return { ...article, quiz, quizStatus: quiz.length > 0 ? 'partial' : 'failed' }
}
