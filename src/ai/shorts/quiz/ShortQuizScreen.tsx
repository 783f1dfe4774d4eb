/*
 * Shows the quiz of one day's article, the day coming from the address or else being today. The
 * preparation hook supplies a phase, and the screen draws what fits it: a waiting message, the
 * quiz itself, or a failure. A failure with an article offers another try, one without an article
 * only the way back. The header, the hardware back button and rereading share one target.
 */
import { useState } from 'react'
import { useSearchParams } from 'react-router-dom'
import { goBackTo } from '../../../platform/navigation/browserHistory'
import { useHardwareBack } from '../../../platform/navigation/hardwareBack'
import { ROUTES } from '../../../platform/navigation/routes'
import { usePageText } from '../../../platform/pageTexts/usePageText'
import { Button } from '../../../ui/controls/Button'
import { SubPageHeader } from '../../../ui/controls/PageHeader'
import { ScrollView } from '../../../ui/controls/ScrollView'
import { StateMessage } from '../../../ui/controls/StateMessage'
import { formatDateKeyLabel } from '../../../utils/time/dateText'
import { dateKey } from '../../../utils/time/days'
import { QuizRun } from './QuizRun'
import { useQuizPreparation } from './useQuizPreparation'
import './shortQuiz.css'

export function ShortQuizScreen() {
  const [query] = useSearchParams()
  // Fixed on mount, so that a quiz without a date in its address doesn't change to another day's
  // at midnight.
  const [today] = useState(() => dateKey(Date.now()))
  // An empty date counts as none, which is why this is not a ?? test.
  const date = query.get('date') || today
  // The key mounts the quiz anew for another date, so no answers or place carry over from the day
  // before it.
  return <QuizOfDay key={date} date={date} />
}

function QuizOfDay({ date }: { date: string }) {
  const text = usePageText('shortsJudge')
  const quiz = useQuizPreparation(date, text('failed', '题目生成失败，请重试'))
  const { phase, article, countdown } = quiz
  // The reader needs a book id. While the article is still being fetched, or when there is none or
  // it has no book, back leads to the bookshelf; that also makes the button of the last failure
  // message below true to its label.
  const backTarget =
    article?.bookId === undefined ? ROUTES.bookshelf : ROUTES.epubReader(article.bookId)
  const goBack = () => goBackTo(backTarget)
  useHardwareBack(backTarget)

  return (
    <div className="page">
      <SubPageHeader title="今日短文 · 小测" backLabel="返回短文" onBack={goBack}>
        {article && <span className="short-quiz-date t-sub muted">{formatDateKeyLabel(date)}</span>}
      </SubPageHeader>
      <ScrollView wrapperTag="main" className="page-body" contentClassName="page-column">
        {phase === 'checking' && (
          <StateMessage icon="clock" title={text('preparing', '正在准备小测…')} />
        )}
        {phase === 'preparing' && (
          <StateMessage
            icon="clock"
            title="题目准备中…"
            text={`已尝试 ${quiz.requestCount} 次，通常几秒内完成`}
          />
        )}
        {phase === 'ready' && article && (
          <QuizRun article={article} answeredBefore={quiz.answered} onReread={goBack} />
        )}
        {phase === 'failed' && article && (
          <>
            <StateMessage
              kind="error"
              title="题目还没准备好"
              text={quiz.error ?? ['小测需要四选一题目。', '网络恢复后可以继续。']}
            >
              <Button small disabled={countdown > 0} onClick={quiz.retry}>
                {text('retryLabel', '重试出题')}
                {countdown > 0 && `（${countdown}s）`}
              </Button>
            </StateMessage>
            <p className="short-quiz-note">
              这篇的小测不会跳过，也不会改成「认识 / 不认识」的自评。
            </p>
          </>
        )}
        {phase === 'failed' && !article && (
          <StateMessage title="这篇短文已不可用">
            <Button small onClick={goBack}>
              返回书架
            </Button>
          </StateMessage>
        )}
      </ScrollView>
    </div>
  )
}
