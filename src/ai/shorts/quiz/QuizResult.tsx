/*
 * Sums up a finished quiz: how many answers were right and wrong, what scheduleNote says of them,
 * and the ways back to the bookshelf or the text. It keeps no state and works from the judgments
 * passed in.
 */
import type { ArticleJudgment, DailyArticle } from '../../../db/database'
import { goBackTo } from '../../../platform/navigation/browserHistory'
import { ROUTES } from '../../../platform/navigation/routes'
import { Button } from '../../../ui/controls/Button'
import { formatDateKeyLabel } from '../../../utils/time/dateText'
import { scheduleNote } from './judgments'

interface QuizResultProps {
  article: DailyArticle
  judgments: ArticleJudgment[]
  onReread: () => void
}

export function QuizResult({ article, judgments, onReread }: QuizResultProps) {
  // The results 'unknown' and 'senseUnfamiliar' both count as wrong: 10 judgments with 7 'known'
  // show 7 and 3.
  const known = judgments.filter(({ result }) => result === 'known').length
  return (
    <div className="short-quiz-result">
      <section className="card">
        <h2 className="t-title">测完了</h2>
        <p className="short-quiz-score sec">
          答对 <b className="t-figure num">{known}</b> · 答错{' '}
          <b className="t-figure num">{judgments.length - known}</b>
        </p>
        <p className="t-sub sec">{scheduleNote(judgments)}</p>
      </section>
      <Button variant="primary" block onClick={() => goBackTo(ROUTES.bookshelf)}>
        返回书架
      </Button>
      <Button block onClick={onReread}>
        重读文章
      </Button>
      <p className="short-quiz-note">{`${formatDateKeyLabel(article.dateKey)} · ${article.topicTitle}`}</p>
    </div>
  )
}
