import { type DailyArticle, db, getArticle, putArticle } from '../../db/database'
import { errorMessage } from '../../utils/errorMessage'
import { loadCocaFrequency } from '../../vocab/cocaFrequency'
import { AiServiceError, isAiEnabled } from '../aiService'
import { saveArticleAsBook } from './articleBook'
import { articleTargetWords, readCautiousVocabularySize } from './articleTargetWords'
import { articleTopic, dayIndexOfDateKey } from './articleTopics'
import { frequencyWindowOf } from './articleWords'
import { completeQuiz } from './quiz/completeQuiz'
import { requestStory } from './storyClient'
import { listSuitableBooks } from './suitableBooks'

/** Why a day has no article. */
export type ArticleFailureStatus = 'aiUnavailable' | 'noWords' | 'loginRequired' | 'failed'

export type ArticleGenerationResult =
  | { ok: true; article: DailyArticle }
  | { ok: false; status: ArticleFailureStatus; message?: string }

const STATUS_OF_CODE = new Map<string | undefined, ArticleFailureStatus>([
  ['AI_DISABLED', 'aiUnavailable'],
  ['SESSION_REQUIRED', 'loginRequired'],
])

/** Has the day's article written and stores it; called through `getOrCreateTodayArticle` only. */
export async function generateDailyArticle(
  dateKey: string,
  now: number,
): Promise<ArticleGenerationResult> {
  if (!isAiEnabled()) return { ok: false, status: 'aiUnavailable', message: 'AI 暂不可用' }
  try {
    const written = await writeArticle(dateKey, now)
    if (!written) return { ok: false, status: 'noWords' }
    const article = await keepFirstArticle(written)
    // A missing book is made when the article is opened.
    const saved = await saveArticleAsBook(article).catch(() => undefined)
    return { ok: true, article: saved?.article ?? article }
  } catch (error) {
    const code = error instanceof AiServiceError ? error.code : undefined
    const message = errorMessage(error, '短文生成失败')
    return { ok: false, status: STATUS_OF_CODE.get(code) ?? 'failed', message }
  }
}

/** Adds the missing questions, null when that is not possible; called through `ensureArticleQuiz` only. */
export function generateMissingQuiz(article: DailyArticle): Promise<DailyArticle | null> {
  return completeQuiz(article).catch(() => null)
}

/** Another tab or a restore may have stored the day's article meanwhile; its book and judgments fit only that one. */
function keepFirstArticle(article: DailyArticle): Promise<DailyArticle> {
  return db.transaction('rw', db.articles, async () => {
    const earlier = await getArticle(article.dateKey)
    if (!earlier) await putArticle(article)
    return earlier ?? article
  })
}

/** Undefined when there are no words to write about. */
async function writeArticle(dateKey: string, now: number): Promise<DailyArticle | undefined> {
  const table = await loadCocaFrequency()
  const { words } = await articleTargetWords({ now, cocaData: table })
  if (words.length === 0) return undefined
  const topic = articleTopic(dayIndexOfDateKey(dateKey), dateKey, await listSuitableBooks(table))
  const story = await requestStory({
    topic: topic.title,
    topicLabel: topic.label,
    words: words.map(({ lemma }) => lemma),
    minOccur: 1,
    maxOccur: 6,
    freqWindow: frequencyWindowOf(await readCautiousVocabularySize()),
    length: 350,
    dateKey,
  })
  return {
    ...story,
    dateKey,
    topicKey: topic.key,
    topicTitle: topic.title,
    topicLabel: story.topicLabel || topic.label,
    topicSource: topic.source,
    cardMap: Object.fromEntries(
      words.flatMap(({ lemma, cardId }) => (cardId === undefined ? [] : [[lemma, cardId]])),
    ),
    createdAt: Date.now(),
  }
}
