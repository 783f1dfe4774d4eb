/*
 * Shows one word with the test's progress and a button for each answer level. It keeps no state: a
 * press reports the level, and the parent supplies the next word.
 */
import { ProgressBar } from '../../ui/controls/Progress'
import { AnswerLevel } from '../tiers/tierAnswers'

interface VocabTestQuestionCardProps {
  word: string
  total: number
  /**
   * Drives the bar separately from the printed count, which uses `answeredCount` and `total`.
   */
  progress: number
  answeredCount: number
  /** While it fades in. */
  disabled: boolean
  onAnswer: (level: number) => void
}

/**
 * The result view lists its counts from this array too, so order and labels match there.
 */
export const ANSWER_CHOICES = [
  { level: AnswerLevel.Known, label: '认识' },
  { level: AnswerLevel.Unsure, label: '模糊', hint: '不确定' },
  { level: AnswerLevel.Unknown, label: '不认识' },
]

/**
 * The heading stays mounted while its text changes, so `aria-live` announces each new word.
 * Disabling the fieldset disables all its buttons.
 */
export function VocabTestQuestionCard({
  word,
  total,
  progress,
  answeredCount,
  disabled,
  onAnswer,
}: VocabTestQuestionCardProps) {
  return (
    <section className="vtest-question">
      <div>
        <p className="vtest-progress t-sub muted">
          进度
          <span className="num">
            {answeredCount} / {total}
          </span>
        </p>
        <ProgressBar value={progress} label="进度" />
      </div>
      <h2 className="card t-word vtest-word" lang="en" aria-live="polite">
        {word}
      </h2>
      <fieldset className="vtest-levels" disabled={disabled}>
        {ANSWER_CHOICES.map(({ level, label, hint }) => (
          <button key={level} type="button" data-level={level} onClick={() => onAnswer(level)}>
            {label}
            {hint && <small className="t-note">{hint}</small>}
          </button>
        ))}
      </fieldset>
    </section>
  )
}
