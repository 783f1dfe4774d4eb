/*
 * Runs a spot check through the phases loading, quiz and result. The number of answers is the
 * position in the round: `answer` records the current word and appends to them, and when the words
 * run out a timer calls `settle`. Settling ends in the result, or back in the quiz with an error
 * and all answers kept. `openRound` supplies the first round and each restart.
 */
import { useCallback, useEffect, useEffectEvent } from 'react'
import { useLoaded } from '../../ui/useLoaded'
import { useReadAnswers } from '../useReadAnswers'
import { loadVocabEstimate } from '../vocabTestRecord'
import { type RunningRound, SETTLEMENT_FAILED, startSpotCheckRound } from './spotCheckRound'

interface Answered {
  round: RunningRound
  /** Whether the user knew each of the round's first words. */
  answers: boolean[]
}

/**
 * `loading` with an error means that no round could be opened. A quiz with an error has failed to
 * settle and can try again.
 */
type SpotCheckState =
  | { phase: 'loading'; error?: string }
  | ({ phase: 'quiz'; isSettling?: boolean; error?: string } & Answered)
  | ({ phase: 'result'; afterTotal: number; error?: undefined } & Answered)

/** Lets the last card fly off first. */
const SPOT_CHECK_SETTLE_DELAY_MS = 380

/** Rounds of `count` words; with Infinity a round goes on until `settle` is called. */
export function useVocabSpotCheck(count: number) {
  const openFirst = useCallback(
    () => openRound(count, '可体检的词不足，先去阅读或复习积累更多词汇吧。'),
    [count],
  )
  const { value, failed, setValue: setState } = useLoaded(openFirst, 'spotCheck')
  const state = value ?? { phase: 'loading', error: failed ? '加载失败，请重试' : undefined }

  // Undefined during settlement, which blocks `answer`, `settle` and the current word at once.
  const quiz = state.phase === 'quiz' && !state.isSettling ? state : undefined
  // Past the last sample this is undefined, which marks the round as finished.
  const currentWord = quiz?.round.samples[quiz.answers.length]

  function answer(known: boolean): void {
    if (!quiz || !currentWord) return
    quiz.round.record(currentWord, known)
    setState({ ...quiz, answers: [...quiz.answers, known] })
  }

  async function settle(): Promise<void> {
    if (!quiz?.answers.length) return
    const { round, answers } = quiz
    setState({ phase: 'quiz', round, answers, isSettling: true })
    try {
      // The result is set only after `round.settle()` has resolved; a rejection goes to the catch
      // below with the same answers.
      setState({ phase: 'result', round, answers, afterTotal: await round.settle() })
    } catch (error) {
      const message = error instanceof Error && error.message
      setState({ phase: 'quiz', round, answers, error: message || SETTLEMENT_FAILED })
    }
  }

  // Lets the timer call the `settle` of the latest render without making it a dependency that
  // restarts the delay.
  const settleLatest = useEffectEvent(settle)
  // An error rules this out, as otherwise a failing settlement would be repeated by the timer
  // again and again.
  const isFinished = quiz !== undefined && !quiz.error && !currentWord
  useEffect(() => {
    if (!isFinished) return
    const timer = setTimeout(() => settleLatest(), SPOT_CHECK_SETTLE_DELAY_MS)
    return () => clearTimeout(timer)
  }, [isFinished])

  return {
    state,
    currentWord,
    answer: useReadAnswers(currentWord?.lemma, answer),
    /** Ends the round with the answers so far; also tries again after a failure. */
    settle,
    async restart(): Promise<void> {
      try {
        const opened = await openRound(count, '可体检的词不足')
        // If restart was pressed twice, the round that opens second finds the phase already
        // changed and is dropped.
        setState((current) => (current?.phase === 'result' ? opened : current))
      } catch (error) {
        console.error('[spotCheck] Another round could not be started:', error)
      }
    },
  }
}

/**
 * Missing requirements are returned as a state rather than thrown, so that their own message is
 * shown instead of the general loading error.
 */
async function openRound(count: number, noWordsError: string): Promise<SpotCheckState> {
  const baselineSize = await loadVocabEstimate()
  if (baselineSize === null) return { phase: 'loading', error: '请先完成词汇量测试' }
  const round = await startSpotCheckRound(baselineSize, count)
  if (round.samples.length === 0) return { phase: 'loading', error: noWordsError }
  return { phase: 'quiz', round, answers: [] }
}
