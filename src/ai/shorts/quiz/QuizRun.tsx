/*
 * Leads through an article's questions and keeps the answers given so far. Each answer is stored
 * first, then added to the map in state, and then the next unanswered word comes up. When none is
 * left, the index is negative, no question matches, and the result takes the place of the
 * question. The step bar can jump to any question, answered or not.
 */
import { useState } from 'react'
import { applyPendingArticleJudgments, type DailyArticle } from '../../../db/database'
import { useToast } from '../../../ui/overlays/useToast'
import { type Answered, nextUnansweredIndex, type QuizAnswer, recordJudgment } from './judgments'
import { QuizQuestion } from './QuizQuestion'
import { QuizResult } from './QuizResult'

interface QuizRunProps {
  /** Has a question for each of its words. */
  article: DailyArticle
  answeredBefore: Answered
  onReread: () => void
}

/** The questions one after the other, then the result. */
export function QuizRun({ article, answeredBefore, onReread }: QuizRunProps) {
  const { words, quiz } = article
  const toast = useToast()
  // Takes answeredBefore on mount only, so it must be complete by then; later answers are added
  // here.
  const [answered, setAnswered] = useState(answeredBefore)
  /** Each visit of a question starts it afresh. */
  const [place, setPlace] = useState({ index: nextUnansweredIndex(words, answered), visit: 0 })
  // Raising visit changes the question's key even if the index stays: from index 2, visit 4 to
  // index 2, visit 5 mounts it anew.
  const goTo = (index: number) => setPlace(({ visit }) => ({ index, visit: visit + 1 }))

  async function record(word: string, answer: QuizAnswer): Promise<void> {
    try {
      // A copy, because React ignores a state update that passes the same map. The word enters it
      // only once its judgment has been stored.
      const all = new Map(answered).set(word, await recordJudgment(article, word, answer))
      // Must look at the new map: answered still lacks this word until the next render.
      const next = nextUnansweredIndex(words, all, place.index)
      setAnswered(all)
      goTo(next)
      // At once, so that the home's counts agree with the result. The next start tries again.
      if (next < 0) applyPendingArticleJudgments().catch(() => {})
    } catch (error) {
      console.error('[shorts]', error)
      toast.show('这题没能记录，请再答一次', { tone: 'error' })
      // The answers are unchanged, so going to the same index clears the choice and opens the
      // question again.
      goTo(place.index)
    }
  }

  // A negative index gives an undefined word, which no question has.
  const item = quiz.find(({ word }) => word === words[place.index])
  if (!item)
    return <QuizResult article={article} judgments={[...answered.values()]} onReread={onReread} />
  return (
    <>
      <QuizNavigator words={words} current={place.index} answered={answered} onJump={goTo} />
      <QuizQuestion
        key={place.visit}
        article={article}
        item={item}
        judgment={answered.get(item.word)}
        onAnswer={(answer) => record(item.word, answer)}
      />
    </>
  )
}

interface QuizNavigatorProps {
  words: string[]
  current: number
  answered: Answered
  onJump: (index: number) => void
}

function QuizNavigator({ words, current, answered, onJump }: QuizNavigatorProps) {
  return (
    <nav className="short-quiz-steps num" aria-label="题目">
      <div>
        {words.map((word, index) => (
          <button
            key={word}
            type="button"
            aria-label={`第 ${index + 1} 题${answered.has(word) ? '（已答）' : ''}`}
            aria-current={index === current ? 'step' : undefined}
            data-answered={answered.has(word) || undefined}
            onClick={() => onJump(index)}
          >
            <span>{index + 1}</span>
          </button>
        ))}
      </div>
      <span className="t-small muted">{`已答 ${answered.size} / ${words.length}`}</span>
    </nav>
  )
}
