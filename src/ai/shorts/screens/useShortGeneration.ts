import { useEffect, useEffectEvent, useRef } from 'react'
import { takePendingAction } from '../../../platform/account/pendingAction'
import { ROUTES } from '../../../platform/navigation/routes'
import { openArticle } from '../articleBook'
import type { DailyArticleState } from '../dailyArticleState'

/** Returns what starts a generation; its article opens by itself for a user who has stayed to wait. */
export function useShortGeneration({ status, article, generateNow, retry }: DailyArticleState) {
  const visit = useRef({ isWaiting: false, hasTried: false })

  function start(): void {
    visit.current = { isWaiting: true, hasTried: true }
    generateNow()
  }

  const resumeAfterSignIn = useEffectEvent(() => {
    if (takePendingAction('story')) start()
  })
  useEffect(() => {
    resumeAfterSignIn()
    const stopWaiting = () => {
      if (document.hidden) visit.current.isWaiting = false
    }
    document.addEventListener('visibilitychange', stopWaiting)
    return () => document.removeEventListener('visibilitychange', stopWaiting)
  }, [])

  useEffect(() => {
    if (status !== 'ready' || !article || !visit.current.isWaiting) return
    visit.current.isWaiting = false
    if (!document.hidden) openArticle(article, ROUTES.shorts)
  }, [status, article])

  // The user may be back from the vocabulary test; what was found during this visit still holds.
  useEffect(() => {
    if (status !== 'noWords' || visit.current.hasTried) return
    visit.current.hasTried = true
    retry()
  }, [status, retry])

  return start
}
