import type { DailyArticle } from '../../../db/schema'
import { ARTICLE_TOPICS, articleTopic, dayIndexOfDateKey } from '../articleTopics'

/** Articles about a book have no picture of their own. */
const DEFAULT_COVER = 'study'

export function shortCoverUrl(topicKey: string): string {
  const wanted = topicKey.trim().replace(/^pool:/, '')
  const topic = ARTICLE_TOPICS.find(({ key }) => key === wanted)
  return `/shorts-covers/${topic?.key ?? DEFAULT_COVER}.jpg`
}

/** For a day whose article is still to come. */
export function shortCoverUrlForDate(dateKey: string): string {
  return shortCoverUrl(articleTopic(dayIndexOfDateKey(dateKey)).key)
}

/** How far the quiz is; undefined when it is ready and untouched. */
export function shortStatusLabel(
  { quizStatus, words }: DailyArticle,
  judgedCount: number,
): string | undefined {
  if (quizStatus === 'failed') return '出题失败'
  if (quizStatus !== 'ready') return '准备中'
  if (words.length > 0 && judgedCount >= words.length) return '已完成'
  return judgedCount > 0 ? `已判定 ${judgedCount}` : undefined
}
