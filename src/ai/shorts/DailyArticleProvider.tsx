/*
 * Shares a single article state through React context: the provider runs the state hook once, and
 * the screens below it read that same state.
 */
import { createContext, type ReactNode, use } from 'react'
import { type DailyArticleState, useDailyArticleState } from './dailyArticleState'

const DailyArticleContext = createContext<DailyArticleState | null>(null)

/** Keeps one state of today's article for all screens. */
export function DailyArticleProvider({ children }: { children: ReactNode }) {
  return <DailyArticleContext value={useDailyArticleState()}>{children}</DailyArticleContext>
}

export function useDailyArticleContext(): DailyArticleState {
  const state = use(DailyArticleContext)
  // The context's null default marks a missing provider, so misuse fails here at once.
  if (!state) throw new Error('useDailyArticleContext 必须在 DailyArticleProvider 内使用')
  return state
}
