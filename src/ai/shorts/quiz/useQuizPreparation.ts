/*
 * Drives the loading of one day's quiz as React state. When the day changes, it reads the stored
 * article and its judgments together, publishes them, and runs completeQuiz in delayed attempts if
 * words still lack questions. Outcomes are merged into one state object, beside a counter of
 * requests sent and a countdown that a manual retry starts.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { type DailyArticle, getArticle, listJudgmentsByDate } from '../../../db/database'
import { sleep } from '../../../utils/async'
import { AiServiceError } from '../../aiService'
import { articleNeedsQuiz } from '../storyQuiz'
import { completeQuiz } from './completeQuiz'
import type { Answered } from './judgments'

interface QuizPreparation {
  phase: 'checking' | 'preparing' | 'ready' | 'failed'
  article?: DailyArticle
  /** What had been answered when the screen opened. */
  answered: Answered
  error?: string
}

/**
 * Each wait comes before its attempt: the first runs at once, the second 1 s after the first has
 * ended, the third 3 s after the second.
 */
const ATTEMPT_DELAYS_MS = [0, 1000, 3000]
const RETRY_PAUSE_SECONDS = 10

/** Loads a day's quiz and has its missing questions written. `failedText` stands for errors without a message of the service. */
export function useQuizPreparation(dateKey: string, failedText: string) {
  const [state, setState] = useState<QuizPreparation>({ phase: 'checking', answered: new Map() })
  const [requestCount, setRequestCount] = useState(0)
  const [countdown, setCountdown] = useState(0)
  // Merges into the newest state through the function form, because the callers run after awaits,
  // when the `state` of their own render may be old.
  const update = (change: Partial<QuizPreparation>) => setState((old) => ({ ...old, ...change }))

  async function prepare(article: DailyArticle, delaysMs: number[], signal?: AbortSignal) {
    update({ phase: 'preparing', error: undefined })
    for (const delayMs of delaysMs) {
      await sleep(delayMs)
      // Leaving the screen or changing the day during the wait ends the loop here, before another
      // request is spent.
      if (signal?.aborted) return
      try {
        const completed = await completeQuiz(article, () => setRequestCount((count) => count + 1))
        // A partial quiz does not end the loop. The next attempt reads the stored article again,
        // so it asks only for the words that still lack a question.
        if (!articleNeedsQuiz(completed)) return update({ phase: 'ready', article: completed })
      } catch (error) {
        update({ error: error instanceof AiServiceError ? error.message : failedText })
      }
    }
    update({ phase: 'failed' })
  }

  const load = useEffectEvent(async (key: string, signal: AbortSignal) => {
    const [article, judgments] = await Promise.all([getArticle(key), listJudgmentsByDate(key)])
    if (signal.aborted) return
    const answered = new Map(judgments.map((judgment) => [judgment.lemma, judgment]))
    // An incomplete quiz is also marked 'ready' here, but prepare replaces that with 'preparing'
    // before its first wait.
    update({ phase: article ? 'ready' : 'failed', article, answered })
    if (article && articleNeedsQuiz(article)) await prepare(article, ATTEMPT_DELAYS_MS, signal)
  })
  useEffect(() => {
    const visit = new AbortController()
    load(dateKey, visit.signal).catch(() => setState((old) => ({ ...old, phase: 'failed' })))
    return () => visit.abort()
  }, [dateKey])

  useEffect(() => {
    // Each change of the countdown runs this effect again, so 10 becomes 9 a second later and so
    // on; at 0 no timer is set.
    if (countdown === 0) return
    const timer = setTimeout(() => setCountdown(countdown - 1), 1000)
    return () => clearTimeout(timer)
  }, [countdown])

  function retry(): void {
    if (!state.article) return
    setCountdown(RETRY_PAUSE_SECONDS)
    prepare(state.article, [0])
  }

  return { ...state, requestCount, countdown, retry }
}
