/*
 * Draws a running spot check purely from its props: a tally or progress bar on top, the card stack
 * with the next word and answer history in the middle, and two buttons at the bottom. A swipe and
 * a button press end in the same `onAnswer`. The parent then passes a longer `answers`, from which
 * the counts, the previewed words and the fly-off side are derived again, so no position is kept
 * here that could drift from it.
 */
import { ProgressBar } from '../../ui/controls/Progress'
import { Icon } from '../../ui/icons/Icon'
import { compactAnswerHistory } from './answerHistory'
import { SpotCheckSwipeStack } from './SpotCheckSwipeStack'
import type { SpotCheckSample } from './spotCheckSampler'

interface SpotCheckQuizViewProps {
  /**
   * In the order they are asked, so that `answers[i]` belongs to `samples[i]`.
   */
  samples: SpotCheckSample[]
  answers: boolean[]
  /** Undefined while the round is being settled. */
  currentWord?: SpotCheckSample
  isEndless: boolean
  onAnswer: (known: boolean) => void
}

export function SpotCheckQuizView({
  samples,
  answers,
  currentWord,
  isEndless,
  onAnswer,
}: SpotCheckQuizViewProps) {
  // The number of answers is also the index of the word being asked. After 3 answers that is
  // `samples[3]`, and the slice previews 4 and 5. On the last word the slice is empty, which
  // selects the closing line below.
  const upcoming = currentWord ? samples.slice(answers.length + 1, answers.length + 3) : []
  return (
    <>
      {isEndless ? (
        <EndlessTally answers={answers} />
      ) : (
        <div>
          <p className="spot-top t-sub muted">
            <span className="num">
              {answers.length} / {samples.length}
            </span>
            你认识这个词吗？
          </p>
          <ProgressBar thick value={answers.length / samples.length} label="进度" />
        </div>
      )}
      <div className="spot-middle">
        <SpotCheckSwipeStack
          current={currentWord}
          upcoming={upcoming}
          lastSide={answers.at(-1) ? 'right' : 'left'}
          onAnswer={onAnswer}
        />
        <p className="spot-next t-sub muted">
          {upcoming[0] && (
            <>
              下一词：<span lang="en">{upcoming[0].lemma}</span>
            </>
          )}
          {currentWord && !upcoming[0] && '最后一个单词'}
        </p>
        <div className="spot-history" aria-hidden="true">
          {compactAnswerHistory(answers).map((known, i) => (
            <i key={i} data-known={known} />
          ))}
        </div>
      </div>
      {/* Buttons, for those who cannot swipe. */}
      <fieldset className="spot-hints t-sub muted" disabled={!currentWord}>
        <button type="button" onClick={() => onAnswer(false)}>
          <Icon name="back" size={16} />
          左滑不认识
        </button>
        <button type="button" onClick={() => onAnswer(true)}>
          右滑认识
          <Icon name="chevron" size={16} />
        </button>
      </fieldset>
    </>
  )
}

function EndlessTally({ answers }: { answers: boolean[] }) {
  // The unknown words are counted as the remainder, so the two figures add up to the total: 12
  // answers with 9 known leave 3.
  const knownCount = answers.filter(Boolean).length
  return (
    <p className="spot-top t-sub muted num">
      <span>已测 {answers.length} 词</span>
      <span data-known="true">
        <Icon name="check" size={16} />
        <span className="sr-only">认识</span>
        {knownCount}
      </span>
      <span data-known="false">
        <Icon name="close" size={16} />
        <span className="sr-only">不认识</span>
        {answers.length - knownCount}
      </span>
    </p>
  )
}
