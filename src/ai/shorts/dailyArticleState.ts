import { useEffect, useState } from 'react'
import { type DailyArticle, getArticle } from '../../db/database'
import { onBackupRestored } from '../../db/restoreEvent'
import { useAuth } from '../../platform/account/AuthProvider'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { useTodayKey } from '../../utils/time/useTodayKey'
import { useStore } from '../../utils/useStore'
import {
  loadDailyArticleAutoSettings,
  saveDailyArticleAutoSettings,
  shouldAutoGenerateArticle,
} from './dailyArticleSettings'
import { articleNeedsQuiz } from './storyQuiz'
import { createTodaysArticle, type DailyArticleStatus } from './todaysArticle'

/** Today's article as every screen sees it. */
export interface DailyArticleState {
  status: DailyArticleStatus
  article?: DailyArticle
  /** The message of a failure. */
  error?: string
  /** Absent until the settings have been read. */
  autoEnabled?: boolean
  /** Questions are missing and won't come by themselves today. */
  quizPaused: boolean
  setAutoEnabled: (enabled: boolean) => Promise<void>
  retry: () => void
  generateNow: () => Promise<void>
}

export function useDailyArticleState(): DailyArticleState {
  const [todays] = useState(createTodaysArticle)
  const outcome = useStore(todays.outcome)
  const today = useTodayKey()
  const isSignedIn = useAuth().status === 'authenticated'
  const settings = useLiveStoreQuery(loadDailyArticleAutoSettings, [], undefined)
  const stored = useLiveStoreQuery(() => getArticle(today), [today], undefined)

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new day is evaluated anew
  useEffect(() => {
    if (settings) todays.evaluate()
  }, [todays, settings, today])
  // A backup may bring today's article without changing the settings.
  useEffect(() => onBackupRestored(todays.retry), [todays])
  // The user may sign in from any screen, and must not be asked to do so afterwards.
  useEffect(() => {
    if (isSignedIn && todays.outcome.get().status === 'loginRequired') todays.retry()
  }, [todays, isSignedIn])

  const article = [stored, outcome.article].find((candidate) => candidate?.dateKey === today)
  return {
    status: outcome.status,
    article,
    error: outcome.error,
    autoEnabled: settings?.enabled,
    quizPaused: Boolean(
      article &&
        settings &&
        !shouldAutoGenerateArticle(settings, today) &&
        articleNeedsQuiz(article),
    ),
    setAutoEnabled: saveDailyArticleAutoSettings,
    retry: todays.retry,
    generateNow: todays.generateNow,
  }
}
