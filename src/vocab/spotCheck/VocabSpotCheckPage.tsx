/*
 * Takes the mode and word count from the URL, lets `useVocabSpotCheck` run the round and shows the
 * quiz, the result or an error according to its state. The header's back button and the hardware
 * back follow one rule: an endless round with answers is settled first, and from the result
 * another back leads to the profile.
 */
import { useSearchParams } from 'react-router-dom'
import { goBackTo } from '../../platform/navigation/browserHistory'
import { useHardwareBack } from '../../platform/navigation/hardwareBack'
import { ROUTES } from '../../platform/navigation/routes'
import { Button } from '../../ui/controls/Button'
import { StateMessage } from '../../ui/controls/StateMessage'
import { SpotCheckSkeleton } from '../../ui/skeletons/vocabulary'
import { clamp } from '../../utils/clamp'
import { VocabPage } from '../VocabPage'
import { SpotCheckQuizView } from './SpotCheckQuizView'
import { SpotCheckResultView } from './SpotCheckResultView'
import { useVocabSpotCheck } from './useVocabSpotCheck'
import './spotCheck.css'

/**
 * The minimum also serves as the default.
 */
const ROUND_WORDS = { min: 10, max: 30 }

export function VocabSpotCheckPage() {
  const [query] = useSearchParams()
  const isEndless = query.get('mode') === 'infinite'
  // A missing or non-numeric count parses to NaN, and `||` turns that, like 0, into 10. The clamp
  // then bounds the rest: 5 becomes 10 and 99 becomes 30. An endless round ignores the count.
  const askedCount = Number.parseInt(query.get('count') ?? '', 10) || ROUND_WORDS.min
  const { state, currentWord, answer, settle, restart } = useVocabSpotCheck(
    isEndless ? Number.POSITIVE_INFINITY : clamp(askedCount, ROUND_WORDS.min, ROUND_WORDS.max),
  )

  const toProfile = () => goBackTo(ROUTES.vocabularyProfile)
  /** An endless round has no other end than the way back. */
  const settlesOnBack = isEndless && state.phase === 'quiz' && state.answers.length > 0
  // Returns whether the press was used for settling. While a settlement is running this is still
  // true but `settle` does nothing, so the press neither leaves the page nor settles twice. After
  // a failed settlement, it tries again.
  const onBack = () => {
    if (settlesOnBack) settle()
    return settlesOnBack
  }
  useHardwareBack(ROUTES.vocabularyProfile, onBack, true, settlesOnBack)

  // An error counts as ready too, because a round that could not be opened stays in the `loading`
  // phase and its message has to replace the skeleton.
  return (
    <VocabPage
      title={isEndless ? '无限体检' : '词汇体检'}
      backLabel={isEndless ? '退出体检' : '返回'}
      onBack={settlesOnBack ? settle : toProfile}
      ready={state.phase !== 'loading' || state.error !== undefined}
      skeleton={<SpotCheckSkeleton />}
      className="spot"
    >
      {state.error && (
        <StateMessage kind="error" title={state.error}>
          {state.phase === 'quiz' && (
            <Button small variant="primary" onClick={settle}>
              重试结算
            </Button>
          )}
          <Button small onClick={toProfile}>
            返回档案
          </Button>
        </StateMessage>
      )}
      {state.phase === 'quiz' && !state.error && (
        <SpotCheckQuizView
          samples={state.round.samples}
          answers={state.answers}
          currentWord={currentWord}
          isEndless={isEndless}
          onAnswer={answer}
        />
      )}
      {state.phase === 'result' && (
        <SpotCheckResultView
          answers={state.answers}
          beforeTotal={state.round.beforeTotal}
          afterTotal={state.afterTotal}
          onBack={toProfile}
          onRestart={restart}
        />
      )}
    </VocabPage>
  )
}
