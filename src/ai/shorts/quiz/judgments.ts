import { type ArticleJudgment, type DailyArticle, db, putJudgment } from '../../../db/database'
import { entryOfWord } from '../storyQuiz'

export type QuizAnswer = Pick<ArticleJudgment, 'result' | 'chosenIndex' | 'assisted'>

/** The judgments of one article by their words. */
export type Answered = ReadonlyMap<string, ArticleJudgment>

const RATING_OF_RESULT = { known: null, unknown: 'again', senseUnfamiliar: 'hard' } as const

/** Stores an answer and returns its judgment. A word that has one keeps it, or its card would be rated twice. */
export function recordJudgment(
  article: DailyArticle,
  lemma: string,
  answer: QuizAnswer,
): Promise<ArticleJudgment> {
  const { dateKey } = article
  const cardId = entryOfWord(article.cardMap, lemma)
  return db.transaction('rw', db.articleJudgments, async () => {
    const earlier = await db.articleJudgments.get({ dateKey, lemma })
    if (earlier) return earlier
    const judgment: Omit<ArticleJudgment, 'id'> = {
      ...answer,
      ...(cardId === undefined ? { noCard: 1 } : { cardId }),
      dateKey,
      lemma,
      rating: RATING_OF_RESULT[answer.result],
      contextSentence: entryOfWord(article.positions, lemma)?.[0] ?? '',
      judgedAt: Date.now(),
      applied: 0,
      dropped: 0,
    }
    return { ...judgment, id: await putJudgment(judgment) }
  })
}

/** The first open question after `start`, wrapping at the end; -1 when all are answered. */
export function nextUnansweredIndex(words: string[], answered: Answered, start = -1): number {
  const later = words.findIndex((word, at) => at > start && !answered.has(word))
  return later >= 0 ? later : words.findIndex((word) => !answered.has(word))
}

/** What the answers mean for the user's reviews. */
export function scheduleNote(judgments: ArticleJudgment[]): string {
  const wrong = judgments.filter(({ result }) => result !== 'known')
  if (wrong.length === 0) return '全部选对，今天不改变任何复习安排。明天见。'
  const known = judgments.length - wrong.length
  const scheduled = wrong.filter(({ cardId }) => cardId !== undefined).length
  const cardless = wrong.length - scheduled
  if (scheduled === 0)
    return `这 ${cardless} 个词还没有对应的闪卡，本次只记录结果，不改变复习安排。选对的 ${known} 个词也不改变原有安排。`
  const note = `已记入复习安排：这 ${scheduled} 个词的复习时间按你的评分重算（会更早回来）。选对的 ${known} 个词不改变原有安排。`
  return cardless > 0 ? `${note}另有 ${cardless} 个词还没有对应卡片，本次只记录了结果。` : note
}
