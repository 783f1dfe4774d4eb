/*
 * Puts the vocabulary test on the page: `useVocabTest` holds the state and the actions, and the
 * phase decides whether the intro, the spinner or the result is shown, while a question appears
 * whenever there is a current word. An optional `returnTo` in the URL sets where the back button,
 * the hardware back and the button on the result lead.
 */
import { useSearchParams } from 'react-router-dom'
import { safeReturnPath } from '../../platform/navigation/backTargets'
import { goBackTo } from '../../platform/navigation/browserHistory'
import { useHardwareBack } from '../../platform/navigation/hardwareBack'
import { ROUTES } from '../../platform/navigation/routes'
import { Button } from '../../ui/controls/Button'
import { Spinner } from '../../ui/controls/Progress'
import { StateMessage } from '../../ui/controls/StateMessage'
import { VocabTestSkeleton } from '../../ui/skeletons/vocabulary'
import { VocabPage } from '../VocabPage'
import { useVocabTest } from './useVocabTest'
import { VocabTestIntro } from './VocabTestIntro'
import { VocabTestQuestionCard } from './VocabTestQuestionCard'
import { VocabTestResult } from './VocabTestResult'
import './vocabTest.css'

export function VocabTestPage() {
  const test = useVocabTest()
  const { state, currentWord } = test
  const [query] = useSearchParams()
  // Without a usable path the profile is the target. The result's button label depends on the same
  // value, so text and destination agree.
  const returnTo = safeReturnPath(query.get('returnTo'))
  const backPath = returnTo ?? ROUTES.vocabularyProfile
  const goBack = () => goBackTo(backPath)
  useHardwareBack(backPath)
  // Read only in the `loading` phase. An error there makes the page ready, so the message and its
  // reload button take the place of the skeleton.
  const error = state.phase === 'loading' ? state.error : undefined

  // In `introOut` the intro stays mounted and a current word would already show its card. Both are
  // disabled then, so neither a second start nor an early answer gets through while they fade.
  return (
    <VocabPage
      title="词汇量测试"
      onBack={goBack}
      ready={error !== undefined || (state.phase !== 'loading' && state.phase !== 'loadingOut')}
      skeleton={<VocabTestSkeleton />}
      className="vtest"
    >
      {error && (
        <StateMessage kind="error" title={error}>
          <Button small onClick={() => location.reload()}>
            重试
          </Button>
        </StateMessage>
      )}
      {(state.phase === 'intro' || state.phase === 'introOut') && (
        <VocabTestIntro
          itemCount={test.itemCount}
          plannedPseudowords={test.plannedPseudowords}
          disabled={state.phase === 'introOut'}
          onStart={test.startQuiz}
        />
      )}
      {currentWord && (
        <VocabTestQuestionCard
          word={currentWord.word}
          total={test.itemCount}
          progress={test.progress}
          answeredCount={test.answeredCount}
          disabled={state.phase === 'introOut'}
          onAnswer={test.answerQuestion}
        />
      )}
      {state.phase === 'computing' && (
        <div className="state">
          <Spinner label="正在计算词汇量…" />
          <p aria-hidden="true">正在计算词汇量…</p>
        </div>
      )}
      {state.phase === 'done' && (
        <VocabTestResult
          test={state}
          backLabel={returnTo ? '返回书籍' : '查看档案'}
          onBack={goBack}
          onRestart={test.restart}
        />
      )}
    </VocabPage>
  )
}
