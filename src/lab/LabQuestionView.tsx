/*
 * Shows one question with three answer buttons and passes the chosen answer to `onAnswer`. It
 * keeps no state, so the caller has to supply the next question.
 */
import { Button } from '../ui/controls/Button'
import { ProgressBar } from '../ui/controls/Progress'
import { TEST_ITEM_COUNT } from '../vocab/vocabTierEstimator'
import { ANSWER_LABELS, type LabAnswer, type LabQuestion } from './labRecord'

interface LabQuestionViewProps {
  question: LabQuestion
  onAnswer: (answer: LabAnswer) => void
}

/**
 * The bar counts only what lies behind: in a test of 40, index 10 fills a quarter while the text
 * says question 11. A pseudo word is marked as such, without tier or rank.
 */
export function LabQuestionView({ question, onAnswer }: LabQuestionViewProps) {
  const { index, word, isPseudo, tierName, cocaRank } = question
  return (
    <>
      <ProgressBar value={index / TEST_ITEM_COUNT} label="测试进度" />
      <section className="card lab-question">
        <h1 className="t-word" lang="en">
          {word}
        </h1>
        <p className="t-small muted num">
          第 {index + 1} / {TEST_ITEM_COUNT} 题 ·{' '}
          {isPseudo ? '伪词' : `${tierName} · rank ${cocaRank}`}
        </p>
      </section>
      <div className="lab-stack">
        {([3, 2, 1] as const).map((answer) => (
          <Button key={answer} onClick={() => onAnswer(answer)}>
            {ANSWER_LABELS[answer]}
          </Button>
        ))}
      </div>
    </>
  )
}
