/*
 * Shows one question about a word and reports its answer through onAnswer. A right choice is
 * reported at once as 'known'. A wrong one only closes the options and brings up two verdict
 * buttons, and the one pressed there decides the result that is reported. Until then the choice
 * lives in this component's state alone, so leaving the question discards it. A question that
 * already has a judgment starts closed and offers no verdict.
 */
import { type MouseEvent, type ReactNode, useState } from 'react'
import type { ArticleJudgment, DailyArticle, StoryQuizItem } from '../../../db/database'
import { BareButton, Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/icons/Icon'
import { escapeRegExp } from '../../../utils/text/escapeRegExp'
import { entryOfWord } from '../storyQuiz'
import type { QuizAnswer } from './judgments'

interface QuizQuestionProps {
  article: DailyArticle
  item: StoryQuizItem
  /** Of a question that has been answered. */
  judgment?: ArticleJudgment
  onAnswer: (answer: QuizAnswer) => void
}

const QUIZ_OPTION_LETTERS = ['A', 'B', 'C', 'D']

/**
 * Offered only after a wrong choice; 'known' is missing because choose() reports that by itself.
 * The const assertion keeps the results as literal types, not plain strings.
 */
const VERDICTS = [
  { result: 'unknown', label: '我确实不认识', hint: '记 Again · 明天更早回来' },
  { result: 'senseUnfamiliar', label: '其实认识，只是没选对', hint: '记 Hard · 间隔缩短，不重置' },
] as const

export function QuizQuestion({ article, item, judgment, onAnswer }: QuizQuestionProps) {
  const { word, options, correctIndex } = item
  // Says which language the options show, and goes out with the answer. The switch is drawn only
  // while the question is open, so the value can't change between a wrong choice and its verdict.
  const [assisted, setAssisted] = useState(false)
  // The judgment is read on mount only. Showing another question or clearing a choice therefore
  // takes a new key from the parent.
  const [chosenIndex, setChosenIndex] = useState(judgment?.chosenIndex)
  const isOpen = chosenIndex === undefined
  const hits = entryOfWord(article.hits, word) ?? 0
  const sentence = entryOfWord(article.positions, word)?.[0]

  function choose(index: number, event: MouseEvent): void {
    if (isRepeatedTap(event)) return
    setChosenIndex(index)
    if (index === correctIndex) onAnswer({ result: 'known', chosenIndex: index, assisted })
  }

  // With correctIndex 2 and chosenIndex 0, option 0 is 'wrong', 2 is 'right', and 1 and 3 are
  // 'dimmed'. The right option is tested first, so a right choice leaves none 'wrong'.
  function stateOf(index: number) {
    if (isOpen) return undefined
    if (index === correctIndex) return 'right'
    return index === chosenIndex ? 'wrong' : 'dimmed'
  }

  return (
    <>
      <section className="card short-quiz-prompt">
        <h2 className="t-word" lang="en">
          {word}
        </h2>
        <p className="t-small muted">
          {`本文出现 ${hits} 次`}
          {hits === 0 && <span className="badge badge-warn">这次没读到几次</span>}
        </p>
        {sentence ? (
          <blockquote lang="en">{markQuizWord(sentence, word)}</blockquote>
        ) : (
          <p className="t-sub muted">这次没有读到这个词的原文句</p>
        )}
      </section>
      <div className="short-quiz-options">
        {QUIZ_OPTION_LETTERS.map((letter, index) => (
          <BareButton
            key={letter}
            data-state={stateOf(index)}
            disabled={!isOpen}
            onClick={(event) => choose(index, event)}
          >
            <b>{letter}</b>
            <span lang={assisted ? undefined : 'en'}>
              {options[index]?.[assisted ? 'zh' : 'en']}
            </span>
            {stateOf(index) === 'right' && <Icon name="check" size={20} />}
            {stateOf(index) === 'wrong' && <Icon name="close" size={20} />}
          </BareButton>
        ))}
      </div>
      {isOpen && (
        <Button variant="plain" small block onClick={() => setAssisted(!assisted)}>
          {assisted ? '切回英文选项' : '看不懂英文？看中文释义'}
        </Button>
      )}
      {judgment && (
        <p className="short-quiz-note">这题已记录，不能再修改。点上面的步骤条可以看其他题。</p>
      )}
      {!judgment && !isOpen && chosenIndex !== correctIndex && (
        <div className="short-quiz-verdict" ref={scrollIntoView}>
          <p role="status">{`正确答案是 ${QUIZ_OPTION_LETTERS[correctIndex]} · ${options[correctIndex]?.zh}`}</p>
          {VERDICTS.map(({ result, label, hint }) => (
            <Button
              key={result}
              block
              onClick={(event) => {
                if (!isRepeatedTap(event)) onAnswer({ result, chosenIndex, assisted })
              }}
            >
              {label}
              <small>{hint}</small>
            </Button>
          ))}
        </div>
      )}
    </>
  )
}

/** The second half of a double tap lands on what the first brought up: the next question, or the verdict. */
function isRepeatedTap(event: MouseEvent): boolean {
  // The browser counts quick successive clicks in detail: 1 for a first tap, 2 for the second. A
  // click made by keyboard has 0 and passes.
  return event.detail > 1
}

/** Under a long sentence the verdict would appear out of sight. */
function scrollIntoView(element: HTMLElement | null): void {
  // React passes null when the verdict goes away. As a ref, this function keeps its identity
  // between renders, so it scrolls once on appearance; an inline arrow would scroll again on each
  // render.
  element?.scrollIntoView({ block: 'nearest' })
}

/**
 * For "walk", "He walked home" splits into "He ", "walked" and " home", and index 1 is marked. The
 * endings need a non-capturing group: a second capture would add pieces and shift the odd places.
 */
function markQuizWord(text: string, word: string): ReactNode[] {
  // Splitting by a group puts the matches at the odd places.
  return text
    .split(new RegExp(`\\b(${escapeRegExp(word)}(?:s|es|ed|d|ing)?)\\b`, 'i'))
    .map((piece, index) => (index % 2 ? <mark key={index}>{piece}</mark> : piece))
}
